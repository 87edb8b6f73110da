// Ciphers whose key comes from a password, as encrypted keys and PKCS #12 files name them. Those of
// old files are among them, for which libcrypto would need a module that not every host has.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/Bytes.h"

namespace vornask {

// Files say how often a digest is repeated before a password opens them. This is how much one file
// may ask for in all: more would occupy us for minutes.
class TPasswordRounds {
 public:
  // False when so many aren't left: then the key must not be derived.
  bool Take(std::int64_t rounds);
  // What an AlgorithmIdentifier asks for; false as well for one that can't be understood.
  bool TakeFor(std::string_view oid, TByteView parameters);
  bool TakeForKeyInfo(TByteView der);  // an encrypted PKCS #8 key

 private:
  std::int64_t left_ = 30'000'000;
};

enum class TKeyPurpose : std::uint8_t { kpCipherKey = 1, kpIV = 2, kpMacKey = 3 };

struct TVlKeyDerivationProcessor {
  // RFC 7292, appendix B.
  static TSecretBytes PKCS12DeriveKey(TVlHashAlgorithm hash, std::string_view password,
                                      TByteView salt, TKeyPurpose purpose, std::int64_t iterations,
                                      std::size_t size);
  // For an AlgorithmIdentifier of PBES2, PBES1 or PKCS #12, given by its identifier and the DER of
  // its parameters. Null when nobody here knows it; seWrongDataFormat for parameters that don't
  // fit.
  static std::unique_ptr<TSymmetricAlgorithm> CreatePBECipher(std::string_view oid,
                                                              TByteView parameters,
                                                              std::string_view password);
};

// The PKCS #8 key info in an encrypted one. Empty when `der` is something else, or the password
// doesn't open it.
TSecretBytes DecryptKeyInfo(TByteView der, std::string_view password);

// Precedes the cipher in a PEM block that is encrypted as a whole, the way of older programs.
constexpr std::string_view kPemCipherMark = "DEK-Info: ";
// The key in such a block, in DER. Empty when nobody here knows the cipher, or the password doesn't
// open it.
TSecretBytes DecryptPemKey(std::string_view text, std::string_view password);

}  // namespace vornask
