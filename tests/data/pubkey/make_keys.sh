#!/usr/bin/env bash
# Writes the key files, signatures.txt and the like of this folder with the tools of OpenSSL 3,
# OpenSSH and PuTTY. The password of encrypted keys is "s3cret".
set -euo pipefail
cd "$(dirname "$0")"

openssl genpkey -quiet -algorithm RSA -pkeyopt rsa_keygen_bits:2048 -out rsa.pem
openssl rsa -in rsa.pem -traditional -out rsa-pkcs1.pem
openssl rsa -in rsa.pem -pubout -out rsa-public.pem
openssl rsa -in rsa.pem -RSAPublicKey_out -out rsa-pkcs1-public.pem
openssl rsa -in rsa.pem -RSAPublicKey_out -outform DER -out rsa-pkcs1-public.der
openssl pkcs8 -topk8 -in rsa.pem -passout pass:s3cret -out rsa-pbes2.pem
openssl pkcs8 -topk8 -in rsa.pem -v2 des3 -v2prf hmacWithSHA1 -passout pass:s3cret \
  -outform DER -out rsa-pbes2-des3.der
openssl rsa -in rsa.pem -traditional -aes128 -passout pass:s3cret -out rsa-pkcs1-aes128.pem
openssl genpkey -quiet -algorithm RSA-PSS -pkeyopt rsa_keygen_bits:2048 -out rsa-pss.pem
openssl genrsa -primes 3 -out rsa-three-primes.pem 2048
openssl dsaparam -noout -genkey -out dsa.pem 2048
openssl ecparam -name prime256v1 -genkey -out ec.pem # with the parameters in a block before the key
openssl pkcs8 -topk8 -nocrypt -in ec.pem -out ec-pkcs8.pem
openssl ec -in ec.pem -pubout -out ec-public.pem
openssl genpkey -algorithm ED25519 -out ed25519.pem
openssl genpkey -algorithm X25519 -out x25519.pem

# Each line: a cipher, and ec.pem encrypted by it, in PKCS #8 or as a PEM block.
for cipher in PBE-MD5-DES PBE-SHA1-DES PBE-MD5-RC2-64 PBE-SHA1-RC2-64 PBE-SHA1-RC4-128 \
  PBE-SHA1-RC4-40 PBE-SHA1-3DES PBE-SHA1-2DES PBE-SHA1-RC2-128 PBE-SHA1-RC2-40; do
  echo "$cipher $(openssl pkcs8 -provider legacy -provider default -topk8 -v1 $cipher -in ec.pem \
    -passout pass:s3cret -outform DER | xxd -p | tr -d '\n')"
done >old_ciphers.txt
for cipher in des-cbc rc2-cbc bf-cbc cast5-cbc; do
  echo "$cipher $(openssl ec -provider legacy -provider default -$cipher -in ec.pem \
    -passout pass:s3cret | xxd -p | tr -d '\n')"
done >>old_ciphers.txt

# The keys above in the forms of SSH programs. puttygen's own default for encrypted ones is another.
ssh() { # key target options...
  cp "$1" "$2"
  chmod 600 "$2"
  ssh-keygen -q -p -P "" -f "$2" "${@:3}"
}
printf s3cret >password
ssh rsa-pkcs1.pem rsa-openssh.pem -N ""
ssh ec.pem ec-openssh-aes256.pem -N s3cret -a 2
ssh ec.pem ec-openssh-gcm.pem -N s3cret -a 2 -Z aes256-gcm@openssh.com
ssh ec.pem ec-openssh-chacha20.pem -N s3cret -a 2 -Z chacha20-poly1305@openssh.com
rm -f ed25519-openssh.pem
ssh-keygen -q -t ed25519 -N "" -C "somebody@somewhere" -f ed25519-openssh.pem
ssh-keygen -e -f rsa-openssh.pem |
  sed 's/^Comment: .*/Comment: "2048-bit RSA, whose comment goes on in a \\\nsecond line"/' >rsa-rfc4716.pub
puttygen rsa-pkcs1.pem --ppk-param version=3 -o rsa-version3.ppk
puttygen ed25519-openssh.pem --new-passphrase password --ppk-param version=2 -o ed25519-aes256.ppk
puttygen rsa-pkcs1.pem -O private-sshcom --new-passphrase password -o rsa-3des.ssh2
puttygen rsa-pkcs1.pem --new-passphrase password --ppk-param version=3 -o rsa-argon2.ppk
rm password

# Each line: key file, digest, padding, digest of the mask, salt length, signature of "message".
message=$(mktemp)
trap 'rm -f "$message"' EXIT
printf message >"$message"
sign() { # key digest padding mask-digest salt-length
  local options=()
  [[ $3 == pss ]] && options=(-sigopt rsa_padding_mode:pss -sigopt "rsa_mgf1_md:$4" -sigopt "rsa_pss_saltlen:$5")
  echo "$* $(openssl dgst "-$2" -sign "$1" "${options[@]}" "$message" | xxd -p | tr -d '\n')"
}
{
  for digest in md5 sha1 sha224 sha256 sha384 sha512; do sign rsa.pem $digest pkcs1 - 0; done
  sign rsa.pem sha1 pss sha1 20
  sign rsa.pem sha256 pss sha256 32
  sign rsa.pem sha512 pss sha1 0
  sign rsa-pss.pem sha384 pss sha384 48
  sign dsa.pem sha1 none - 0
  sign dsa.pem sha256 none - 0
  sign ec.pem sha256 none - 0
  sign ec.pem sha512 none - 0
} >signatures.txt

# Each line: a curve of TVlECName in its order, its public key, and a signature of "message".
key=$(mktemp)
trap 'rm -f "$message" "$key"' EXIT
for curve in secp160r1 secp160r2 secp160k1 prime192v1 secp192k1 secp224r1 secp224k1 prime256v1 \
  secp256k1 secp384r1 secp521r1 sect163r1 sect163r2 sect163k1 sect193r1 sect193r2 sect233r1 \
  sect233k1 sect239k1 sect283r1 sect283k1 sect409r1 sect409k1 sect571r1 sect571k1; do
  openssl ecparam -name $curve -genkey -noout -out "$key"
  echo "$curve $(openssl ec -in "$key" -pubout -outform DER | xxd -p | tr -d '\n')" \
    "$(openssl dgst -sha256 -sign "$key" "$message" | xxd -p | tr -d '\n')"
done >curves.txt
