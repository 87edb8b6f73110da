#include "tls/types/CipherSuites.h"

#include <algorithm>
#include <iterator>

#include "foundation/Text.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
constexpr TVlSSLProtocols kUpToTls10 = {spSsl3, spTls1};
constexpr TVlSSLProtocols kUpToTls11 = {spSsl3, spTls1, spTls11};
constexpr TVlSSLProtocols kUpToTls12 = {spSsl3, spTls1, spTls11, spTls12};
constexpr TVlSSLProtocols kTls12 = {spTls12};
constexpr TVlSSLProtocols kTls13 = {spTls13};

const TCipherSuiteParams kSuites[] = {
    {},
#define VL_CIPHER_SUITE(suite, code, name, keyExchange, cipher, mode, key, iv, mac, hash, \
                        versions)                                                         \
  {code,                                                                                  \
   name,                                                                                  \
   TKeyExchange::keyExchange,                                                             \
   TCipherKind::cipher,                                                                   \
   TCipherMode::mode,                                                                     \
   key,                                                                                   \
   iv,                                                                                    \
   mac,                                                                                   \
   TVlHashAlgorithm::hash,                                                                \
   versions},
#include "tls/types/CipherSuites.def"
#undef VL_CIPHER_SUITE
};

template <class Predicate>
TVlSSLCipherAlgorithm Find(Predicate matches) {
  const auto found = std::find_if(std::begin(kSuites) + 1, std::end(kSuites), matches);
  return found == std::end(kSuites)
             ? TVlSSLCipherAlgorithm::caNone
             : static_cast<TVlSSLCipherAlgorithm>(found - std::begin(kSuites));
}

}  // namespace

const TCipherSuiteParams& TCipherSuites::Get(TVlSSLCipherAlgorithm suite) {
  return kSuites[static_cast<std::size_t>(suite)];
}

TVlSSLCipherAlgorithm TCipherSuites::CodeToCipherSuite(std::uint16_t code) {
  return Find([&](const TCipherSuiteParams& params) { return params.Code == code; });
}

TVlSSLCipherAlgorithm TCipherSuites::NameToCipherSuite(std::string_view name) {
  const TVlSSLCipherAlgorithm suite =
      Find([&](const TCipherSuiteParams& params) { return SameTextAscii(params.Name, name); });
  if (suite == TVlSSLCipherAlgorithm::caNone)
    throw EVlError(TVlErrorCode::seInvalidCipherAlgorithm);
  return suite;
}

}  // namespace vornask
