// Also TVlSignatureAlgorithm, TVlHMACAlgorithm, ...
#pragma once

#include <cstdint>

namespace vornask {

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
enum class TVlSymmetricAlgorithm : std::uint8_t;
enum class TVlECName : std::uint8_t;  // x25519 first
enum class TCipherMode : std::uint8_t { cmECB, cmCBC, cmCTR, cmGCM };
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
