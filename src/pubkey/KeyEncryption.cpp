/*
 * Encrypts and decrypts with an RSA key through libcrypto's EVP interface. Each operation starts a
 * context of its own, sets the padding on it and then runs into a buffer as large as the modulus.
 * Plain decryption reports a failure, whereas the one for a premaster secret hands out 48 bytes
 * whether or not the data was good.
 */
#include "pubkey/KeyEncryption.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>
#include <openssl/rsa.h>

#include <memory>

#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

constexpr std::size_t kPreMasterSize = 48;

using TContext = std::unique_ptr<EVP_PKEY_CTX, TFreedBy<EVP_PKEY_CTX_free>>;

// The init function that is passed in decides whether the context encrypts or decrypts. It has to
// run before the padding is set, which belongs to the operation begun.
TContext Start(evp_pkey_st* key, int (*start)(EVP_PKEY_CTX*)) {
  TContext context(EVP_PKEY_CTX_new_from_pkey(LibCryptoContext(), key, nullptr));
  CheckLibCrypto(start(context.get()) > 0);
  return context;
}

void SetPadding(EVP_PKEY_CTX* context, TVlPaddingMode padding, const TVlOAEPParams& oaep) {
  switch (padding) {
    case TVlPaddingMode::pmPKCS1:
    case TVlPaddingMode::pmPKCS2:  // the block type of encryption, which pmPKCS1 means here, too
      return CheckLibCrypto(EVP_PKEY_CTX_set_rsa_padding(context, RSA_PKCS1_PADDING) > 0);
    case TVlPaddingMode::pmOAEP:
      // The hash of OAEP and that of its mask generation are set apart, as they may differ.
      return CheckLibCrypto(
          EVP_PKEY_CTX_set_rsa_padding(context, RSA_PKCS1_OAEP_PADDING) > 0 &&
          EVP_PKEY_CTX_set_rsa_oaep_md(context, LibCryptoDigest(oaep.HashAlgorithm)) > 0 &&
          EVP_PKEY_CTX_set_rsa_mgf1_md(context, LibCryptoDigest(oaep.MaskGenHashAlgorithm)) > 0);
    default:
      throw EVlError(TVlErrorCode::seImproperPaddingMode);
  }
}

}  // namespace

// The padding limits the data: a key of 2048 bits takes 256 - 11 = 245 bytes with PKCS #1, and 256
// - 2 * 32 - 2 = 190 with OAEP and SHA-256. Longer data throws.
TBytes EncryptWithRsa(evp_pkey_st* key, TByteView data, TVlPaddingMode padding,
                      const TVlOAEPParams& oaep) {
  const TContext context = Start(key, EVP_PKEY_encrypt_init);
  SetPadding(context.get(), padding, oaep);
  TBytes result(static_cast<std::size_t>(EVP_PKEY_get_size(key)));
  std::size_t size = result.size();
  if (EVP_PKEY_encrypt(context.get(), result.data(), &size, data.data(), data.size()) <= 0)
    throw EVlError::CreateFmt(TVlErrorCode::seErrorEncryptingData, TLibCryptoErrors::LastReason());
  // Needs no cutting, as an RSA ciphertext is as long as the modulus.
  return result;
}

TSecretBytes DecryptWithRsa(evp_pkey_st* key, TByteView data, TVlPaddingMode padding,
                            const TVlOAEPParams& oaep) {
  const TContext context = Start(key, EVP_PKEY_decrypt_init);
  SetPadding(context.get(), padding, oaep);
  TSecretBytes result(static_cast<std::size_t>(EVP_PKEY_get_size(key)));
  std::size_t size = result.size();
  if (EVP_PKEY_decrypt(context.get(), result.data(), &size, data.data(), data.size()) <= 0)
    throw EVlError(TVlErrorCode::seIPCorruptData);
  // The plaintext is shorter than the modulus, and its length is known only now.
  result.resize(size);
  return result;
}

TSecretBytes DecryptPreMasterWithRsa(evp_pkey_st* key, TByteView data,
                                     std::uint16_t clientVersion) {
  const TContext context = Start(key, EVP_PKEY_decrypt_init);
  // The parameter keeps a pointer to this variable, which must live until the parameters are set.
  unsigned int version = clientVersion;
  const OSSL_PARAM params[] = {
      OSSL_PARAM_construct_uint(OSSL_ASYM_CIPHER_PARAM_TLS_CLIENT_VERSION, &version),
      OSSL_PARAM_construct_end()};
  CheckLibCrypto(EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_WITH_TLS_PADDING) > 0 &&
                 EVP_PKEY_CTX_set_params(context.get(), params) > 0);

  // With this padding libcrypto itself answers what isn't a premaster secret with random bytes, in
  // constant time. An error is left for data of a wrong length, which the sender knows of.
  TSecretBytes result(static_cast<std::size_t>(EVP_PKEY_get_size(key)));
  std::size_t size = result.size();
  const bool decrypted =
      EVP_PKEY_decrypt(context.get(), result.data(), &size, data.data(), data.size()) > 0;
  // Brings the buffer to 48 bytes first, so that Random fills just what is returned.
  result.resize(kPreMasterSize);
  if (!decrypted || size != kPreMasterSize) TVlRandom::Random(result);
  return result;
}

}  // namespace vornask
