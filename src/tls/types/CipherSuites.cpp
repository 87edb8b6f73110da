/*
 * Builds the cipher suite table and answers questions about it. The rows come from
 * CipherSuites.def, which also makes the enumerators in the header, so a suite's numeric value is
 * its index in the table. Get uses that index directly, while the lookups by wire code or name
 * scan the rows and turn the position found back into an enumerator. Separately, the two lists of
 * defaults are copied into a collection in order of preference.
 */
#include "tls/types/CipherSuites.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "foundation/Text.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
// The versions column is pasted into a row without an enum prefix, unlike the columns for key
// exchange, cipher, mode and hash. Sets that it names must therefore be declared before the table.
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

using enum TVlSSLCipherAlgorithm;
// For each handshake a key of its own, and a cipher that authenticates by itself.
constexpr TVlSSLCipherAlgorithm kStrongSuites[] = {
    caAES_256_GCM_SHA384,
    caAES_128_GCM_SHA256,
    caCHACHA20_POLY1305_SHA256,
    caECDHE_RSA_AES_256_GCM_SHA384,
    caECDHE_RSA_AES_128_GCM_SHA256,
    caECDHE_RSA_CHACHA20_POLY1305_SHA256,
    caECDHE_ECDSA_AES_256_GCM_SHA384,
    caECDHE_ECDSA_AES_128_GCM_SHA256,
    caECDHE_ECDSA_CHACHA20_POLY1305_SHA256,
    caDHE_RSA_AES_256_GCM_SHA384,
    caDHE_RSA_AES_128_GCM_SHA256,
};
// Each of these misses one of the two conditions above: the CBC suites need a separate MAC, and
// the two caRSA GCM suites have no fresh key for each handshake.
constexpr TVlSSLCipherAlgorithm kOtherDefaultSuites[] = {
    caECDHE_RSA_AES_256_CBC_SHA,
    caECDHE_RSA_AES_128_CBC_SHA,
    caECDHE_RSA_AES_256_CBC_SHA384,
    caECDHE_RSA_AES_128_CBC_SHA256,
    caECDHE_RSA_3DES_168_CBC_SHA,
    caECDHE_ECDSA_AES_256_CBC_SHA,
    caECDHE_ECDSA_AES_128_CBC_SHA,
    caECDHE_ECDSA_AES_256_CBC_SHA384,
    caECDHE_ECDSA_AES_128_CBC_SHA256,
    caECDHE_ECDSA_3DES_168_CBC_SHA,
    caDHE_RSA_AES_256_CBC_SHA,
    caDHE_RSA_AES_128_CBC_SHA,
    caDHE_RSA_AES_256_CBC_SHA256,
    caDHE_RSA_AES_128_CBC_SHA256,
    caDHE_RSA_3DES_168_CBC_SHA,
    caRSA_AES_256_GCM_SHA384,
    caRSA_AES_128_GCM_SHA256,
    caRSA_AES_256_CBC_SHA,
    caRSA_AES_128_CBC_SHA,
    caRSA_AES_256_CBC_SHA256,
    caRSA_AES_128_CBC_SHA256,
    caRSA_3DES_168_CBC_SHA,
};

template <class Predicate>
TVlSSLCipherAlgorithm Find(Predicate matches) {
  // Starts behind the caNone row, whose code 0 and empty name describe no suite. The distance is
  // still counted from the start of the table, so a match in the third row gives the enumerator
  // with the value 2.
  const auto found = std::find_if(std::begin(kSuites) + 1, std::end(kSuites), matches);
  return found == std::end(kSuites)
             ? TVlSSLCipherAlgorithm::caNone
             : static_cast<TVlSSLCipherAlgorithm>(found - std::begin(kSuites));
}

}  // namespace

const TCipherSuiteParams& TCipherSuites::Get(TVlSSLCipherAlgorithm suite) {
  // There is no range check, so the value must be an enumerator. caNone is allowed and gives the
  // row of default values.
  return kSuites[static_cast<std::size_t>(suite)];
}

TVlSSLCipherAlgorithm TCipherSuites::CodeToCipherSuite(std::uint16_t code) {
  return Find([&](const TCipherSuiteParams& params) { return params.Code == code; });
}

TVlSSLCipherAlgorithm TCipherSuites::NameToCipherSuite(std::string_view name) {
  const TVlSSLCipherAlgorithm suite =
      Find([&](const TCipherSuiteParams& params) { return SameTextAscii(params.Name, name); });
  // An unknown name is an error, unlike an unknown code. The throw comes before SetAsString
  // assigns anything, so the item keeps its former suite.
  if (suite == TVlSSLCipherAlgorithm::caNone)
    throw EVlError(TVlErrorCode::seInvalidCipherAlgorithm);
  return suite;
}

TVlSSLCipherSuites DefaultCipherSuites(bool strongOnly) {
  TVlSSLCipherSuites suites;
  for (const TVlSSLCipherAlgorithm suite : kStrongSuites) suites.Add({suite});
  // The short list is thus the beginning of the full one: 11 suites here, 33 with the others.
  if (strongOnly) return suites;
  for (const TVlSSLCipherAlgorithm suite : kOtherDefaultSuites) suites.Add({suite});
  return suites;
}

// Keeps order and duplicates, so the preference carries over.
std::vector<TVlSSLCipherAlgorithm> GetCipherAlgorithms(const TVlSSLCipherSuites& suites) {
  std::vector<TVlSSLCipherAlgorithm> algorithms;
  for (const TVlSSLCipherSuiteItem& item : suites) algorithms.push_back(item.CipherAlgorithm);
  return algorithms;
}

}  // namespace vornask
