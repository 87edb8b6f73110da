/*
 * Sorts in-memory tables through SetIndexFieldNames and checks the resulting order against one
 * reached another way: an ORDER BY query, a stable sort over CompareRecordField, or rows written
 * out by hand. Random names and values go through the same two steps, first setting the order,
 * then walking from SetToBegin with GetNextRecord. Setting empty names brings back the unsorted
 * order, and some tests rely on that between runs. Other tests change records while an order is
 * set, or pass names that must be refused.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "People.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Random columns as IndexFieldNames and as ORDER BY have them.
std::pair<std::string, std::string> MakeOrder(TPeople& people) {
  // Both halves of a pair must give the same order, since one goes to SetIndexFieldNames and the
  // other to the query. The left halves vary quoting and letter case on purpose.
  const std::pair<const char*, const char*> columns[] = {{"Name BIN", "Name COLLATE BINARY"},
                                                         {"[City] bin", "City COLLATE BINARY"},
                                                         {"'Price'", "Price"},
                                                         {"Amount CS", "Amount"},
                                                         {"Active", "Active"},
                                                         {"\"Created\"", "Created"},
                                                         {"changed", "Changed"}};
  std::string names, order;
  for (int i = 1 + people.Random(3); i > 0; --i) {
    const auto& [name, column] = columns[people.Random(7)];
    const bool isDescending = people.Random(2) != 0;
    // Separators are mixed and the last one is left dangling, so empty terms have to be skipped.
    // Drawing Name descending, then Active, can give "Name BIN desc; Active , ,".
    names += std::string(name) +
             (isDescending       ? " desc"
              : people.Random(2) ? " ASC"
                                 : "") +
             (people.Random(2) ? "; " : " , ,");
    // The comma after each term is completed by the final Id, as in "Name COLLATE BINARY DESC,
    // Active, Id".
    order += std::string(column) + (isDescending ? " DESC, " : ", ");
  }
  return {names, order + "Id"};  // equal records keep their order
}

TEST(LocalSort, OrdersRowsLikeSqlite) {
  for (int i = 0; i < 100; ++i) {
    TPeople people(1 + i);
    const auto [names, order] = MakeOrder(people);
    people.SetIndexFieldNames(names);
    ASSERT_EQ(people.Shown(), people.Query("SELECT Id FROM people ORDER BY " + order)) << names;
  }
}

// A value that a field of this kind can hold, one of few.
TVariant RandomValue(TDataType type, std::mt19937& random) {
  const auto pick = [&](const auto& values) { return values[random() % std::size(values)]; };
  // ~0ULL has the top bit set, so a signed comparison would put it below 0. ~0ULL >> 1 is the
  // largest value that signed 64 bits can still hold.
  if (type == dkUInt64) return pick(std::array<std::uint64_t, 4>{0, 7, ~0ULL, ~0ULL >> 1});
  if (type == dkBoolean) return pick(std::array{false, true});
  // The offsets move some values to another day: 01:30 +02:00 on the 21st is 23:30 UTC on the
  // 20th.
  if (IsDateOrTime(type))
    return StrToSQLTimeStampOffset("2024-02-2" + pick(std::array<std::string, 3>{"1", "2", "3"}) +
                                   pick(std::array{" 01:30:00 +02:00", " 10:30:00.250 -01:00"}));
  // Some values are prefixes of others, so length has to decide, and 200 would be negative as a
  // signed byte.
  if (IsBytesDataType(type))
    return pick(std::array<TBytes, 5>{TBytes{}, {1, 0}, {1}, {1, 0, 0, 2}, {200}});
  // The long values share their first eight characters, so only the ninth or the length tells them
  // apart, and two of them differ in nothing but case.
  if (IsTextDataType(type) || IsWideTextDataType(type))
    return pick(std::array{"", " ", "a", "A", "ä", "Ä", "ab", "ab ", "abcdefgh", "abcdefghi",
                           "abcdefghI", "\xF0\x9F\x98\x80", "\xEF\xBF\xBD"});
  // Every number lies between -128 and 127, so the int8 field can take it too.
  return pick(std::array{0.0, -1.0, 1.0, 12.0, 7.25, -7.25, 99.5, -100.0});
}

TEST(LocalSort, AgreesWithTheComparisonOfFields) {
  TTable table({{"id", dkInt32},
                {"int8", dkInt8},
                {"uint64", dkUInt64},
                {"single", dkSingle},
                {"double", dkDouble},
                {"bcd", dkBCD},
                {"decimal", dkFmtBCD},
                {"date", dkDateTime},
                {"day", dkDate},
                {"time", dkTime},
                {"stamp", dkSQLTimeStamp},
                {"bool", dkBoolean},
                {"text", dkString},
                {"moment", dkSQLTimeStampOffset},
                {"wide", dkWideString},
                {"memo", dkWideMemo},
                {"bytes", dkBytes, 20},
                {"blob", dkBlob},
                {"any", dkVariant}});
  table.Open();
  std::mt19937 random(5);
  std::vector<TRecord> records;
  for (int id = 0; id < 60; ++id) {
    TRecord record = table.AddRecord();
    for (const auto& field : table.GetFields())
      if (random() % 6 != 0)
        table.PutFieldAsVariant(*field, record, RandomValue(field->DataType, random));
    // Set after the loop, which may have put a random number or nothing into this field.
    record.Set(table.Field(0), id);
    records.push_back(record);
  }
  constexpr struct {
    const char* Words;
    TCompareOptions Options;
    bool IsDescending;
  } kOrders[] = {{"", 0, false},
                 {"DESC", 0, true},
                 {"BIN DESC", coOrdinalCompare, true},
                 {"CIS", coCaseInsensitive, false}};
  for (const bool isTrimmed : {false, true}) {
    table.TrimVarChar = isTrimmed;
    for (const auto& field : table.GetFields())
      for (const auto& order : kOrders) {
        std::vector<TRecord> expected = records;
        // Descending order swaps the operands instead of reversing the result, so equal records
        // keep the order in which they were added. The lambda takes copies, and the swap leaves
        // the vector alone.
        std::ranges::stable_sort(expected, [&](TRecord a, TRecord b) {
          if (order.IsDescending) std::swap(a, b);
          return table.CompareRecordField(*field, a, b, order.Options) < 0;
        });
        table.SetIndexFieldNames("[" + field->Name + "] " + order.Words);
        table.SetToBegin();
        for (const TRecord record : expected) {
          table.GetNextRecord();
          ASSERT_EQ(table.CurrentRecord().Bytes(), record.Bytes()) << table.GetIndexFieldNames();
        }
        // Back to the order of adding, from which `expected` starts, so that ties of the next sort
        // can be compared.
        table.SetIndexFieldNames("");
      }
  }
}

TEST(LocalSort, IgnoresCaseOnRequest) {
  TTable table({{"text", dkString}});
  table.Open();
  for (const char* text : {"b", "C", "A", "c", "B", "a"})
    table.AddRecord().SetText(table.Field(0), text);
  // Descending applies to the groups only. Within each group the order of adding stays: C before
  // c, b before B, A before a.
  table.SetIndexFieldNames("text CIS DESC");
  std::string order;
  table.SetToBegin();
  for (table.GetNextRecord(); !table.GetEOF(); table.GetNextRecord())
    order += table.CurrentRecord().GetText(table.Field(0));
  EXPECT_EQ(order, "CcbBAa");
}

TEST(LocalSort, ChangedRecordsFindTheirPlace) {
  TPeople people(30);
  people.SetIndexFieldNames("Price DESC");
  people.SetFilterText("Active IS NOT NULL");
  people.FilterUpdated();
  const TFieldDesc &id = people.Field(0), &price = people.Field(3);
  for (int i = 31; i < 300; ++i) {
    people.SetRecordNo(1 + people.Random(people.GetRecordCount()));
    TRecordBuffer buffer = people.GetRecord();
    // Prices written here run from 0 to 9.9, so ties are frequent. Active isn't touched, so
    // changed and copied records still pass the filter.
    people.PutFieldAsVariant(price, buffer.Record(), people.Random(100) * 0.1);
    const int action = people.Random(3);
    if (action == 0) {
      people.UpdateRecord(std::move(buffer));
    } else if (action == 1) {
      buffer.Record().Set(id, i);
      people.InsertRecord(std::move(buffer));
      EXPECT_EQ(people.CurrentRecord().Get<std::int32_t>(id), i);
    } else if (people.GetRecordCount() > 5) {
      // Deleting stops at five records, which leaves SetRecordNo something to choose from in the
      // next round.
      people.DeleteRecord();
    }
    double previous = 100;
    int number = 0;
    people.SetToBegin();
    for (people.GetNextRecord(); !people.GetEOF(); people.GetNextRecord()) {
      const TRecord record = people.CurrentRecord();
      // Nulls count as -100, below the prices, because they come last in descending order.
      const double value = record.IsNull(price) ? -100 : record.Get<double>(price);
      ASSERT_LE(value, previous);
      ASSERT_EQ(people.GetRecordNo(), ++number);
      previous = value;
    }
    ASSERT_EQ(people.GetRecordCount(), number);
  }
  people.SetRecordNo(1);
  const TRecordBuffer first = people.GetRecord();
  people.SetRecordNo(people.GetRecordCount());
  // CompareRecords follows the order that is set, so with DESC the record with the higher price
  // compares as less.
  EXPECT_LT(people.CompareRecords(first.Record(), people.CurrentRecord()), 0);
}

TEST(LocalSort, TheFirstOrderComesBack) {
  TPeople people(20);
  people.SetRecordNo(5);
  people.DeleteRecord();
  people.InsertRecord(people.GetRecord());  // a second 6 in front of the first
  std::vector<int> order = people.Shown();
  // The second sort starts from a table already sorted by Name, yet empty names must lead back to
  // the order before both.
  people.SetIndexFieldNames("Name BIN DESC");
  people.SetIndexFieldNames("Price");
  people.SetToBegin();
  people.GetNextRecord();
  // This record is added while sorted by Price and has no place in the first order, so it is
  // expected at its end.
  people.InsertRecord(people.GetRecord());
  const int added = people.CurrentRecord().Get<std::int32_t>(people.Field(0));
  people.SetIndexFieldNames("");
  order.push_back(added);
  EXPECT_EQ(people.Shown(), order) << "what came later follows";
}

TEST(LocalSort, NumbersWithoutAnOrderStayTogether) {
  TTable table({{"number", dkDouble}});
  table.Open();
  // NaN is neither less than, greater than nor equal to any number, so comparing with < alone
  // would give a sort contradictory answers.
  for (const double number : {3.0, std::nan(""), 1.0, std::nan(""), 2.0})
    table.AddRecord().Set(table.Field(0), number);
  table.SetIndexFieldNames("number");
  for (const double number : {1.0, 2.0, 3.0}) {
    // Each number is also its expected position, which puts both NaN records behind the three
    // numbers.
    table.SetRecordNo(static_cast<std::int32_t>(number));
    EXPECT_EQ(table.CurrentRecord().Get<double>(table.Field(0)), number);
  }
}

TEST(LocalSort, RefusesWhatItDoesNotKnow) {
  TTable table({{"Date", dkInt32}, {"a b", dkInt32}, {"x", dkInt32}});
  table.Open();
  // Gives the message of a refusal, or an empty string if the names were accepted, so both lists
  // below can be checked alike.
  const auto failure = [&](const char* names) -> std::string {
    try {
      table.SetIndexFieldNames(names);
      return "";
    } catch (const Exception& error) {
      return error.Message();
    }
  };
  const std::string invalid = "Invalid IndexFieldNames format!";
  // A plain Date is refused even though a field has that name. In brackets it is accepted below,
  // in another letter case too.
  for (const char* names : {"x DESC ASC", "x CIS BIN", "x y", "=", "Date", "x DESC DESC", "[x]]"})
    EXPECT_EQ(failure(names), invalid) << names;
  for (const char* names : {"[date]", "[a b] DESC", "'a b'", ";; x;", " "})
    EXPECT_EQ(failure(names), "") << names;
  // The format is valid here, so the message names the unknown field, without its quotes.
  EXPECT_EQ(failure("x; 'no'"), "Field no not found");
}

}  // namespace
}  // namespace vornask
