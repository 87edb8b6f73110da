// The cipher suites: one table of all that is known about each.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "crypto/Algorithms.h"
#include "foundation/VlCollection.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

enum class TVlSSLCipherAlgorithm : std::uint8_t {
  caNone,
#define VL_CIPHER_SUITE(suite, ...) suite,
#include "tls/types/CipherSuites.def"
#undef VL_CIPHER_SUITE
};

// How the secret is agreed on, and by which kind of key the server proves itself.
enum class TKeyExchange : std::uint8_t {
  kxNone,
  kxDHAnon,
  kxRSA,
  kxDHE_RSA,
  kxECDHE_RSA,
  kxECDHE_ECDSA,
  kxTls13  // groups and signature schemes say it
};

struct TCipherSuiteParams {
  std::uint16_t Code = 0;
  std::string_view Name;
  TKeyExchange KeyExchange = TKeyExchange::kxNone;
  TCipherKind Cipher = TCipherKind::AES;
  TCipherMode Mode = TCipherMode::cmCBC;  // cmGCM for ChaCha20-Poly1305 too
  std::size_t KeySize = 0;
  std::size_t IVSize = 0;   // with an AEAD cipher of TLS 1.2, the part that the keys fix
  std::size_t MacSize = 0;  // 0 with an AEAD cipher
  TVlHashAlgorithm Hash = TVlHashAlgorithm::haSHA1;
  TVlSSLProtocols Protocols;

  bool IsAead() const { return Mode == TCipherMode::cmGCM; }
  bool IsDHE() const {
    return KeyExchange == TKeyExchange::kxDHE_RSA || KeyExchange == TKeyExchange::kxDHAnon;
  }
  bool IsECDHE() const {
    return KeyExchange == TKeyExchange::kxECDHE_RSA || KeyExchange == TKeyExchange::kxECDHE_ECDSA;
  }
};

struct TCipherSuites {
  static const TCipherSuiteParams& Get(TVlSSLCipherAlgorithm suite);
  static TVlSSLCipherAlgorithm CodeToCipherSuite(std::uint16_t code);  // caNone when unknown
  static std::string_view CipherSuiteToName(TVlSSLCipherAlgorithm suite) { return Get(suite).Name; }
  // seInvalidCipherAlgorithm for a name that isn't in the table.
  static TVlSSLCipherAlgorithm NameToCipherSuite(std::string_view name);
};

// The suites that the options of a client or a server list, the preferred one first.
struct TVlSSLCipherSuiteItem {
  TVlSSLCipherAlgorithm CipherAlgorithm = TVlSSLCipherAlgorithm::caNone;

  std::string GetAsString() const {
    return std::string(TCipherSuites::CipherSuiteToName(CipherAlgorithm));
  }
  void SetAsString(std::string_view name) {
    CipherAlgorithm = TCipherSuites::NameToCipherSuite(name);
  }
  bool operator==(const TVlSSLCipherSuiteItem&) const = default;
};
using TVlSSLCipherSuites = TVlCollection<TVlSSLCipherSuiteItem>;

// What both ends use unless they are told otherwise. The strong ones are the first of them.
TVlSSLCipherSuites DefaultCipherSuites(bool strongOnly);
std::vector<TVlSSLCipherAlgorithm> GetCipherAlgorithms(const TVlSSLCipherSuites& suites);

}  // namespace vornask
