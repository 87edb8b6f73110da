#include <gtest/gtest.h>

#include "engine/AdoNetColumnTypes.h"
#include "engine/AdoNetDataTypeMap.h"

namespace vornask {
namespace {

TEST(AdoNetDataTypeMap, NamesTheEnginesTypes) {
  const std::uint16_t base = AdoNetConverterManager().GetProviderBaseCode();
  const struct {
    TAdoNetType type;
    std::uint16_t code;
    std::string_view name;
  } cases[] = {
      {TAdoNetType::antAnsiString, 3001, "AnsiString"},
      {TAdoNetType::antStringFixedLength, 3024, "StringFixedLength"},
      {TAdoNetType::antXml, 3025, "Xml"},
      {TAdoNetType::antDateTimeOffset, 3027, "DateTimeOffset"},
  };
  for (const auto& [type, code, name] : cases) {
    EXPECT_EQ(AdoNetDBType(type), code) << name;
    const TDBTypeInfo* info = DBTypeInfos().FindTypeInfoByName(name, base);
    ASSERT_TRUE(info) << name;
    EXPECT_EQ(info->Code, code) << name;
  }
  EXPECT_EQ(DBTypeInfos().FindTypeInfo(AdoNetDBType(TAdoNetType::antSingle)), nullptr);
}

TEST(AdoNetDataTypeMap, ColumnsAreReadAsTheRuleAndTheirSizeAsk) {
  constexpr TDataType none = dkUnknown;
  const struct {
    TAdoNetType type;
    std::int32_t length, scale;
    TDataType wanted, fetched;
  } cases[] = {
      {TAdoNetType::antAnsiString, 4000, 0, dkString, dkString},
      {TAdoNetType::antAnsiString, 4001, 0, dkString, none},
      {TAdoNetType::antAnsiString, 4001, 0, dkMemo, dkMemo},
      {TAdoNetType::antString, 20, 0, dkFixedWideString, dkWideString},
      {TAdoNetType::antStringFixedLength, 20, 0, dkWideString, dkFixedWideString},
      {TAdoNetType::antGuid, 0, 0, dkString, dkString},
      {TAdoNetType::antDecimal, 9, 0, dkInt64, dkInt32},
      {TAdoNetType::antDecimal, 10, 0, dkInt64, dkInt64},
      {TAdoNetType::antDecimal, 9, 1, dkInt64, dkFmtBCD},
      {TAdoNetType::antDouble, 4, 0, dkBoolean, dkInt16},
      {TAdoNetType::antDouble, 4, 0, dkDouble, none},
      {TAdoNetType::antDecimal, 14, 4, dkBCD, dkBCD},
      {TAdoNetType::antDecimal, 20, 2, dkBCD, dkFmtBCD},
      {TAdoNetType::antDecimal, 14, 5, dkBCD, dkFmtBCD},
      {TAdoNetType::antDateTimeOffset, 0, 0, dkSQLTimeStamp, dkSQLTimeStamp},
      {TAdoNetType::antInt32, 0, 0, dkInt64, none},
  };
  for (const auto& [type, length, scale, wanted, fetched] : cases) {
    const TFetchConverter* converter =
        AdoNetConverterManager().FindFetchConverter(AdoNetDBType(type), length, scale, wanted);
    EXPECT_EQ(converter ? converter->FetchDataType : none, fetched)
        << AdoNetDBType(type) << " (" << length << ", " << scale << ") as " << wanted;
  }
}

}  // namespace
}  // namespace vornask
