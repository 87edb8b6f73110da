// The algorithms of the secure library, as options, keys and certificates name them.
#pragma once

#include <cstdint>

namespace vornask {

// Gives hashes, ciphers, modes, signatures, curves and key exchanges one-byte numbers that other
// code passes around; there is no logic here. The values are implicit and follow from the order
// alone, so a name put in the middle renumbers those behind it, which matters wherever the number
// itself is kept.
enum class TVlHashAlgorithm : std::uint8_t {
  haNone,
  haSHA1,
  haSHA2_256,
  haSHA2_512,
  haSHA2_224,
  haSHA2_384,
  haMD5,
  haMD4,
  haMD2
};

enum class TVlPaddingMode : std::uint8_t { pmPKCS1, pmPKCS2, pmOAEP, pmPSS, pmNone };

enum class TVlAsymmetricAlgorithm : std::uint8_t { aaDSA, aaRSA, aaEC };

// One name fixes cipher and mode, and for AES the key length too; TCipherKind and TCipherMode
// below name cipher and mode apart.
enum class TVlSymmetricAlgorithm : std::uint8_t {
  saAES256_ctr,
  saAES192_ctr,
  saAES128_ctr,
  saBlowfish_ctr,
  saAES256_cbc,
  saAES192_cbc,
  saAES128_cbc,
  saBlowfish_cbc,
  saCast128_cbc,
  saTripleDES_cbc
};

// saUnknown is 0, so a value-initialised variable names no algorithm.
enum class TVlSignatureAlgorithm : std::uint8_t {
  saUnknown,
  saRSA_Encryption,
  saRSA_PSS_Encryption,
  saRSA_MD2,
  saRSA_MD4,
  saRSA_MD5,
  saRSA_SHA1,
  saRSA_SHA224,
  saRSA_SHA256,
  saRSA_SHA384,
  saRSA_SHA512,
  saDSA_Encryption,
  saDSA_SHA1,
  saDSA_SHA224,
  saDSA_SHA256,
  saECDSA_SHA1,
  saECDSA_SHA224,
  saECDSA_SHA256,
  saECDSA_SHA384,
  saECDSA_SHA512
};

// Curves of SEC 2 under their names there; the two of RFC 7748 and RFC 8032 around them.
enum class TVlECName : std::uint8_t {
  x25519,
  secp160r1,
  secp160r2,
  secp160k1,
  secp192r1,
  secp192k1,
  secp224r1,
  secp224k1,
  secp256r1,
  secp256k1,
  secp384r1,
  secp521r1,
  sect163r1,
  sect163r2,
  sect163k1,
  sect193r1,
  sect193r2,
  sect233r1,
  sect233k1,
  sect239k1,
  sect283r1,
  sect283k1,
  sect409r1,
  sect409k1,
  sect571r1,
  sect571k1,
  ed25519
};

// MACs and key exchanges of SSH
enum class TVlHMACAlgorithm : std::uint8_t { hmacSHA1, hmacSHA2_256, hmacSHA2_512, hmacMD5 };
enum class TVlKeyExchangeAlgorithm : std::uint8_t {
  keDiffieHellmanGroup1_SHA1,
  keDiffieHellmanGroup14_SHA1,
  keDiffieHellmanGroup14_SHA256,
  keDiffieHellmanGroupExchange_SHA1,
  keDiffieHellmanGroupExchange_SHA256,
  keECDH_secp256r1,
  keECDH_secp384r1,
  keECDH_secp521r1,
  keCurve25519_SHA256
};

// ApplyMode builds the first three and refuses cmGCM, which TAeadCipher uses.
enum class TCipherMode : std::uint8_t { cmECB, cmCBC, cmCTR, cmGCM };
// RC4 and ChaCha20 are stream ciphers. Of the block ciphers AES has blocks of 16 bytes and the
// others of 8, which TCBCRecordCipher counts on.
enum class TCipherKind : std::uint8_t {
  AES,
  TripleDES,
  DES,
  Blowfish,
  Cast128,
  RC2,
  RC4,
  ChaCha20
};

}  // namespace vornask
