#include "pubkey/KeyFile.h"

#include <openssl/bio.h>
#include <openssl/decoder.h>
#include <openssl/evp.h>

#include <algorithm>
#include <memory>

#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

constexpr std::size_t kLargestFile = 1 << 20;

struct TPassword {
  std::string_view Text;
  bool WasAsked = false;
};

int GivePassword(char* target, std::size_t capacity, std::size_t* size, const OSSL_PARAM*,
                 void* argument) {
  auto& password = *static_cast<TPassword*>(argument);
  password.WasAsked = true;
  if (password.Text.empty() || password.Text.size() > capacity) return 0;
  *size = password.Text.copy(target, capacity);
  return 1;
}

// What a file may hold. Without the right one of these libcrypto also takes the parameters before
// an elliptic-curve key for a key, or a public RSA key for one of Diffie-Hellman.
struct TContent {
  const char *Structure, *KeyType;
  int Selection;
};
constexpr TContent kContents[] = {{nullptr, nullptr, EVP_PKEY_KEYPAIR},
                                  {"SubjectPublicKeyInfo", nullptr, EVP_PKEY_PUBLIC_KEY},
                                  {"type-specific", "RSA", EVP_PKEY_PUBLIC_KEY}};

// Null when there is no such key.
evp_pkey_st* Decode(TByteView file, const TContent& content, TPassword& password) {
  const std::unique_ptr<BIO, TFreedBy<BIO_free>> input(
      BIO_new_mem_buf(file.data(), static_cast<int>(file.size())));
  EVP_PKEY* key = nullptr;
  const std::unique_ptr<OSSL_DECODER_CTX, TFreedBy<OSSL_DECODER_CTX_free>> decoder(
      OSSL_DECODER_CTX_new_for_pkey(&key, nullptr, content.Structure, content.KeyType,
                                    content.Selection, LibCryptoContext(), nullptr));
  CheckLibCrypto(input != nullptr && decoder != nullptr &&
                 OSSL_DECODER_CTX_set_passphrase_cb(decoder.get(), GivePassword, &password) == 1);
  // Each call reads one PEM block, and others may stand before the key. One that gets nowhere has
  // come to something else.
  for (long position = 0; OSSL_DECODER_from_bio(decoder.get(), input.get()) != 1;) {
    const long next = BIO_tell(input.get());
    if (BIO_eof(input.get()) || next <= position) break;
    position = next;
  }
  return key;
}

}  // namespace

TVlKey ReadKeyFile(TByteView file, std::string_view password) {
  if (file.empty() || file.size() > kLargestFile) throw EVlError(TVlErrorCode::seWrongDataFormat);
  const TLibCryptoErrors errors;
  TPassword given{password};
  for (const TContent& content : kContents)
    if (evp_pkey_st* key = Decode(file, content, given)) return TVlKey(key);
  if (!given.WasAsked) throw EVlError(TVlErrorCode::seWrongDataFormat);
  throw EVlError(password.empty() ? TVlErrorCode::sePasswordNotSpecified
                                  : TVlErrorCode::seBadKeyData);
}

}  // namespace vornask
