/*
 * Checks that TBigInteger has one form for each value, whatever bytes or digits it came from, and
 * that ModPow agrees with a result worked out elsewhere.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/BigInteger.h"

namespace vornask {
namespace {

TEST(BigInteger, HasOneFormForEachNumber) {
  const TBigInteger number = TBigInteger::CreateFromBytes(HexToBytes("0000fedcba9876543210"));
  EXPECT_EQ(number, TBigInteger::CreateFromString("fEDCBA9876543210", 16));
  EXPECT_EQ(number, TBigInteger::CreateFromString("18364758544493064720", 10));
  EXPECT_EQ(number.BitCount(), 64);
  EXPECT_EQ(BytesToHex(number.ToBytes()), "fedcba9876543210");
  // The value fills 8 bytes: a width of 10 puts two zeros in front, and 7 throws instead of
  // cutting digits off.
  EXPECT_EQ(BytesToHex(number.ToBytesPadded(10)), "0000fedcba9876543210");
  EXPECT_THROW(number.ToBytesPadded(7), EVlError);

  EXPECT_TRUE(TBigInteger(0).ToBytes().empty());
  EXPECT_EQ(TBigInteger(0).BitCount(), 0);
  // Compared by first bytes alone, ff would beat 0100, so the length has to count first.
  EXPECT_LT(TBigInteger(255), TBigInteger(256));
  EXPECT_LT(TBigInteger(256), TBigInteger(512));
  EXPECT_GT(number, TBigInteger(0xFFFFFFFF));

  // Digits must be below the radix, and 0-9 with a-z give only 36 of them.
  for (const auto& [digits, radix] : {std::pair("12g", 16), {"2", 2}, {"1 2", 10}, {"1", 37}})
    EXPECT_THROW(TBigInteger::CreateFromString(digits, radix), EVlError) << digits;
}

TEST(BigInteger, RaisesToAPower) {
  // pow(3, 2**64 + 13, 2**61 - 1) in Python
  const TBigInteger exponent = TBigInteger::CreateFromString("1000000000000000d", 16);
  const TBigInteger modulus = TBigInteger::CreateFromString("1fffffffffffffff", 16);
  EXPECT_EQ(TBigInteger::ModPow(TBigInteger(3), exponent, modulus),
            TBigInteger::CreateFromString("68630377364883", 10));
  // A base equal to the modulus is reduced to zero.
  EXPECT_TRUE(TBigInteger::ModPow(modulus, exponent, modulus).IsZero());
  EXPECT_THROW(TBigInteger::ModPow(TBigInteger(3), exponent, TBigInteger(0)), EVlError);
}

}  // namespace
}  // namespace vornask
