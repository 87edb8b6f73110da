/*
 * Passes wiping, comparing and random bytes on to libcrypto, with the random bytes drawn from the
 * library's own context and a failure thrown by CheckLibCrypto.
 */
#include "crypto/Secret.h"

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include "crypto/LibCrypto.h"

namespace vornask {

void CleanseMemory(void* memory, std::size_t count) noexcept { OPENSSL_cleanse(memory, count); }

bool EqualSecrets(TByteView a, TByteView b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

void TVlRandom::Random(std::span<std::uint8_t> target) {
  CheckLibCrypto(RAND_bytes_ex(LibCryptoContext(), target.data(), target.size(), 0) == 1);
}

}  // namespace vornask
