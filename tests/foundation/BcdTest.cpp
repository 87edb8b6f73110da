#include <gtest/gtest.h>

#include <fstream>
#include <limits>
#include <random>
#include <string>
#include <string_view>

#include "foundation/Bcd.h"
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
  EXPECT_EQ(BcdToDouble(StrToBcd("-0.1")), -0.1);
}

TEST(Bcd, MeasuresAndReshapesDigits) {
  const struct {
    const char* text;
    int precision, scale;
    const char* result;
    bool whole;
    int significantDigits, significantScale;  // of the text
  } cases[] = {
      {"123.45", 4, 1, "123.4", false, 5, 2}, {"123.45", 6, 3, "123.45", true, 5, 2},
      {"123.45", 3, 1, "23.4", false, 5, 2},  {"7", 4, 2, "7", true, 1, 0},
      {"-1200", 4, 0, "-1200", true, 2, 0},   {"0.012", 2, 3, "0.012", true, 2, 3},
      {"0.012", 64, 63, "0.012", true, 2, 3}, {"0", 1, 0, "0", true, 0, 0},
      {"99.99", 2, 2, "0.99", false, 4, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    TBcd value = StrToBcd(c.text);
    EXPECT_EQ(BcdSignificantDigits(value), c.significantDigits);
    EXPECT_EQ(BcdSignificantScale(value), c.significantScale);
    EXPECT_EQ(BcdIsInteger(value), c.significantScale == 0);
    EXPECT_EQ(BcdIsZero(value), c.significantDigits == 0);
    EXPECT_EQ(NormalizeBcd(value, value, c.precision, c.scale), c.whole);
    EXPECT_EQ(BcdToStr(value), c.result);
    EXPECT_EQ(value.Precision, c.precision);
    EXPECT_EQ(value.Scale(), c.scale);
  }
  TBcd untouched = StrToBcd("5");
  EXPECT_FALSE(NormalizeBcd(StrToBcd("7"), untouched, 65, 0));
  EXPECT_EQ(BcdToStr(untouched), "5");
  for (const std::uint32_t exponent : {0u, 18u, 22u, 36u, 100u, 308u})
    EXPECT_EQ(PowerOf10(exponent), std::stod("1e" + std::to_string(exponent)));
}

TEST(Bcd, AnyTextAndAnyRecordIsSafe) {
  std::mt19937 random(1);
  constexpr std::string_view kAlphabet = "00159.eE+-";
  for (int round = 0; round < 50000; ++round) {
    std::string text(random() % 90, '0');
    for (char& c : text) c = kAlphabet[random() % kAlphabet.size()];
    TBcd value;
    const bool read = TryStrToBcd(text, value);
    EXPECT_TRUE(!read || CompareBcd(value, StrToBcd(BcdToStr(value))) == 0) << text;
    TBcd record;  // as a damaged buffer may hold it
    record.Precision = static_cast<std::uint8_t>(random());
    record.SignAndScale = static_cast<std::uint8_t>(random());
    for (std::uint8_t& pair : record.Fraction) pair = static_cast<std::uint8_t>(random());
    std::int64_t number = 0;
    TryBcdToInt64(record, 4, TBcdRounding::HalfEven, number);
    NormalizeBcd(record, value, BcdSignificantDigits(record), BcdSignificantScale(record));
    BcdToDouble(record);
    CompareBcd(record, value);
  }
}

TEST(Currency, IsACountOfTenThousandths) {
  EXPECT_EQ(CurrencyToStr({125000}), "12.5");
  EXPECT_EQ(CurrencyToStr({-1}), "-0.0001");
  EXPECT_EQ(CurrencyToStr({std::numeric_limits<std::int64_t>::min()}), "-922337203685477.5808");
  TCurrency value;
  EXPECT_TRUE(TryBcdToCurrency(StrToBcd("-12.34565"), value));
  EXPECT_EQ(value.Units, -123457);
  EXPECT_FALSE(TryBcdToCurrency(StrToBcd("922337203685477.5808"), value));
  EXPECT_EQ(CurrencyToBcd({125000}).Precision, 32);
  EXPECT_EQ(BcdToCurrency(CurrencyToBcd({-125001})).Units, -125001);
}

}  // namespace
}  // namespace vornask
