/*
 * Sets up a private libcrypto context on first use, fetches the digests from it into a table, and
 * turns failed calls into EVlError. Both the context and the table are function statics, so
 * threads that arrive together wait for one setup, and a setup that throws is tried again by the
 * next call.
 */
#include "crypto/LibCrypto.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/provider.h>

#include <array>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// Indexed by the value of TVlHashAlgorithm, so the order must follow that enumeration. A null
// marks a value without a digest here.
constexpr std::array<const char*, 9> kDigestNames = {nullptr,  "SHA1", "SHA256", "SHA512", "SHA224",
                                                     "SHA384", "MD5",  nullptr,  nullptr};

auto FetchDigests() {
  std::array<const EVP_MD*, kDigestNames.size()> digests{};
  for (std::size_t i = 0; i < digests.size(); ++i) {
    if (!kDigestNames[i]) continue;
    digests[i] = EVP_MD_fetch(LibCryptoContext(), kDigestNames[i], nullptr);
    CheckLibCrypto(digests[i] != nullptr);
  }
  return digests;
}

}  // namespace

ossl_lib_ctx_st* LibCryptoContext() {
  // Never freed: other threads may still use it while the process ends.
  static OSSL_LIB_CTX* const context = [] {
    OSSL_LIB_CTX* made = OSSL_LIB_CTX_new();
    CheckLibCrypto(made && OSSL_PROVIDER_load(made, "default"));
    return made;
  }();
  return context;
}

const evp_md_st* LibCryptoDigest(TVlHashAlgorithm hash) {
  static const auto digests = FetchDigests();
  const auto index = static_cast<std::size_t>(hash);
  // The first test catches values outside the enumeration, the second those with a null name.
  if (index >= digests.size() || !digests[index])
    throw EVlError(TVlErrorCode::seInvalidHashAlgorithm);
  return digests[index];
}

void CheckLibCrypto(bool succeeded) {
  if (succeeded) return;
  ERR_clear_error();
  throw EVlError(TVlErrorCode::seInternalError);
}

}  // namespace vornask
