// Every conversion that Python's decimal, datetime, struct and uuid can judge stands in
// conversions.txt; the tests below it are for what only this system knows.
#include <gtest/gtest.h>

#include <charconv>
#include <cstdio>
#include <fstream>
#include <limits>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "typemap/ConverterManager.h"
#include "typemap/DataConverters.h"
#include "typemap/Texts.h"

namespace vornask {
namespace {

using enum TConvertStatus;

const std::map<std::string_view, TDataType> kTypes = {{"dkString", dkString},
                                                      {"dkHeapString", dkHeapString},
                                                      {"dkWideString", dkWideString},
                                                      {"dkHeapWideString", dkHeapWideString},
                                                      {"dkInt8", dkInt8},
                                                      {"dkInt16", dkInt16},
                                                      {"dkInt32", dkInt32},
                                                      {"dkInt64", dkInt64},
                                                      {"dkUInt8", dkUInt8},
                                                      {"dkUInt16", dkUInt16},
                                                      {"dkUInt32", dkUInt32},
                                                      {"dkUInt64", dkUInt64},
                                                      {"dkSingle", dkSingle},
                                                      {"dkDouble", dkDouble},
                                                      {"dkBCD", dkBCD},
                                                      {"dkFmtBCD", dkFmtBCD},
                                                      {"dkDate", dkDate},
                                                      {"dkTime", dkTime},
                                                      {"dkDateTime", dkDateTime},
                                                      {"dkSQLTimeStamp", dkSQLTimeStamp},
                                                      {"dkBoolean", dkBoolean},
                                                      {"dkBytes", dkBytes},
                                                      {"dkVarBytes", dkVarBytes},
                                                      {"dkHeapVarBytes", dkHeapVarBytes},
                                                      {"dkBlob", dkBlob},
                                                      {"dkMemo", dkMemo},
                                                      {"dkWideMemo", dkWideMemo},
                                                      {"dkGuid", dkGuid}};

const std::map<std::string_view, TConvertStatus> kStatuses = {
    {"csSuccess", csSuccess},
    {"csDataTruncated", csDataTruncated},
    {"csFractionTruncated", csFractionTruncated},
    {"csInvalidValueScale", csInvalidValueScale},
    {"csValueOutOfRange", csValueOutOfRange}};

template <class T>
TVariant ParseNumber(const std::string& text) {
  T value{};
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

TSQLTimeStamp ParseMoment(const std::string& text) {
  int year = 1899, month = 12, day = 30, hour = 0, minute = 0, second = 0, micros = 0;
  if (text.find('-') == std::string::npos)
    std::sscanf(text.c_str(), "%d:%d:%d", &hour, &minute, &second);
  else
    std::sscanf(text.c_str(), "%d-%d-%d %d:%d:%d.%d", &year, &month, &day, &hour, &minute, &second,
                &micros);
  const auto field = [](int value) { return static_cast<std::uint16_t>(value); };
  return {field(year),
          field(month),
          field(day),
          field(hour),
          field(minute),
          field(second),
          static_cast<std::uint32_t>(micros)};
}

TVariant Parse(TDataType type, const std::string& text) {
  switch (type) {
    case dkInt8:
      return ParseNumber<std::int8_t>(text);
    case dkInt16:
      return ParseNumber<std::int16_t>(text);
    case dkInt32:
      return ParseNumber<std::int32_t>(text);
    case dkInt64:
      return ParseNumber<std::int64_t>(text);
    case dkUInt8:
      return ParseNumber<std::uint8_t>(text);
    case dkUInt16:
      return ParseNumber<std::uint16_t>(text);
    case dkUInt32:
      return ParseNumber<std::uint32_t>(text);
    case dkUInt64:
      return ParseNumber<std::uint64_t>(text);
    case dkSingle:
      return ParseNumber<float>(text);
    case dkDouble:
      return ParseNumber<double>(text);
    case dkBCD:
      return TCurrency{*ParseNumber<std::int64_t>(text).GetIf<std::int64_t>()};
    case dkFmtBCD:
      return StrToBcd(text);
    case dkBoolean:
      return text != "0";
    case dkDate:
    case dkTime:
    case dkDateTime:
      return SQLTimeStampToDateTime(ParseMoment(text));
    case dkSQLTimeStamp:
      return ParseMoment(text);
    case dkWideString:
    case dkHeapWideString:
    case dkWideMemo:
      return Utf8ToUtf16(text);
    case dkBytes:
    case dkVarBytes:
    case dkHeapVarBytes:
    case dkBlob:
      return HexToBytes(text);
    default:
      return text;
  }
}

bool SameValue(const TVariant& a, const TVariant& b) {
  const TBcd* decimal = a.GetIf<TBcd>();
  if (decimal && b.Is<TBcd>()) return CompareBcd(*decimal, *b.GetIf<TBcd>()) == 0;
  return a == b;
}

// The converter as the manager gives it out: of the pair, or as the way back of the opposite one.
TConvertProc FindConverter(TDataType source, TDataType target) {
  static const TConverterManager manager;
  if (const auto* converter = manager.FindOnDemandConverter(source, target))
    return converter->ConvertProc;
  return manager.FindOnDemandConverter(target, source)->ReverseConvertProc;
}

TEST(DataConvertersTest, ConvertAsPythonDoes) {
  std::ifstream file(TEST_DATA "/conversions.txt");
  int count = 0;
  for (std::string line; std::getline(file, line); ++count) {
    SCOPED_TRACE(line);
    std::vector<std::string> fields(7);
    std::istringstream reader(line);
    for (std::string& field : fields) std::getline(reader, field, '\t');
    const TDataType source = kTypes.at(fields[0]), target = kTypes.at(fields[2]);
    const TConvertStatus status = kStatuses.at(fields[5]);
    const TVariant nearest = Parse(target, fields[6]);

    TConvertInfo info;
    info.Source = Parse(source, fields[1]);
    info.TargetLength = std::stoi(fields[3]);
    info.TargetScale = std::stoi(fields[4]);
    EXPECT_EQ(FindConverter(source, target)(info), status);
    if (status == csSuccess)
      EXPECT_TRUE(SameValue(info.Target, nearest)) << info.Target.ToText();
    else
      EXPECT_TRUE(info.Target.IsEmpty());

    info.AllowTruncation = true;
    EXPECT_EQ(FindConverter(source, target)(info), status);
    EXPECT_TRUE(SameValue(info.Target, nearest)) << info.Target.ToText();
  }
  EXPECT_GT(count, 2000);
}

struct TCase {
  TConvertProc Converter;
  TVariant Source;
  TConvertStatus Status;
  TVariant Nearest;
  std::int32_t TargetLength = -1;
  std::string_view Format = {};
};

void Check(const std::vector<TCase>& cases) {
  for (std::size_t i = 0; i < cases.size(); ++i) {
    SCOPED_TRACE(i);
    TConvertInfo info;
    info.Source = cases[i].Source;
    info.TargetLength = cases[i].TargetLength;
    info.Format = cases[i].Format;
    info.AllowTruncation = true;
    EXPECT_EQ(cases[i].Converter(info), cases[i].Status);
    EXPECT_EQ(info.Target, cases[i].Nearest) << info.Target.ToText();
  }
}

using Converters = TDataConverters;

TEST(DataConvertersTest, ReadIntegersInSeveralForms) {
  const auto int64 = [](std::int64_t value) { return value; };
  Check({{Converters::StringToInt64, "$FF", csSuccess, int64(255)},
         {Converters::StringToInt64, "0x1F", csSuccess, int64(31)},
         {Converters::StringToInt64, "&17", csSuccess, int64(15)},
         {Converters::StringToInt64, "%101", csSuccess, int64(5)},
         {Converters::StringToInt64, "$FFFFFFFFFFFFFFFF", csSuccess, int64(-1)},
         {Converters::StringToUInt64, "$FFFFFFFFFFFFFFFF", csSuccess,
          std::numeric_limits<std::uint64_t>::max()},
         {Converters::StringToInt64, "1e3", csSuccess, int64(1000)},
         {Converters::StringToInt64, "-inf", csValueOutOfRange,
          std::numeric_limits<std::int64_t>::min()},
         {Converters::StringToInt64, "", csInvalidIntegerValue, int64(0)},
         {Converters::StringToInt64, "1 000", csInvalidIntegerValue, int64(0)},
         {Converters::StringToInt64, "1,5", csInvalidIntegerValue, int64(0)},
         {Converters::StringToInt64, "1e", csInvalidIntegerValue, int64(0)},
         {Converters::StringToInt64, "0x", csInvalidIntegerValue, int64(0)},
         {Converters::StringToInt64, std::string(256, '1'), csInvalidIntegerValue, int64(0)}});
}

TEST(DataConvertersTest, ReadTheWordsOfABoolean) {
  Check({{Converters::StringToBoolean, " tRuE ", csSuccess, true},
         {Converters::WideStringToBoolean, u"false", csSuccess, false},
         {Converters::StringToBoolean, "2.5", csSuccess, true},
         {Converters::StringToBoolean, "yes", csInvalidBooleanValue, false},
         {Converters::BooleanToString, true, csSuccess, "True"}});
}

TEST(DataConvertersTest, NoNumberIsNoInteger) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  Check({{Converters::DoubleToInt32, nan, csValueOutOfRange, std::int32_t{0}},
         {Converters::DoubleToBCD, nan, csValueOutOfRange, TCurrency{}},
         {Converters::StringToDouble, "1e400", csValueOutOfRange,
          std::numeric_limits<double>::max()}});
}

TEST(DataConvertersTest, MoneyIgnoresItsBinaryResidue) {
  Check({{Converters::CurrencyToBCD, 0.000001, csSuccess, TCurrency{0}},
         {Converters::DoubleToBCD, 0.000001, csFractionTruncated, TCurrency{0}},
         {Converters::DoubleToBCD, 0.1 + 0.2, csSuccess, TCurrency{3000}}});
}

TEST(DataConvertersTest, TextsAreCutBetweenWholeCharacters) {
  Check({{Converters::WideStringToString, u"äöü", csSuccess, "äöü", 3},
         {Converters::WideStringToString, u"äöü", csStringTruncated, "äö", 2},
         {Converters::StringToWideString, "a😀", csStringTruncated, u"a", 2},
         {Converters::StringToBytes, "abc", csBinaryTruncated, TBytes{'a', 'b'}, 2},
         {Converters::DoubleToString, 1234.5, csFractionTruncated, "1234.", 5},
         {Converters::DoubleToString, 1234.5, csValueOverflow, "123", 3},
         {Converters::DoubleToString, 1.25e20, csValueOverflow, "1.25", 4},
         {Converters::Int32ToString, std::int32_t{-12345}, csValueOverflow, "-12", 3}});
}

TEST(DataConvertersTest, TheTextOfANumberFitsByItsDigits) {
  struct {
    std::string_view Text;
    int Precision, Scale;
    TConvertStatus Status;
  } const precisions[] = {
      {"-0.125", 2, 2, csFractionTruncated}, {"-0.125", 4, 3, csSuccess},
      {"12345.678", 8, 3, csSuccess},        {"12345.678", 8, 2, csFractionTruncated},
      {"12345.678", 7, 3, csValueOverflow},  {"12345678", 7, 0, csValueOverflow},
      {"1.5E16", 4, 2, csValueOverflow},
  };
  for (const auto& test : precisions)
    EXPECT_EQ(CheckTextPrecision(test.Text, test.Precision, test.Scale), test.Status) << test.Text;

  struct {
    std::string Text, Padded;
    int Length;
    TConvertStatus Status;
  } const fractions[] = {
      {"12", "12.000", 6, csSuccess},
      {"1.5", "1.500", 4, csFractionTruncated},
      {"1.2345", "1.2345", 6, csSuccess},
      {"1E15", "1E15", 6, csSuccess},
  };
  for (auto [text, padded, length, status] : fractions) {
    EXPECT_EQ(PadFractionCheckLength(text, 3, length), status) << padded;
    EXPECT_EQ(text, padded);
  }
  std::string german = "1,5";
  ReplaceDecimalSeparator(german);
  EXPECT_EQ(german, "1.5");
}

TEST(DataConvertersTest, OffsetsTakeAPartAndKeepAPart) {
  TConvertInfo info;
  info.Source = "xxabc";
  info.SourceOffset = 2;
  info.Target = "1234";
  info.TargetOffset = 2;
  EXPECT_EQ(Converters::StringToString(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant("12abc"));
  info.SourceOffset = info.TargetOffset = 99;  // beyond either text
  EXPECT_EQ(Converters::StringToString(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant("12abc"));
}

TEST(DataConvertersTest, DatesFollowTheirFormat) {
  const TSQLTimeStamp moment{2024, 2, 29, 13, 5, 9, 120000};
  const TDateTime day = EncodeDate(2024, 2, 29);
  const TDateTime dayZero;
  Check({{Converters::StringToDate, "29.02.2024", csSuccess, day, -1, "dd.mm.yyyy"},
         {Converters::StringToDate, "2024-02-30", csInvalidDateTimeValue, dayZero},
         {Converters::StringToSQLTimeStamp, "29.02.2024 13:05:09.12", csSuccess, moment, -1,
          "dd.mm.yyyy hh:nn:ss"},
         {Converters::StringToSQLTimeStamp, "2024-02-29 13:05:09.x", csInvalidDateTimeValue,
          TSQLTimeStamp{1899, 12, 30}},
         {Converters::SQLTimeStampToString, moment, csSuccess, "29/02/24", -1, "dd\"/\"mm\"/\"yy"},
         {Converters::SQLTimeStampToString, moment, csSuccess, "13:05:09", 8, "hh:nn:ss.zzz"},
         {Converters::SQLTimeStampToString, TSQLTimeStamp{2024, 2, 29}, csSuccess,
          "2024-02-29 00:00:00", -1, "yyyy-mm-dd hh:nn:ss"},
         {Converters::SQLTimeStampToDate, TSQLTimeStamp{2024, 2, 30}, csInvalidSQLTimeStampValue,
          dayZero},
         {Converters::SQLTimeStampToDate, TSQLTimeStamp{}, csSuccess, dayZero}});
}

TEST(DataConvertersTest, FractionsFollowTheScale) {
  TConvertInfo info;
  info.Source = TSQLTimeStamp{2024, 1, 2, 10, 0, 0, 1234};
  info.SourceScale = 3;
  EXPECT_EQ(Converters::SQLTimeStampToString(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant("2024-01-02 10:00:00.001"));
  info.Format = "yyyy-mm-dd";
  EXPECT_EQ(Converters::SQLTimeStampToString(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant("2024-01-02"));
}

TEST(DataConvertersTest, OffsetsFromUtcAreKeptAndShown) {
  TSQLTimeStampOffset moment{{2024, 1, 2, 10, 0, 0, 0}, -5, 30};
  Check(
      {{Converters::SQLTimeStampOffsetToString, moment, csSuccess, "2024-01-02 10:00:00 -05:30"},
       {Converters::StringToSQLTimeStampOffset, "2024-01-02 10:00:00 -05:30", csSuccess, moment}});
}

TEST(DataConvertersTest, AMomentWithAnOffsetGoesByItsOwnClock) {
  const TSQLTimeStampOffset moment{{2024, 7, 1, 23, 30, 0, 0}, -11, 0};
  Check({{Converters::SQLTimeStampOffsetToDate, moment, csDataTruncated, EncodeDate(2024, 7, 1)},
         {Converters::SQLTimeStampOffsetToTime, moment, csDataTruncated, EncodeTime(23, 30, 0, 0)},
         {Converters::SQLTimeStampOffsetToDateTime, moment, csSuccess,
          EncodeDateTime({2024, 7, 1}, {23, 30, 0, 0})}});
}

TEST(DataConvertersTest, ADateWithoutAYearMonthOrDayIsNone) {
  for (const TSQLTimeStamp& value :
       {TSQLTimeStamp{0, 5, 1}, TSQLTimeStamp{2024, 0, 0}, TSQLTimeStamp{2024, 5, 0}}) {
    TConvertInfo info;
    info.Source = value;
    EXPECT_EQ(Converters::SQLTimeStampToDate(info), csInvalidSQLTimeStampValue);
  }
}

TEST(DataConvertersTest, ALargeDoubleKeepsItsCents) {
  for (const std::int64_t whole : {67'108'864L, 99'999'999L, 123'456'789'012L})
    for (std::int64_t cents = -99; cents <= 99; ++cents) {
      const std::int64_t hundredths = (cents < 0 ? -whole : whole) * 100 + cents;
      TConvertInfo info;
      info.Source = static_cast<double>(hundredths) / 100;
      EXPECT_EQ(Converters::DoubleToBCD(info), csSuccess) << hundredths;
      EXPECT_EQ(info.Target, TVariant(TCurrency{hundredths * 100}));
    }
}

TEST(DataConvertersTest, MoreDigitsThanThereAreCanBeWanted) {
  TConvertInfo info;
  info.Source = "12.5";
  info.TargetLength = 100;
  info.TargetScale = 80;
  EXPECT_EQ(Converters::StringToFmtBCD(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant(StrToBcd("12.5")));
  info.Source = std::string(60, '9') + ".123456789";  // all 64 digits are taken
  EXPECT_EQ(Converters::StringToFmtBCD(info), csSuccess);
}

TEST(DataConvertersTest, ImagesMustHaveTheSizeOfTheirValue) {
  const std::int16_t value = 42;
  Check({{Converters::BytesToInt16, TBytes{42, 0, 0, 0}, csInvalidBinaryValue, value},
         {Converters::BlobToInt16, TBytes{42}, csInvalidBlobValue, value},
         {Converters::BlobToInt16, TBytes{}, csSuccess, std::int16_t{0}},
         {Converters::BytesToInt16, TBytes{}, csInvalidBinaryValue, std::int16_t{0}},
         {Converters::BytesToDate, TBytes{255, 255, 255, 255}, csInvalidDateTimeValue, TDateTime{}},
         {Converters::ExtendedToBytes, 1.5, csSuccess,
          TBytes{0, 0, 0, 0, 0, 0, 0, 0xC0, 0xFF, 0x3F}},  // as the x87 stores it
         {Converters::BytesToExtended, TBytes{0, 0, 0, 0, 0, 0, 0, 0xC0, 0xFF, 0xBF}, csSuccess,
          -1.5}});
}

TEST(DataConvertersTest, VariantsConvertByWhatTheyHold) {
  Check({{Converters::VariantToInt8, 300, csValueOutOfRange, std::int8_t{127}},
         {Converters::VariantToInt32, "abc", csInvalidIntegerValue, std::int32_t{0}},
         {Converters::VariantToString, TVariant::Null(), csSuccess, ""},
         {Converters::VariantToBytes, std::int32_t{258}, csSuccess, TBytes{2, 1, 0, 0}},
         {Converters::VariantToDate, TDateTime{45293.5}, csDataTruncated, TDateTime{45293}},
         {Converters::WideStringToVariant, u"text", csSuccess, u"text"}});
}

TEST(DataConvertersTest, AGuidThatIsNoneBecomesTheZeroGuid) {
  const char* zero = "{00000000-0000-0000-0000-000000000000}";
  Check({{Converters::StringToGuid, "{123}", csInvalidGUIDValue, zero},
         {Converters::BytesToGuid, TBytes(15), csInvalidGUIDValue, zero}});
}

TEST(DataConvertersTest, AValueOfAnotherTypeIsRefused) {
  TConvertInfo info;
  info.Source = "text";
  EXPECT_EQ(Converters::Int32ToString(info), csInvalidDataMapping);
  EXPECT_TRUE(info.Target.IsEmpty());
}

}  // namespace
}  // namespace vornask
