#!/usr/bin/env python3
"""Writes utf8.txt and utf16.txt: bytes and what Python's codecs read from them, both in hex.

Each line holds the source and its text in the other form; what is ill-formed is U+FFFD there.
"""
import pathlib
import random

HERE = pathlib.Path(__file__).parent
PLAIN = ["", "a", "plain ascii text that is longer than one block", "Grüße", "цена 5 €", "日本語テキスト",
         "ends beyond the plane 😀", "😀", "a😀b𐍈c", "12345678é", "\0x\0", "\x7f\x80\u07ff\u0800\uffff\U00010000\U0010ffff"]
BROKEN_UTF8 = [b"\xc3\x28", b"\x80", b"a\xff\xfeb", b"\xc0\xaf", b"\xe0\x80\xaf", b"\xed\xa0\x80", b"\xf4\x90\x80\x80",
               b"\xf8\x88\x80\x80\x80", b"A\xe2\x82", b"\xf0\x9f\x98", b"\xf0\x9f\x98A", b"\xe2\x82\xe2\x82\xac"]
BROKEN_UTF16 = ["\ud800", "\udc00", "a\ud83d", "\ude00\ud83d", "\ud83dx\ude00", "\ud83d\ud83d\ude00"]


def random_bytes(rng):
    parts = [b"\xe2\x82\xac", b"\xf0\x9f\x98\x80", b"\xc3\xa9", b"abcdefgh", b"z", b"\xed", b"\xf0", b"\x9f", b"\xc3"]
    return b"".join(rng.choice(parts) for _ in range(rng.randint(1, 12)))


def random_units(rng):
    parts = ["\ud83d", "\ude00", "a", "abcdefgh", "\u20ac", "\xe9"]
    return "".join(rng.choice(parts) for _ in range(rng.randint(1, 12)))


def main():
    rng = random.Random(1)
    utf8 = [text.encode() for text in PLAIN] + BROKEN_UTF8 + [random_bytes(rng) for _ in range(200)]
    utf16 = [text.encode("utf-16-le", "surrogatepass") for text in
             PLAIN + BROKEN_UTF16 + [random_units(rng) for _ in range(200)]]
    (HERE / "utf8.txt").write_text("".join(
        f"{source.hex()} {source.decode('utf-8', 'replace').encode('utf-16-le').hex()}\n" for source in utf8))
    (HERE / "utf16.txt").write_text("".join(
        f"{source.hex()} {source.decode('utf-16-le', 'replace').encode().hex()}\n" for source in utf16))


main()
