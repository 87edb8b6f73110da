#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "foundation/Exceptions.h"
#include "foundation/Numbers.h"

namespace vornask {
namespace {

TEST(Numbers, WritesFloatsInGeneralNotation) {
  // Digits as Python's '%.14e' gives them.
  const struct {
    double value;
    const char* text;
  } cases[] = {
      {0.1, "0.1"},
      {100, "100"},
      {1234.5, "1234.5"},
      {2.675, "2.675"},
      {1.0 / 3, "0.333333333333333"},
      {123456789012345, "123456789012345"},
      {999999999999999.4, "999999999999999"},
      {999999999999999.6, "1E15"},
      {0.00001, "0.00001"},
      {0.000009999, "9.999E-6"},
      {-2.5e-7, "-2.5E-7"},
      {5e-324, "4.94065645841247E-324"},
      {1.7976931348623157e308, "1.79769313486232E308"},
      {-0.0, "0"},
      {std::numeric_limits<double>::quiet_NaN(), "Nan"},
      {std::numeric_limits<double>::infinity(), "+Inf"},
      {-std::numeric_limits<double>::infinity(), "-Inf"},
  };
  for (const auto& [value, text] : cases) EXPECT_EQ(FloatToGeneralText(value), text);
  EXPECT_EQ(FloatToGeneralText(0.1F), "0.1000000015");
  EXPECT_EQ(FloatToGeneralText(-1e10F), "-1E10");
  EXPECT_EQ(FloatToGeneralText(0.1L), "0.1");
}

TEST(Numbers, ReadsWholeIntegersOnly) {
  const struct {
    const char* text;
    bool isInteger;
    std::int64_t value;
  } cases[] = {
      {"0", true, 0},
      {" +42", true, 42},
      {"-9223372036854775808", true, std::numeric_limits<std::int64_t>::min()},
      {"9223372036854775808", false, 0},
      {"", false, 0},
      {"+-1", false, 0},
      {"1 ", false, 0},
      {"1.0", false, 0},
      {"1,000", false, 0},
  };
  for (const auto& [text, isInteger, expected] : cases) {
    std::int64_t value = 0;
    EXPECT_EQ(TryTextToInt64(text, value), isInteger) << text;
    EXPECT_EQ(value, expected) << text;
    EXPECT_EQ(IsIntegerStr(text), isInteger) << text;
    EXPECT_EQ(TextToInt64Or(text, -7), isInteger ? expected : -7) << text;
  }
  EXPECT_EQ(TextToInt64("7"), 7);
  EXPECT_EQ(TextToUInt64("18446744073709551615"), 18446744073709551615U);
  EXPECT_THROW(TextToUInt64("-1"), EConvertError);
  try {
    TextToInt64("ten");
    FAIL();
  } catch (const EConvertError& error) {
    EXPECT_EQ(error.Message(), "\"ten\" is an invalid integer");
  }
}

TEST(Numbers, ReadsMarkedBasesOnlyWhereTheyAreWanted) {
  const struct {
    const char* text;
    std::int64_t value;
  } cases[] = {{"0x10", 16},
               {"$ff", 255},
               {"-x7", -7},
               {"&17", 15},
               {"%101", 5},
               {"12", 12},
               {"$FFFFFFFFFFFFFFFF", -1}};
  for (const auto& [text, expected] : cases) {
    std::int64_t value = 0;
    EXPECT_TRUE(TryTextToInt64(text, value, TIntegerForm::AnyBase)) << text;
    EXPECT_EQ(value, expected) << text;
    EXPECT_EQ(TryTextToInt64(text, value), expected == 12) << text;
  }
}

TEST(Numbers, ReadsDoublesThatHaveADigit) {
  const struct {
    const char* text;
    double value;
  } cases[] = {{" -.5e1 ", -5}, {"+7.", 7}, {"1e999", HUGE_VAL}, {"-1e-999", 0}, {"inf", HUGE_VAL}};
  for (const auto& [text, expected] : cases) {
    double value = 1;
    EXPECT_TRUE(TryTextToDouble(text, value)) << text;
    EXPECT_EQ(value, expected) << text;
  }
  double value = 0;
  for (const char* text : {"", "-", ".", "e5", "1e", "1e+", "1.2.3", "0x1p3", "1 2", "infinity"})
    EXPECT_FALSE(TryTextToDouble(text, value)) << text;
}

}  // namespace
}  // namespace vornask
