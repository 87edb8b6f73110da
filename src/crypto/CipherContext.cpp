/*
 * Starts libcrypto ciphers for a kind, mode and key. StartCipher widens DES and two-key 3DES keys
 * to 24 bytes, has FindCipher pick the algorithm by kind, mode and key length, and sets the key in
 * a new context, which the caller then owns. The algorithms are fetched once, at the first lookup,
 * and later contexts share them.
 */
#include "crypto/CipherContext.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <iterator>

#include "crypto/LibCrypto.h"
#include "crypto/Secret.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// FindCipher pairs these rows by index with the array it fetches from them. ChaCha20-Poly1305 goes
// under cmGCM, and a kind and mode without a row, such as AES with cmCTR, end in
// seUnsupportedBlockMode.
constexpr struct {
  TCipherKind Kind;
  TCipherMode Mode;
  std::size_t KeySize;
  const char* Name;
} kLibCryptoCiphers[] = {
    {TCipherKind::AES, TCipherMode::cmECB, 16, "AES-128-ECB"},
    {TCipherKind::AES, TCipherMode::cmECB, 24, "AES-192-ECB"},
    {TCipherKind::AES, TCipherMode::cmECB, 32, "AES-256-ECB"},
    {TCipherKind::AES, TCipherMode::cmCBC, 16, "AES-128-CBC"},
    {TCipherKind::AES, TCipherMode::cmCBC, 24, "AES-192-CBC"},
    {TCipherKind::AES, TCipherMode::cmCBC, 32, "AES-256-CBC"},
    {TCipherKind::AES, TCipherMode::cmGCM, 16, "AES-128-GCM"},
    {TCipherKind::AES, TCipherMode::cmGCM, 24, "AES-192-GCM"},
    {TCipherKind::AES, TCipherMode::cmGCM, 32, "AES-256-GCM"},
    {TCipherKind::ChaCha20, TCipherMode::cmGCM, 32, "ChaCha20-Poly1305"},
    {TCipherKind::TripleDES, TCipherMode::cmECB, 24, "DES-EDE3-ECB"},
    {TCipherKind::TripleDES, TCipherMode::cmCBC, 24, "DES-EDE3-CBC"},
};

const EVP_CIPHER* FindCipher(TCipherKind kind, TCipherMode mode, std::size_t keySize) {
  // Fetching looks the algorithm up by name, so it is done once for all rows. A fetch that fails
  // leaves a null here, which counts only when that very cipher is asked for.
  static const auto fetched = [] {
    std::array<const EVP_CIPHER*, std::size(kLibCryptoCiphers)> ciphers;
    std::transform(
        std::begin(kLibCryptoCiphers), std::end(kLibCryptoCiphers), ciphers.begin(),
        [](const auto& row) { return EVP_CIPHER_fetch(LibCryptoContext(), row.Name, nullptr); });
    return ciphers;
  }();
  // Turns into the key size error once kind and mode have matched: AES in cmCBC with a 20-byte key
  // passes three rows and ends there.
  TVlErrorCode error = TVlErrorCode::seUnsupportedBlockMode;
  for (std::size_t i = 0; i < fetched.size(); ++i) {
    if (kLibCryptoCiphers[i].Kind != kind || kLibCryptoCiphers[i].Mode != mode) continue;
    if (kLibCryptoCiphers[i].KeySize == keySize) {
      CheckLibCrypto(fetched[i] != nullptr);
      return fetched[i];
    }
    error = TVlErrorCode::seInvalidInputArg;
  }
  if (error == TVlErrorCode::seInvalidInputArg) throw EVlError::CreateFmt(error, "key size");
  throw EVlError(error);
}

// DES is 3DES with one key three times; with two keys the first comes again at the end.
TSecretBytes ExpandDESKey(TByteView key, std::size_t size) {
  if (key.size() != size) throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "key size");
  TSecretBytes expanded;
  while (expanded.size() < 24) expanded.insert(expanded.end(), key.begin(), key.end());
  // An 8-byte key gives exactly 24 bytes after three rounds; a 16-byte one gives 32 after two and
  // is cut.
  expanded.resize(24);
  return expanded;
}

}  // namespace

void TFreeCipherContext::operator()(evp_cipher_ctx_st* context) const {
  EVP_CIPHER_CTX_free(context);
}
void TFreeCipherContext::operator()(evp_mac_ctx_st* context) const { EVP_MAC_CTX_free(context); }

TCipherContext StartCipher(TCipherKind kind, TCipherMode mode, TByteView key, bool encrypt) {
  // The recursion ends after one step, since the kind is then TripleDES and the key has 24 bytes.
  if (kind == TCipherKind::DES)
    return StartCipher(TCipherKind::TripleDES, mode, ExpandDESKey(key, 8), encrypt);
  if (kind == TCipherKind::TripleDES && key.size() == 16)
    return StartCipher(kind, mode, ExpandDESKey(key, 16), encrypt);
  const EVP_CIPHER* cipher = FindCipher(kind, mode, key.size());
  TCipherContext context(EVP_CIPHER_CTX_new());
  CheckLibCrypto(EVP_CipherInit_ex2(context.get(), cipher, key.data(), nullptr, encrypt, nullptr) ==
                 1);
  return context;
}

}  // namespace vornask
