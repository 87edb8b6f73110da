#!/usr/bin/env python3
"""Writes an Ed25519 key (RFC 8032, 7.1, test 3) as old storages hold it, plain and encrypted: its
algorithm has parameters. Encrypts with hashlib and the openssl program; the password is "s3cret"."""
import hashlib
import pathlib
import subprocess


def tlv(tag, *parts):
    content = b"".join(parts)
    length = [len(content)] if len(content) < 128 else [0x81, len(content)]
    return bytes([tag, *length]) + content


def oid(content):
    return tlv(0x06, bytes.fromhex(content))


seed = bytes.fromhex("c5aa8df43f9f837bedb7442f31dcb7b166d38535076f094b85ce3a2e0b4458f7")
algorithm = tlv(0x30, oid("2b6570"), tlv(0x0A, b"\0"))
plain = tlv(0x30, tlv(0x02, b"\0"), algorithm, tlv(0x04, tlv(0x04, seed)))

salt, iv = bytes(range(8)), bytes(range(16))
key = hashlib.pbkdf2_hmac("sha1", b"s3cret", salt, 2048, 32)
encrypted = subprocess.run(["openssl", "enc", "-aes-256-cbc", "-K", key.hex(), "-iv", iv.hex()],
                           input=plain, capture_output=True, check=True).stdout
derivation = tlv(0x30, oid("2a864886f70d01050c"), tlv(0x30, tlv(0x04, salt), tlv(0x02, b"\x08\0")))
cipher = tlv(0x30, oid("60864801650304012a"), tlv(0x04, iv))
scheme = tlv(0x30, oid("2a864886f70d01050d"), tlv(0x30, derivation, cipher))

folder = pathlib.Path(__file__).parent
(folder / "ed25519-old.der").write_bytes(plain)
(folder / "ed25519-old-pbes2.der").write_bytes(tlv(0x30, scheme, tlv(0x04, encrypted)))
