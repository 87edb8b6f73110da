#include "foundation/Bcd.h"

#include <gtest/gtest.h>

#include <fstream>
#include <limits>
#include <string>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

std::string Scaled(const TBcd& value, int places, TBcdRounding rounding) {
  std::int64_t result = 0;
  return TryBcdToInt64(value, places, rounding, result) ? std::to_string(result) : "-";
}

TEST(Bcd, ReadsWritesOrdersAndRoundsAsPythonsDecimalDoes) {
  std::ifstream file(TEST_DATA "/decimals.txt");
  std::string text, plain, nearest, cut, halfUp, halfEven;
  int places = 0, count = 0;
  TBcd last = StrToBcd("-9e63");
  for (; file >> text >> plain >> nearest >> places >> cut >> halfUp >> halfEven; ++count) {
    SCOPED_TRACE(text);
    const TBcd value = StrToBcd(text);
    EXPECT_EQ(BcdToStr(value), plain);
    EXPECT_EQ(BcdToDouble(value), std::stod(nearest));
    EXPECT_EQ(Scaled(value, places, TBcdRounding::Cut), cut);
    EXPECT_EQ(Scaled(value, places, TBcdRounding::HalfAway), halfUp);
    EXPECT_EQ(Scaled(value, places, TBcdRounding::HalfEven), halfEven);
    EXPECT_TRUE(CompareBcd(last, value) <= 0);
    EXPECT_TRUE(CompareBcd(value, StrToBcd(plain)) == 0);
    last = value;
  }
  EXPECT_GT(count, 1000);
}

TEST(Bcd, HoldsTheDigitsAsRecordBuffersExpectThem) {
  const TBcd value = StrToBcd("-123.45");
  EXPECT_EQ(value.Precision, 5);
  EXPECT_EQ(value.SignAndScale, 0x82);
  EXPECT_EQ(value.Fraction[0], 0x12);
  EXPECT_EQ(value.Fraction[1], 0x34);
  EXPECT_EQ(value.Fraction[2], 0x50);
}

TEST(Bcd, KeepsTheSizeOrRefusesTheText) {
  const std::string nines(64, '9');
  EXPECT_EQ(BcdToStr(StrToBcd(nines)), nines);
  EXPECT_EQ(BcdToStr(StrToBcd(nines + ".99")), nines);
  EXPECT_EQ(BcdToStr(StrToBcd(std::string(100, '0') + "7e-63")), "0." + std::string(62, '0') + "7");
  EXPECT_EQ(BcdToStr(StrToBcd("1e-64")), "0");
  EXPECT_EQ(BcdToStr(StrToBcd("0e99999999999999999999")), "0");
  TBcd value;
  for (const std::string& text :
       {nines + "9", std::string("1e64"), std::string("1e99999999999999999999"), std::string(),
        std::string("-"), std::string("."), std::string("1e"), std::string("1e+"),
        std::string("1.2.3"), std::string("1,5"), std::string(" 1"), std::string("nan"),
        std::string("0x10"), std::string("--1")})
    EXPECT_FALSE(TryStrToBcd(text, value)) << text;
  EXPECT_THROW(StrToBcd("abc"), EConvertError);
}

TEST(Bcd, ConvertsNumbersWhole) {
  using Limits = std::numeric_limits<std::int64_t>;
  EXPECT_EQ(BcdToStr(Int64ToBcd(Limits::min())), "-9223372036854775808");
  EXPECT_EQ(Scaled(Int64ToBcd(Limits::min()), 0, TBcdRounding::Cut), "-9223372036854775808");
  EXPECT_EQ(BcdToStr(DoubleToBcd(0.1)), "0.1");
  EXPECT_EQ(BcdToStr(DoubleToBcd(-1e22)), "-10000000000000000000000");
  EXPECT_THROW(DoubleToBcd(1e64), EConvertError);
  EXPECT_THROW(DoubleToBcd(std::numeric_limits<double>::quiet_NaN()), EConvertError);
}

TEST(Currency, IsACountOfTenThousandths) {
  EXPECT_EQ(DoubleToCurrency(-0.00005).Units, -1);
  EXPECT_THROW(DoubleToCurrency(1e15), EConvertError);
  EXPECT_THROW(DoubleToCurrency(std::numeric_limits<double>::quiet_NaN()), EConvertError);
  EXPECT_EQ(CurrencyToStr({125000}), "12.5");
  EXPECT_EQ(CurrencyToStr({-1}), "-0.0001");
  EXPECT_EQ(CurrencyToStr({std::numeric_limits<std::int64_t>::min()}), "-922337203685477.5808");
  TCurrency value;
  EXPECT_TRUE(TryStrToCurrency("-12.34565", value));
  EXPECT_EQ(value.Units, -123457);
  EXPECT_FALSE(TryStrToCurrency("922337203685477.5808", value));
  EXPECT_EQ(CurrencyToBcd({125000}).Precision, 32);
  EXPECT_EQ(BcdToCurrency(CurrencyToBcd({-125001})).Units, -125001);
}

}  // namespace
}  // namespace vornask
