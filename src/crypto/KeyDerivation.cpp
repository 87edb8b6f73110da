/*
 * Derives keys in two ways. ExtractKey and ExpandKey are the steps of HKDF, built on the HMAC of
 * CipherFactory, and the output of the first is meant as the key of the second.
 * DeriveKeyFromPassword leaves PBKDF2 to libcrypto. Results are TSecretBytes, which wipe
 * themselves, while plain buffers on the way are wiped by hand.
 */
#include "crypto/KeyDerivation.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/kdf.h>

#include "crypto/CipherFactory.h"
#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"

namespace vornask {

TSecretBytes ExtractKey(TVlHashAlgorithm hash, TByteView salt, TByteView secret) {
  // The salt is the HMAC key and the secret is the message. An empty salt works like one of zeros,
  // since HMAC pads its key with them.
  TBytes key = CipherFactory::CreateHMAC(hash, salt)->TransformFinalBlock(secret);
  TSecretBytes result(key.begin(), key.end());
  CleanseMemory(key.data(), key.size());
  return result;
}

TSecretBytes ExpandKey(TVlHashAlgorithm hash, TByteView key, TByteView info, std::size_t size) {
  const auto mac = CipherFactory::CreateHMAC(hash, key);
  // The block counter is one byte and starts at 1, so there can be 255 blocks: 8160 bytes with
  // SHA-256.
  if (size > 255 * mac->GetHashSize()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  TSecretBytes result;
  for (std::uint8_t count = 1; result.size() < size; ++count) {
    mac->TransformBlock(info);
    TBytes block = mac->TransformFinalBlock({&count, 1});
    result.insert(result.end(), block.begin(), block.end());
    // Each block is the MAC of the block before, `info` and the counter. The MAC has just started
    // anew, so this becomes the beginning of the next message. For 80 bytes with SHA-256 three
    // blocks are made, and the 96 bytes are cut to 80.
    mac->TransformBlock(block);
    CleanseMemory(block.data(), block.size());
  }
  result.resize(size);
  return result;
}

TSecretBytes DeriveKeyFromPassword(TVlHashAlgorithm hash, TByteView password, TByteView salt,
                                   std::uint64_t iterations, std::size_t size) {
  static EVP_KDF* const algorithm = EVP_KDF_fetch(LibCryptoContext(), "PBKDF2", nullptr);
  const std::unique_ptr<EVP_KDF_CTX, TFreedBy<EVP_KDF_CTX_free>> context(
      EVP_KDF_CTX_new(algorithm));
  int anySizes = 1;  // stored keys have salts and counts that today's minimum would refuse
  const auto bytes = [](const char* name, TByteView value) {
    // libcrypto takes an empty password only with an address.
    static std::uint8_t none;
    return OSSL_PARAM_construct_octet_string(
        name, value.empty() ? &none : const_cast<std::uint8_t*>(value.data()), value.size());
  };
  // The array holds addresses, not copies, so the inputs and the two local numbers must stay in
  // place until the key is derived.
  const OSSL_PARAM params[] = {
      bytes(OSSL_KDF_PARAM_PASSWORD, password),
      bytes(OSSL_KDF_PARAM_SALT, salt),
      OSSL_PARAM_construct_uint64(OSSL_KDF_PARAM_ITER, &iterations),
      OSSL_PARAM_construct_int(OSSL_KDF_PARAM_PKCS5, &anySizes),
      OSSL_PARAM_construct_utf8_string(
          OSSL_KDF_PARAM_DIGEST, const_cast<char*>(EVP_MD_get0_name(LibCryptoDigest(hash))), 0),
      OSSL_PARAM_construct_end(),
  };
  TSecretBytes key(size);
  // A context that couldn't be made is caught here too, before it is used.
  CheckLibCrypto(context && EVP_KDF_derive(context.get(), key.data(), key.size(), params) == 1);
  return key;
}

}  // namespace vornask
