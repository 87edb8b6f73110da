/*
 * Checks that each supported Diffie-Hellman prime has its exact length and the fixed bytes at its
 * ends, and that another size is refused.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "crypto/DHGroupPrimes.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

TEST(DHGroupPrime, HasTheFormThatTheStandardsGiveIt) {
  // 64 ones at both ends, and behind the first the digits of pi.
  const std::vector<std::uint8_t> ones(8, 0xFF);
  const std::vector<std::uint8_t> pi = {0xC9, 0x0F, 0xDA, 0xA2, 0x21, 0x68, 0xC2, 0x34};
  for (const int bits : {1024, 1536, 2048, 3072, 4096, 6144, 8192}) {
    // The highest byte comes first, so the digits of pi start at index 8.
    const std::vector<std::uint8_t> prime = DHGroupPrime(bits);
    ASSERT_EQ(static_cast<int>(prime.size()) * 8, bits);
    EXPECT_TRUE(std::equal(ones.begin(), ones.end(), prime.begin()));
    EXPECT_TRUE(std::equal(pi.begin(), pi.end(), prime.begin() + 8));
    EXPECT_TRUE(std::equal(ones.begin(), ones.end(), prime.end() - 8));
  }
  // An unlisted size throws and isn't rounded up to 2048.
  EXPECT_THROW(DHGroupPrime(2047), EVlError);
}

}  // namespace
}  // namespace vornask
