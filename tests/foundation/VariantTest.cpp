#include <gtest/gtest.h>

#include <limits>

#include "foundation/Variant.h"

namespace vornask {
namespace {

class TProbe : public TSharedObject {};

TEST(Variant, GivesTheTypeCodeOfTheKindItHolds) {
  const struct {
    TVariant value;
    int code;
  } cases[] = {
      {{}, 0x0000},
      {TVariant::Null{}, 0x0001},
      {std::int16_t{1}, 0x0002},
      {1, 0x0003},
      {1.5f, 0x0004},
      {1.5, 0x0005},
      {TCurrency{1}, 0x0006},
      {TDateTime{1}, 0x0007},
      {true, 0x000B},
      {std::int8_t{1}, 0x0010},
      {std::uint8_t{1}, 0x0011},
      {std::uint16_t{1}, 0x0012},
      {1u, 0x0013},
      {std::int64_t{1}, 0x0014},
      {std::uint64_t{1}, 0x0015},
      {"text", 0x0100},
      {u"text", 0x0102},
      {TBcd{}, 0x010F},
      {TSQLTimeStamp{}, 0x0110},
      {TSQLTimeStampOffset{}, 0x0111},
      {TBytes{1}, 0x2011},
      {TVariant::Array{1, "a"}, 0x200C},
      {TVariant::Object(new TProbe), 0x400D},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(static_cast<int>(c.value.VarType()), c.code);
    EXPECT_EQ(c.value, TVariant(c.value));
  }
}

TEST(Variant, ConvertsNumbersWithARangeCheckAndHalvesToEven) {
  for (const TVariant& value :
       {TVariant(2.5), TVariant("2.5"), TVariant(TCurrency{25000}), TVariant(StrToBcd("1.5")),
        TVariant(u" 2 "), TVariant(std::int8_t{2}), TVariant(1.5f)})
    EXPECT_EQ(value.ToInt32(), 2);
  EXPECT_EQ(TVariant("9223372036854775807").ToInt64(), std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(TVariant("18446744073709551615").ToUInt64(), ~std::uint64_t{0});
  EXPECT_EQ(TVariant(std::numeric_limits<std::uint64_t>::max()).ToBcd().Precision, 20);
  EXPECT_THROW(TVariant(0x1p63).ToInt64(), EVariantError);
  EXPECT_THROW(TVariant(std::numeric_limits<double>::quiet_NaN()).ToInt64(), EVariantError);
  EXPECT_THROW(TVariant(0x1p31).ToInt32(), EVariantError);
  EXPECT_THROW(TVariant(-1).ToUInt64(), EVariantError);
  EXPECT_THROW(TVariant("-1").ToUInt64(), EVariantError);
}

TEST(Variant, ReadsAndWritesText) {
  EXPECT_TRUE(TVariant("true").ToBool());
  EXPECT_FALSE(TVariant(u"False").ToBool());
  EXPECT_TRUE(TVariant("1").ToBool());
  EXPECT_EQ(TVariant("1e3").ToDouble(), 1000);
  EXPECT_EQ(TVariant("12.5").ToCurrency().Units, 125000);
  EXPECT_EQ(TVariant(0.1).ToText(), "0.1");
  EXPECT_EQ(TVariant(true).ToText(), "True");
  EXPECT_EQ(TVariant("\xC3\xA9").ToWideText(), u"\u00E9");
  EXPECT_THROW(TVariant("twelve").ToDouble(), EVariantError);
  EXPECT_THROW(TVariant("inf").ToDouble(), EVariantError);
}

TEST(Variant, TellsEmptyFromNull) {
  const TVariant null = TVariant::Null{};
  EXPECT_NE(TVariant(), null);
  EXPECT_EQ(TVariant().ToInt32(), 0);
  EXPECT_EQ(TVariant().ToText(), "");
  EXPECT_FALSE(TVariant().ToBool());
  EXPECT_EQ(null.ToText(), "");
  EXPECT_THROW(null.ToInt32(), EVariantError);
  EXPECT_THROW(null.ToBool(), EVariantError);
}

TEST(Variant, EqualsOtherKindsByValue) {
  const TVariant null = TVariant::Null{}, date = EncodeDate(2021, 5, 4);
  const struct {
    TVariant A, B;
    bool AreEqual;
  } cases[] = {{"é", u"é", true},
               {"a", u"A", false},
               {5, std::uint8_t{5}, true},
               {~std::uint64_t{0}, -1, false},
               {9007199254740993, "9007199254740993", true},
               {9007199254740993, "9007199254740992", false},
               {2.5, TCurrency{25000}, true},
               {date, "2021-05-04", true},
               {date, 44320, true},
               {TBytes{1, 2}, TBytes{1, 2}, true},
               {TBytes{'a'}, "a", false},
               {null, null, true},
               {null, 0, false},
               {null, "", false},
               {TVariant(), 0, false},
               {"", 0, false}};
  for (const auto& [a, b, areEqual] : cases) {
    EXPECT_EQ(VarEquals(a, b), areEqual) << &a - &cases[0].A;
    EXPECT_EQ(VarEquals(b, a), areEqual) << &a - &cases[0].A;
  }
  EXPECT_THROW(VarEquals(5, "five"), EVariantError);
}

}  // namespace
}  // namespace vornask
