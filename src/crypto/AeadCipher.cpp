/*
 * Encrypts and authenticates data in place with GCM through libcrypto. One keyed context serves
 * both directions: Start hands it the nonce, the direction and the additional data, then Seal or
 * Open runs the data through it and makes or checks the tag. The key stays from construction on,
 * so each sealed message needs a nonce of its own.
 */
#include <openssl/err.h>
#include <openssl/evp.h>

#include <limits>

#include "crypto/LibCrypto.h"
#include "crypto/Secret.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// libcrypto takes lengths as int: 2147483648 bytes would become a negative number, so such sizes
// are refused before the cast.
int CheckedSize(std::size_t size) {
  if (size > std::numeric_limits<int>::max()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  return static_cast<int>(size);
}

}  // namespace

TAeadCipher::TAeadCipher(TCipherKind cipher, TByteView key)
    : context_(StartCipher(cipher, TCipherMode::cmGCM, key, true)) {}

void TAeadCipher::Start(TByteView nonce, TByteView additionalData, bool seal) {
  if (nonce.size() != kNonceSize)
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "nonce");
  // Null for cipher and key keeps those of the constructor; nonce and direction are set anew.
  CheckLibCrypto(
      EVP_CipherInit_ex2(context_.get(), nullptr, nullptr, nonce.data(), seal, nullptr) == 1);
  int written;
  // A null output marks these bytes as additional data: the tag covers them, but they aren't
  // encrypted. They have to go in before the data.
  CheckLibCrypto(EVP_CipherUpdate(context_.get(), nullptr, &written, additionalData.data(),
                                  CheckedSize(additionalData.size())) == 1);
}

void TAeadCipher::Seal(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
                       std::span<std::uint8_t, kTagSize> tag) {
  const int size = CheckedSize(data.size());
  Start(nonce, additionalData, true);
  int written;
  CheckLibCrypto(EVP_CipherUpdate(context_.get(), data.data(), &written, data.data(), size) == 1 &&
                 EVP_CipherFinal_ex(context_.get(), nullptr, &written) == 1 &&
                 EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_GET_TAG, kTagSize, tag.data()) ==
                     1);
}

bool TAeadCipher::Open(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
                       TByteView tag) {
  const int size = CheckedSize(data.size());
  if (tag.size() != kTagSize) return false;
  Start(nonce, additionalData, false);
  int written;
  CheckLibCrypto(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_SET_TAG, kTagSize,
                                     const_cast<std::uint8_t*>(tag.data())) == 1 &&
                 EVP_CipherUpdate(context_.get(), data.data(), &written, data.data(), size) == 1);
  // The tag is compared in this call, after the plaintext is already in `data`. A mismatch is an
  // ordinary result, so libcrypto's error queue is emptied for later calls and the unproven
  // plaintext is wiped.
  if (EVP_CipherFinal_ex(context_.get(), nullptr, &written) == 1) return true;
  ERR_clear_error();
  CleanseMemory(data.data(), data.size());
  return false;
}

}  // namespace vornask
