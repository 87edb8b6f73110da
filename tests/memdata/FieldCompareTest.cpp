/*
 * Checks how a value or another record is ordered against a field. Each test makes a table in
 * memory, fills a record and looks at the result of CompareFieldValue or CompareRecordField:
 * negative if the first operand comes first, 0 if they are equal, positive otherwise. The data
 * type of the field chooses the rule, and the options and table settings alter it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// A TDateTime counts in days, so this fraction of a day is one millisecond.
constexpr double kMillisecond = 1.0 / kMSecsPerDay;

// Reduces a result to -1, 0 or 1, so that the tables below need to state just the direction.
int Sign(int order) { return (order > 0) - (order < 0); }

TEST(FieldCompare, AValueIsOrderedByItsKind) {
  const double nan = std::nan("");
  // Several cases fail if an operand is simply cast to the field's type: 2^40 cut to 32 bits is 0
  // and would come before 7, and -1 taken as unsigned would be the largest number. 2^53 as a
  // double must stay below the integer 2^53 + 1, which becomes equal to it when rounded to a
  // double.
  struct {
    TDataType type;
    TVariant value, fieldValue;
    // NaN equals itself and comes after 5. Date fields ignore the time and time fields the date,
    // while times with an offset are compared as moments: 10:00 at +2 equals 8:00 at 0. Zeros at
    // the end count for dkVarBytes but not for dkBytes.
    int order;
    TCompareOptions options = 0;
  } const cases[] = {
      {dkInt32, 5, 7, -1},
      {dkInt32, 7, 7, 0},
      {dkInt32, std::int64_t{1} << 40, 7, 1},
      {dkUInt64, std::uint64_t{1} << 63, std::uint64_t{1}, 1},
      {dkUInt64, -1, std::uint64_t{1}, -1},
      {dkInt64, 9007199254740992.0, std::int64_t{9007199254740993}, -1},
      {dkDouble, 0.1, std::nextafter(0.1, 1), -1},
      {dkDouble, nan, nan, 0},
      {dkDouble, nan, 5.0, 1},
      {dkFmtBCD, 0.1, StrToBcd("0.1"), 0},
      {dkFmtBCD, StrToBcd("10"), StrToBcd("9.99"), 1},
      {dkBCD, 1, TCurrency{10001}, -1},
      {dkBoolean, true, false, 1},
      {dkDateTime, TDateTime{45000.5}, TDateTime{45000.5 + kMillisecond / 2}, 0},
      {dkDateTime, TDateTime{45000.5}, TDateTime{45000.5 + kMillisecond * 2}, -1},
      {dkDate, TSQLTimeStamp{2023, 3, 15}, TDateTime{45000}, 0},
      {dkDate, TDateTime{45000.25}, TDateTime{45000.75}, 0},
      {dkTime, TDateTime{2.75}, TDateTime{45000.75}, 0},
      {dkSQLTimeStamp, TDateTime{45000}, TSQLTimeStamp{2023, 3, 15, 0, 0, 0, 1}, -1},
      {dkSQLTimeStampOffset, TSQLTimeStampOffset{{2020, 1, 1, 10}, 2, 0},
       TSQLTimeStampOffset{{2020, 1, 1, 8}, 0, 0}, 0},
      {dkBytes, TBytes{1, 2, 0, 0}, TBytes{1, 2}, 0},
      {dkVarBytes, TBytes{1, 2, 0, 0}, TBytes{1, 2}, 1},
      {dkVarBytes, TBytes{1, 2}, TBytes{1, 2, 3}, -1},
      {dkVarBytes, TBytes{1, 2}, TBytes{1, 2, 3}, 0, coPartialKey},
      {dkVarBytes, TBytes{2, 3}, TBytes{1, 2, 3}, 0, coPartialCompare},
      {dkVarBytes, TBytes{200}, TBytes{100}, 1},
      {dkVariant, "b", "a", 1},
      {dkVariant, 2, 10.5, -1},
      {dkVariant, 5, "5", 0},
  };
  for (const auto& test : cases) {
    TTable table({{"field", test.type, 10}});
    TRecord record = table.AddRecord();
    record.SetValue(table.Field(0), test.fieldValue);
    // The value is the left operand and the field the right one. The pointer difference in the
    // message is the index of the failing case.
    EXPECT_EQ(Sign(table.CompareFieldValue(test.value, table.Field(0), record, test.options)),
              test.order)
        << "type " << test.type << ": " << &test - cases;
  }
}

TEST(FieldCompare, TextsFollowTheOptions) {
  // With coPartialKey the beginning of the field's text is enough, with coPartialCompare any part
  // of it; a part that isn't found gives 1, even for "AB" in "XY". Together with coOrdinalCompare,
  // coCaseInsensitive has an effect just in the search for a part.
  struct {
    const char *value, *fieldValue;
    TCompareOptions options;
    int order;       // of 8-bit text
    // 100 means "the same", as Sign can't return it. An empty value with coPartialKey differs: -1
    // as 8-bit text, 0 as UTF-16.
    int wide = 100;  // of UTF-16 text, if it differs
  } const cases[] = {
      {"AB", "ABC", 0, -1},
      {"AB", "ABC", coPartialKey, 0},
      {"AB", "A", coPartialKey, 1},
      {"AB", "ACX", coPartialKey, -1},
      {"AB", "ACX", coPartialKey | coOrdinalCompare, -1},
      {"AB", "XABY", coPartialCompare, 0},
      {"AB", "XY", coPartialCompare, 1},
      {"", "XY", coPartialCompare, 1},
      {"", "XY", coPartialKey, -1, 0},
      {"", "", coPartialKey, 0},
      {"ABC", "abc", coCaseInsensitive, 0},
      {"ÉB", "éc", coCaseInsensitive, -1},
      {"ABC", "abc", coCaseInsensitive | coOrdinalCompare, -1},
      {"abc", "xABCx", coCaseInsensitive | coOrdinalCompare | coPartialCompare, 0},
      {"z", "é", coOrdinalCompare, -1},
  };
  TTable table({{"8-bit", dkString}, {"wide", dkWideMemo}});
  TRecord record = table.AddRecord();
  for (const auto& test : cases) {
    SCOPED_TRACE(std::string(test.value) + " and " + test.fieldValue);
    const TVariant value = test.value, wide = value.ToWideText();
    record.SetText(table.Field(0), test.fieldValue);
    record.SetWideText(table.Field(1), TVariant(test.fieldValue).ToWideText());
    const int wideOrder = test.wide == 100 ? test.order : test.wide;
    for (const auto& field : table.GetFields()) {
      EXPECT_EQ(Sign(table.CompareFieldValue(value, *field, record, test.options)), test.order);
      // The kind of the value decides which order is expected, not the kind of the field, so both
      // values are tried on both fields.
      EXPECT_EQ(Sign(table.CompareFieldValue(wide, *field, record, test.options)), wideOrder);
    }
  }
}

TEST(FieldCompare, ATextIsComparedWithTheTextOfOtherKinds) {
  // 38 is the length of a GUID as text: 36 characters and two braces.
  TTable table({{"number", dkInt32}, {"guid", dkGuid, 38}, {"blob", dkBlob}, {"bit", dkBoolean}});
  TRecord record = table.AddRecord();
  record.Set(table.Field(0), 42);
  record.SetText(table.Field(1), "{ABCDEF00-0000-0000-0000-000000000000}");
  record.SetBytes(table.Field(2), TBytes{'x'});
  record.Set(table.Field(3), true);
  EXPECT_EQ(table.CompareFieldValue("42", table.Field(0), record), 0);
  EXPECT_EQ(
      table.CompareFieldValue("{abcdef00-0000-0000-0000-000000000000}", table.Field(1), record), 0);
  // The bytes of the blob are taken as text. A Boolean field has no such comparison and throws,
  // even for "True".
  EXPECT_EQ(table.CompareFieldValue("x", table.Field(2), record), 0);
  EXPECT_THROW(table.CompareFieldValue("True", table.Field(3), record), EConvertError);
}

TEST(FieldCompare, BlanksAtTheEndCountUnlessTrimmed) {
  TTable table({{"fixed", dkString, 4}});
  table.Field(0).Fixed = true;
  TRecord padded = table.AddRecord();
  padded.SetText(table.Field(0), "ab  ");
  TRecord plain = table.AddRecord();
  plain.SetText(table.Field(0), "ab");
  EXPECT_NE(table.CompareRecordField(table.Field(0), padded, plain), 0);
  table.TrimFixedChar = true;
  // Trimming applies to both sides: the padded record equals the plain one, and "ab " as a value
  // equals "ab" too.
  EXPECT_EQ(table.CompareRecordField(table.Field(0), padded, plain), 0);
  EXPECT_EQ(table.CompareFieldValue("ab ", table.Field(0), plain), 0);
}

TEST(FieldCompare, NullComesFirstOrOnRequestLast) {
  TTable table({{"number", dkInt32}});
  const TFieldDesc& field = table.Field(0);
  // A field of a new record is null until it is set, and null is not the same as the 0 of the
  // other record.
  const TRecord null = table.AddRecord();
  TRecord zero = table.AddRecord();
  zero.Set(field, 0);
  EXPECT_EQ(table.CompareRecordField(field, null, null), 0);
  EXPECT_EQ(table.CompareRecordField(field, null, zero), -1);
  EXPECT_EQ(table.CompareRecordField(field, zero, null), 1);
  // coInvertNullOrder turns the order round: null now comes after 0.
  EXPECT_EQ(table.CompareRecordField(field, null, zero, coInvertNullOrder), 1);
  EXPECT_EQ(table.CompareFieldValue(TVariant::Null(), field, zero), -1);
  EXPECT_EQ(table.CompareFieldValue(0, field, null), 1);
}

}  // namespace
}  // namespace vornask
