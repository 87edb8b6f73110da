/*
 * Checks the conversion between decimal text and the 128 bits of a decimal number in both
 * directions, each on its own. Text that can't be held without changing its value has to be
 * refused rather than rounded.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "json/Decimal128.h"

namespace vornask {
namespace {

TEST(Decimal128, HoldsTextExactly) {
  // The bytes are those of the bson package of npm.
  const struct {
    // Written differs from Text where the form is normalised. 1E+6144 exceeds the largest
    // exponent, 6111, so 33 zeros move into the coefficient; 10E-6177 gives up a zero to reach
    // -6176. A zero may take the nearest exponent, as its value stays the same.
    std::string_view Text, Bytes, Written;
  } kCases[] = {
      {"0", "00000000000000000000000000004030", "0"},
      {"-1", "010000000000000000000000000040b0", "-1"},
      {"1.5", "0f000000000000000000000000003e30", "1.5"},
      {"+.5", "05000000000000000000000000003e30", "0.5"},
      {"0.0000001", "01000000000000000000000000003230", "1E-7"},
      {"0.000001", "01000000000000000000000000003430", "0.000001"},
      {"1e3", "01000000000000000000000000004630", "1E3"},
      {"100.0", "e8030000000000000000000000003e30", "100.0"},
      {"12345678901234567890.123456789", "1581396eb1c9be46321be42700002e30",
       "12345678901234567890.123456789"},
      {"1E+6144", "000000000a5bc138938d44c64d31fe5f", "1.000000000000000000000000000000000E6144"},
      {"0E-7000", "00000000000000000000000000000000", "0E-6176"},
      {"0E+9000", "0000000000000000000000000000fe5f", "0E6111"},
      {"10E-6177", "01000000000000000000000000000000", "1E-6176"},
      {"1.0000000000000000000000000000000000000", "000000000a5bc138938d44c64d31fe2f",
       "1.000000000000000000000000000000000"},
      {"123456789012345678901234567890123400", "f2af967ed05c82de3297ff6fde3c4430",
       "1.234567890123456789012345678901234E35"},
      {"-iNF", "000000000000000000000000000000f8", "-Infinity"},
      {"NaN", "0000000000000000000000000000007c", "NaN"},
  };
  for (const auto& [text, hex, written] : kCases) {
    // The bytes are little-endian with the lower half first. For 1.5 the coefficient is 15 and the
    // top bytes are 303e, which is exponent 6175 with its bias of 6176, so -1.
    const TBytes bytes = HexToBytes(hex);
    const TDecimal128 expected{Marshal::Read<std::uint64_t>(bytes, 0),
                               Marshal::Read<std::uint64_t>(bytes, 8)};
    EXPECT_EQ(Decimal128FromString(text), expected) << text;
    EXPECT_EQ(Decimal128ToString(expected), written);
  }
}

TEST(Decimal128, RefusesWhatItCannotHold) {
  // The limit is 34 digits: the number with 35 ends in a 5 that can't be dropped, and 1E+6145
  // would need 34 zeros after its 1.
  for (const char* text :
       {"", "-", ".", "x", "1.2.3", "12x", "1e", "1e+-5", "1e5.0", "nanny",
        "12345678901234567890123456789012345", "1E+6145", "1E-6177", "1e99999999999999999999",
        "10000000000000000000000000000000000000000000000001"})
    EXPECT_FALSE(Decimal128FromString(text)) << text;
}

TEST(Decimal128, TakesCoefficientsOutOfRangeForZero) {
  // The first coefficient is 2^113 - 1, a number of 35 digits. The second value uses the other
  // layout of the bits, whose implied leading bits always make the coefficient too large.
  EXPECT_EQ(Decimal128ToString({~0ull, 0x3041FFFFFFFFFFFF}), "0");
  EXPECT_EQ(Decimal128ToString({0, 0x6C10000000000000}), "0");
}

}  // namespace
}  // namespace vornask
