// How the secure library uses libcrypto: in a context of its own, because the host process
// (Python's ssl module among others) works with the default one and its settings. Algorithms are
// fetched from here once and kept. For `.cpp` files; they alone include libcrypto's headers.
#pragma once

#include <memory>

#include "crypto/Algorithms.h"

struct ossl_lib_ctx_st;
struct evp_md_st;

namespace vornask {

ossl_lib_ctx_st* LibCryptoContext();

// The digest under this name in the default provider; EVlError for haNone, haMD4 and haMD2, which
// aren't there. It lives as long as the process.
const evp_md_st* LibCryptoDigest(TVlHashAlgorithm hash);

// Throws an internal error when a call of libcrypto failed. Its own messages are dropped: the
// host's ssl module reads the same queue and would take them for its errors.
void CheckLibCrypto(bool succeeded);

// std::unique_ptr<EVP_MD_CTX, TFreedBy<EVP_MD_CTX_free>>
template <auto Free>
struct TFreedBy {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};

}  // namespace vornask
