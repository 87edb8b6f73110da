// The fixed primes of Diffie-Hellman key exchange.
#pragma once

#include <cstdint>
#include <vector>

namespace vornask {

// The MODP prime of so many bits, most significant byte first: 1024 from RFC 2409; 1536, 2048,
// 3072, 4096, 6144 and 8192 from RFC 3526. EVlError for any other size.
std::vector<std::uint8_t> DHGroupPrime(int bits);

}  // namespace vornask
