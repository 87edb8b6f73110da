// Ciphers and MACs of libcrypto, as the classes of SymmetricAlgorithm.h hold them.
#pragma once

#include <memory>

#include "crypto/Algorithms.h"
#include "foundation/Bytes.h"

struct evp_cipher_ctx_st;
struct evp_mac_ctx_st;

namespace vornask {

struct TFreeCipherContext {
  void operator()(evp_cipher_ctx_st* context) const;
  void operator()(evp_mac_ctx_st* context) const;
};
using TCipherContext = std::unique_ptr<evp_cipher_ctx_st, TFreeCipherContext>;
using TMacContext = std::unique_ptr<evp_mac_ctx_st, TFreeCipherContext>;

// Ready to encrypt or decrypt, without an IV. EVlError for a cipher, mode or key size that
// libcrypto doesn't have; keys of DES and of 3DES with two keys are taken as well.
TCipherContext StartCipher(TCipherKind kind, TCipherMode mode, TByteView key, bool encrypt);

}  // namespace vornask
