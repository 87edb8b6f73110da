#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

TEST(Record, SizesAsUsersSeeThem) {
  struct {
    TDataType type;
    std::uint16_t length;
    std::int32_t size;
  } const cases[] = {
      {dkString, 5, 8},
      {dkHeapString, 5, 10},
      {dkWideString, 5, 14},
      {dkInt8, 0, 2},
      {dkInt32, 0, 4},
      {dkExtended, 0, 10},
      {dkFmtBCD, 0, 34},
      {dkDateTime, 0, 8},
      {dkBoolean, 0, 2},
      {dkBytes, 7, 9},
      {dkSQLTimeStampOffset, 0, 20},
      {dkGuid, 38, 41},
      {dkWideMemo, 0, 8},
      {dkPythonTime, 0, 12},
      {dkSQLTimeStamp, 0, 16},
      {dkString, 65535, 65538},
  };
  for (const auto& test : cases)
    EXPECT_EQ(GetDataTypeSize(test.type, test.length), test.size) << "type " << test.type;
}

TEST(Record, EveryKindKeepsItsValueBesideItsNeighbours) {
  const TBytes bytes{0, 255, 7};
  const std::pair<TColumn, TVariant> cases[] = {
      {{"a", dkString, 10}, "é1"},
      {{"b", dkHeapString, 40}, "heap"},
      {{"c", dkWideString, 10}, std::u16string(u"w😀")},
      {{"d", dkHeapWideString, 40}, std::u16string(u"")},
      {{"e", dkInt8}, std::int8_t{-128}},
      {{"f", dkInt16}, std::int16_t{-32768}},
      {{"g", dkInt32}, std::numeric_limits<std::int32_t>::min()},
      {{"h", dkInt64}, std::numeric_limits<std::int64_t>::min()},
      {{"i", dkUInt8}, std::uint8_t{255}},
      {{"j", dkUInt16}, std::uint16_t{65535}},
      {{"k", dkUInt32}, std::numeric_limits<std::uint32_t>::max()},
      {{"l", dkUInt64}, std::numeric_limits<std::uint64_t>::max()},
      {{"m", dkSingle}, 0.1f},
      {{"n", dkDouble}, 0.1},
      {{"o", dkExtended}, 1e300},
      {{"p", dkCurrency}, -12.34},
      {{"q", dkBCD}, TCurrency{-12345}},
      {{"r", dkFmtBCD, 32}, StrToBcd("-12345678901234567890.25")},
      {{"s", dkDate}, TDateTime{45000}},
      {{"t", dkTime}, TDateTime{0.5}},
      {{"u", dkDateTime}, TDateTime{-1.25}},
      {{"v", dkSQLTimeStamp}, TSQLTimeStamp{2024, 2, 29, 23, 59, 58, 999999}},
      {{"w", dkSQLTimeStampOffset}, TSQLTimeStampOffset{{2024, 1, 2, 3, 4, 5, 6}, -5, 30}},
      {{"x", dkBoolean}, true},
      {{"y", dkBytes, 3}, bytes},
      {{"z", dkVarBytes, 10}, bytes},
      {{"aa", dkHeapVarBytes, 40}, bytes},
      {{"ab", dkBlob}, bytes},
      {{"ac", dkMemo}, "a memo"},
      {{"ad", dkWideMemo}, std::u16string(u"wide memo")},
      {{"ae", dkVariant}, 42},
      {{"af", dkGuid, 38}, "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}"},
      {{"ag", dkPythonTime}, TSQLTimeStamp{0, 0, 0, 1, 2, 3, 4}},
  };
  std::vector<TColumn> columns;
  for (const auto& [column, value] : cases) columns.push_back(column);
  TTable table(columns);
  TRecord record = table.AddRecord();
  for (const auto& field : table.GetFields()) EXPECT_TRUE(record.GetValue(*field).IsNull());
  for (int round = 0; round < 2; ++round) {  // the second replaces the values of the first
    int i = 0;
    for (const auto& [column, value] : cases) record.SetValue(table.Field(i++), value);
  }
  int i = 0;
  for (const auto& [column, value] : cases) {
    const TFieldDesc& field = table.Field(i++);
    EXPECT_EQ(record.GetValue(field), value) << column.name;
    if (column.type == dkVariant) continue;
    EXPECT_THROW(record.SetValue(field, TVariant::Array()), EConvertError) << column.name;
  }
  record.SetNull(table.Field(3));
  record.SetNull(table.Field(28));
  EXPECT_TRUE(record.GetValue(table.Field(3)).IsNull());
  EXPECT_TRUE(record.GetValue(table.Field(28)).IsNull());
  EXPECT_EQ(record.GetValue(table.Field(4)), std::int8_t{-128});
}

TEST(Record, WrittenTextsAreCutBetweenWholeCharacters) {
  TTable table({{"8-bit", dkHeapString, 3}, {"wide", dkWideString, 3}, {"unlimited", dkString}});
  TRecord record = table.AddRecord();
  table.PutField(table.Field(0), record, "ééé");
  EXPECT_EQ(record.GetText(table.Field(0)), "ééé") << "the length counts characters, not bytes";
  table.PutField(table.Field(0), record, "é😀éé");
  EXPECT_EQ(record.GetText(table.Field(0)), "é😀é");
  table.PutField(table.Field(1), record, u"ab😀");
  EXPECT_EQ(record.GetWideText(table.Field(1)), u"ab") << "no half of a pair stays";
  table.PutField(table.Field(2), record, std::string(70000, 'x'));
  EXPECT_EQ(record.GetText(table.Field(2)).size(), 70000u);
}

TEST(Record, ABlobObjectIsMadeOnFirstUse) {
  TTable table({{"memo", dkWideMemo}});
  TFieldDesc& memo = table.Field(0);
  TRecord record = table.AddRecord();
  EXPECT_EQ(record.GetBlob(memo), nullptr);
  record.SetWideText(memo, u"text");
  EXPECT_EQ(record.FindBlob(memo), nullptr);
  TBlob* blob = record.GetBlob(memo);
  EXPECT_TRUE(blob->IsUnicode());
  EXPECT_FALSE(blob->CanRollback()) << "a fetched value isn't a changed one";
  blob->SetAsWideString(u"changed");
  EXPECT_EQ(record.GetBlob(memo), blob);
  EXPECT_EQ(record.GetWideText(memo), u"changed");

  auto other = MakeRef<TBlob>();
  other->SetAsString("8-bit");
  record.SetBlob(memo, other);
  EXPECT_EQ(record.GetWideText(memo), u"8-bit");
  EXPECT_EQ(other->RefCount(), 2);
  table.Close();
  EXPECT_EQ(other->RefCount(), 1);
}

TEST(Record, VariantsAreConvertedToTheFieldsKind) {
  TTable table({{"int16", dkInt16},
                {"uint64", dkUInt64},
                {"double", dkDouble, 0, 1},
                {"text", dkString, 5},
                {"bytes", dkBytes, 4},
                {"boolean", dkBoolean},
                {"guid", dkGuid, 38},
                {"date", dkDate},
                {"time", dkTime},
                {"datetime", dkDateTime},
                {"int32", dkInt32}});
  const auto stored = [&, record = table.AddRecord()](const char* name, const TVariant& value,
                                                      bool exact = false) {
    table.PutFieldAsVariant(table.FieldByName(name), record, value, exact);
    return table.GetFieldAsVariant(table.FieldByName(name), record);
  };
  EXPECT_EQ(stored("int16", "12"), std::int16_t{12});
  EXPECT_THROW(stored("int16", 70000), EConvertError);
  EXPECT_THROW(stored("int32", true), EConvertError);
  EXPECT_THROW(stored("int32", TDateTime{1}), EConvertError);
  EXPECT_EQ(stored("uint64", "18446744073709551615"), ~std::uint64_t{0});
  EXPECT_EQ(stored("double", 1.25), 1.3);
  EXPECT_EQ(stored("double", "-1.25"), -1.3);
  EXPECT_EQ(stored("double", 1.25, true), 1.25);
  EXPECT_EQ(stored("text", 1234567), "12345");
  EXPECT_EQ(stored("bytes", TBytes{1, 2}), (TBytes{1, 2}));
  EXPECT_THROW(stored("bytes", TBytes(5)), EAssertionFailed);
  EXPECT_THROW(stored("bytes", "text"), EAssertionFailed);
  EXPECT_EQ(stored("boolean", 65536), true);
  EXPECT_EQ(stored("boolean", "False"), false);
  EXPECT_EQ(stored("guid", ""), "{00000000-0000-0000-0000-000000000000}");
  EXPECT_EQ(stored("date", TDateTime{2.75}), TDateTime{2});
  EXPECT_EQ(stored("time", TDateTime{2.75}), TDateTime{0.75});
  EXPECT_EQ(stored("datetime", TDateTime{1.5 + 0.25 / kMSecsPerDay}), TDateTime{1.5});
  EXPECT_TRUE(stored("int16", TVariant()).IsNull());
}

TEST(Record, TextsAreTrimmedByTheirKind) {
  TTable table({{"fixed", dkString, 5}, {"var", dkWideString, 5}});
  table.Field(0).Fixed = true;
  TRecord record = table.AddRecord();
  record.SetText(table.Field(0), "ab  ");
  record.SetWideText(table.Field(1), u"ab \0");
  EXPECT_EQ(table.GetFieldAsVariant(table.Field(0), record), "ab  ");
  table.TrimFixedChar = true;
  EXPECT_EQ(table.GetFieldAsVariant(table.Field(0), record), "ab");
  EXPECT_EQ(table.GetField(table.Field(1), record), std::u16string(u"ab "));
  table.TrimVarChar = true;
  EXPECT_EQ(table.GetField(table.Field(1), record), std::u16string(u"ab"));
}

TEST(Record, AnEmptyTextCanStandForNone) {
  TTable table({{"name", dkString, 9}, {"memo", dkMemo}});
  TRecord record = table.AddRecord();
  for (const bool value : {false, true}) {
    table.EmptyStrAsNull = value;
    for (int i = 0; i < 2; ++i) table.PutField(table.Field(i), record, "");
    EXPECT_EQ(record.IsNull(table.Field(0)), value);
    EXPECT_FALSE(record.IsNull(table.Field(1)));
  }
}

TEST(Record, RoundingIsHalfAwayFromZero) {
  EXPECT_EQ(RoundToScale(1, 0.25), 0.3);
  EXPECT_EQ(RoundToScale(1, -0.25), -0.3);
  EXPECT_EQ(RoundToScale(2, 2.5), 2.5);
  EXPECT_EQ(RoundToScale(0, 2.7), 2.7);
  EXPECT_EQ(RoundToScale(400, 2.7), 2.7);
}

TEST(Fields, NamesBecomeUnique) {
  using TNames = std::vector<std::string>;
  const std::pair<TNames, TNames> cases[] = {
      {{"ID", "id", "Id"}, {"ID", "id_1", "Id_2"}},
      {{"ID", "id_1", "id", "Id"}, {"ID", "id_1", "id_2", "Id_3"}},
      {{"", "a", ""}, {"_0", "a", "_1"}},
  };
  for (const auto& [given, expected] : cases) {
    std::vector<TColumn> columns;
    for (const std::string& name : given) columns.push_back({name, dkInt32});
    TTable table(columns);
    TNames names;
    for (const auto& field : table.GetFields()) names.push_back(field->Name);
    EXPECT_EQ(names, expected);
  }
}

TEST(Fields, AreFoundByNameBeforeActualName) {
  TTable table({{"a", dkInt32}, {"b", dkInt32}});
  table.Field(0).ActualName = "b";
  table.Field(1).ActualName = "c";
  EXPECT_EQ(table.FindField("B"), &table.Field(1));
  EXPECT_EQ(table.FindField("C"), &table.Field(1));
  EXPECT_THROW(
      try { table.FieldByName("x"); } catch (const Exception& e) {
        EXPECT_EQ(e.Message(), "Field x not found");
        throw;
      },
      Exception);
}

}  // namespace
}  // namespace vornask
