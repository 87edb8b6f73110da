/*
 * Hands out Diffie-Hellman primes as bytes: the table picks the libcrypto getter for a bit length,
 * and its number is written out big-endian.
 */
#include "crypto/DHGroupPrimes.h"

#include <openssl/bn.h>

#include <memory>
#include <new>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

constexpr struct {
  int Bits;
  BIGNUM* (*Get)(BIGNUM*);
} kPrimes[] = {
    {1024, BN_get_rfc2409_prime_1024}, {1536, BN_get_rfc3526_prime_1536},
    {2048, BN_get_rfc3526_prime_2048}, {3072, BN_get_rfc3526_prime_3072},
    {4096, BN_get_rfc3526_prime_4096}, {6144, BN_get_rfc3526_prime_6144},
    {8192, BN_get_rfc3526_prime_8192},
};

}  // namespace

std::vector<std::uint8_t> DHGroupPrime(int bits) {
  for (const auto& prime : kPrimes) {
    if (prime.Bits != bits) continue;
    // Given null, the getter allocates a new number, which has to be freed here.
    const std::unique_ptr<BIGNUM, decltype(&BN_free)> number(prime.Get(nullptr), &BN_free);
    if (!number) throw std::bad_alloc();
    // BN_bn2bin writes no leading zeros, but each of these primes has its top bit set and fills
    // the buffer exactly: 256 bytes for 2048 bits.
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(bits) / 8);
    BN_bn2bin(number.get(), bytes.data());
    return bytes;
  }
  throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

}  // namespace vornask
