#include <gtest/gtest.h>

#include "typemap/ConverterManager.h"
#include "typemap/MapRules.h"

namespace vornask {
namespace {

using enum TConvertStatus;

constexpr TDBTypeInfo kRuleTypes[] = {{3008, "Decimal", true, true}, {3017, "String", true, false}};

class TMapRulesOfTest : public TQXMapRules {
 public:
  TMapRulesOfTest() { DBTypeInfos().Add(kRuleTypes); }
  const TConverterManager& GetConverterManager() const override {
    static const TConverterManager manager;
    return manager;
  }
};

TEST(MapRulesTest, ARuleByNameServesEveryTypeUnlessItNamesOne) {
  TMapRulesOfTest rules;
  const auto any = rules.AddRule({.FieldName = "Amount", .DataType = dkDouble});
  const auto decimal = rules.AddRule({.FieldName = "Price", .DBType = 3008, .DataType = dkDouble});
  EXPECT_EQ(rules.FindFieldRule("AMOUNT", 3017, 10, 0), any);
  EXPECT_EQ(rules.FindFieldRule("price", 3008, 10, 0), decimal);
  EXPECT_EQ(rules.FindFieldRule("price", 3017, 10, 0), nullptr);
  // By type a rule is found whatever name it carries.
  EXPECT_EQ(rules.FindTypeRule(3008, 10, 0), decimal);
  EXPECT_EQ(rules.FindTypeRule(3017, 10, 0), nullptr);
}

TEST(MapRulesTest, TheFirstRuleWhoseBoundsFitWins) {
  TMapRulesOfTest rules;
  const auto small = rules.AddRule(
      {.DBType = 3008, .DBBounds = {.LengthMin = 5, .LengthMax = 9}, .DataType = dkInt32});
  const auto large = rules.AddRule(
      {.DBType = 3008, .DBBounds = {.LengthMin = 9, .LengthMax = 18}, .DataType = dkInt64});
  EXPECT_EQ(rules.FindTypeRule(3008, 9, 0), small);
  EXPECT_EQ(rules.FindTypeRule(3008, 10, 0), large);
  EXPECT_EQ(rules.FindTypeRule(3008, 19, 0), nullptr);
  EXPECT_EQ(rules.FindTypeRule(3008, -1, -1), small);  // an unknown length fits
  rules.Move(1, 0);
  EXPECT_EQ(rules.FindTypeRule(3008, 9, 0), large);
}

TEST(MapRulesTest, ARuleThatItsTypeForbidsIsRefused) {
  TMapRulesOfTest rules;
  const TQXMapRule wrong{.DBType = 3017, .DBBounds = {.ScaleMax = 2}, .DataType = dkString};
  EXPECT_THROW(rules.AddRule(wrong), EInvalidDBTypeMapping);
  rules.SkipInvalidRules = true;
  EXPECT_EQ(rules.AddRule(wrong), nullptr);
  EXPECT_EQ(rules.Count(), 0);
  const auto kept = rules.AddRule({.DBType = 3017, .DataType = dkMemo});
  EXPECT_EQ(rules.SetRule(0, wrong), nullptr);
  EXPECT_EQ(rules.FindTypeRule(3017, 0, 0), kept);
  const auto other = rules.SetRule(0, {.DBType = 3008, .DataType = dkDouble});
  EXPECT_EQ(rules.FindTypeRule(3008, 0, 0), other);
}

TEST(ConverterManagerTest, FindsTheFirstFetchConverterThatFits) {
  TConverterManager manager;
  manager.AddFetchConverter({3008, {.LengthMax = 14, .ScaleMax = 4}, dkBCD, dkBCD});
  manager.AddFetchConverter({3008, {}, dkBCD, dkFmtBCD});
  const auto fetchType = [&](std::int32_t length, std::int32_t scale) {
    return manager.FindFetchConverter(3008, length, scale, dkBCD)->FetchDataType;
  };
  EXPECT_EQ(fetchType(10, 2), dkBCD);
  EXPECT_EQ(fetchType(20, 2), dkFmtBCD);
  EXPECT_EQ(fetchType(-1, -1), dkBCD);
  EXPECT_EQ(manager.FindFetchConverter(3008, 10, 2, dkString), nullptr);
}

TEST(ConverterManagerTest, KnowsAConversionOnlyOnce) {
  TConverterManager manager;
  manager.AddFetchConverter({3008, {}, dkBCD, dkBCD});
  EXPECT_THROW(manager.AddFetchConverter({3008, {}, dkBCD, dkFmtBCD}), EDataTypeMappingError);
  const TOnDemandConverter known = *manager.FindOnDemandConverter(dkInt32, dkString);
  EXPECT_THROW(manager.AddOnDemandConverter(known), EDataTypeMappingError);
}

TEST(ConverterManagerTest, LetsATypeConvertAsAnotherOne) {
  constexpr auto kMoney = static_cast<TDataType>(240), kCode = static_cast<TDataType>(241);
  TConverterManager manager;
  manager.DuplicateOnDemandConverterWithSource(dkBCD, dkString, kMoney);
  manager.DuplicateOnDemandConverterWithTarget(dkString, dkBCD, kMoney);
  manager.DuplicateOnDemandConverterWithSource(kCode, dkString, kMoney);  // nobody knows that pair
  TConvertInfo info;
  info.Source = TCurrency{15000};
  EXPECT_EQ(manager.FindOnDemandConverter(kMoney, dkString)->ConvertProc(info), csSuccess);
  EXPECT_EQ(info.Target, TVariant("1.5"));
  EXPECT_NE(manager.FindOnDemandConverter(dkString, kMoney), nullptr);
  EXPECT_EQ(manager.FindOnDemandConverter(kMoney, dkInt32), nullptr);

  manager.DuplicateOnDemandConverters(dkInt32, kCode);
  for (const TDataType other : {dkString, dkDouble, dkVariant}) {
    EXPECT_NE(manager.FindOnDemandConverter(kCode, other), nullptr);
    EXPECT_NE(manager.FindOnDemandConverter(other, kCode), nullptr);
  }
  EXPECT_THROW(manager.DuplicateOnDemandConverters(dkInt32, kCode), EDataTypeMappingError);
  manager.ClearOnDemandConverters();
  EXPECT_EQ(manager.FindOnDemandConverter(dkInt32, dkString), nullptr);
}

TEST(ConverterManagerTest, DerivesTheSizeOfATargetField) {
  const TConverterManager manager;
  const auto lengthOf = [&](TDataType source, TDataType target, std::int32_t length) {
    return manager.FindOnDemandConverter(source, target)->CalcLength(length);
  };
  EXPECT_EQ(lengthOf(dkWideString, dkBytes, 10), 20);
  EXPECT_EQ(lengthOf(dkBytes, dkWideString, 20), 10);
  EXPECT_EQ(lengthOf(dkInt32, dkBCD, 10), 0);
  EXPECT_EQ(lengthOf(dkString, dkGuid, 10), 38);
  EXPECT_EQ(manager.FindOnDemandConverter(dkInt32, dkString)->CalcLength, nullptr);
  EXPECT_EQ(manager.FindOnDemandConverter(dkInt8, dkInt8), nullptr);
}

}  // namespace
}  // namespace vornask
