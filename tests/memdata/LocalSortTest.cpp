#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "People.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Random columns as IndexFieldNames and as ORDER BY have them.
std::pair<std::string, std::string> MakeOrder(TPeople& people) {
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
    names += std::string(name) +
             (isDescending       ? " desc"
              : people.Random(2) ? " ASC"
                                 : "") +
             (people.Random(2) ? "; " : " , ,");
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

TEST(LocalSort, IgnoresCaseOnRequest) {
  TTable table({{"text", dkString}});
  table.Open();
  for (const char* text : {"b", "C", "A", "c", "B", "a"})
    table.AddRecord().SetText(table.Field(0), text);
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
    people.PutFieldAsVariant(price, buffer.Record(), people.Random(100) * 0.1);
    const int action = people.Random(3);
    if (action == 0) {
      people.UpdateRecord(std::move(buffer));
    } else if (action == 1) {
      buffer.Record().Set(id, i);
      people.InsertRecord(std::move(buffer));
      EXPECT_EQ(people.CurrentRecord().Get<std::int32_t>(id), i);
    } else if (people.GetRecordCount() > 5) {
      people.DeleteRecord();
    }
    double previous = 100;
    int number = 0;
    people.SetToBegin();
    for (people.GetNextRecord(); !people.GetEOF(); people.GetNextRecord()) {
      const TRecord record = people.CurrentRecord();
      const double value = record.IsNull(price) ? -100 : record.Get<double>(price);
      ASSERT_LE(value, previous);
      ASSERT_EQ(people.GetRecordNo(), ++number);
      previous = value;
    }
    ASSERT_EQ(people.GetRecordCount(), number);
  }
}

TEST(LocalSort, TheFirstOrderComesBack) {
  TPeople people(20);
  people.SetRecordNo(5);
  people.DeleteRecord();
  people.InsertRecord(people.GetRecord());  // a second 6 in front of the first
  std::vector<int> order = people.Shown();
  people.SetIndexFieldNames("Name BIN DESC");
  people.SetIndexFieldNames("Price");
  people.SetToBegin();
  people.GetNextRecord();
  people.InsertRecord(people.GetRecord());
  const int added = people.CurrentRecord().Get<std::int32_t>(people.Field(0));
  people.SetIndexFieldNames("");
  order.push_back(added);
  EXPECT_EQ(people.Shown(), order) << "what came later follows";
}

TEST(LocalSort, NumbersWithoutAnOrderStayTogether) {
  TTable table({{"number", dkDouble}});
  table.Open();
  for (const double number : {3.0, std::nan(""), 1.0, std::nan(""), 2.0})
    table.AddRecord().Set(table.Field(0), number);
  table.SetIndexFieldNames("number");
  for (const double number : {1.0, 2.0, 3.0}) {
    table.SetRecordNo(static_cast<std::int32_t>(number));
    EXPECT_EQ(table.CurrentRecord().Get<double>(table.Field(0)), number);
  }
}

TEST(LocalSort, RefusesWhatItDoesNotKnow) {
  TTable table({{"Date", dkInt32}, {"a b", dkInt32}, {"x", dkInt32}});
  table.Open();
  const auto failure = [&](const char* names) -> std::string {
    try {
      table.SetIndexFieldNames(names);
      return "";
    } catch (const Exception& error) {
      return error.Message();
    }
  };
  const std::string invalid = "Invalid IndexFieldNames format!";
  for (const char* names : {"x DESC ASC", "x CIS BIN", "x y", "=", "Date", "x DESC DESC", "[x]]"})
    EXPECT_EQ(failure(names), invalid) << names;
  for (const char* names : {"[date]", "[a b] DESC", "'a b'", ";; x;", " "})
    EXPECT_EQ(failure(names), "") << names;
  EXPECT_EQ(failure("x; 'no'"), "Field no not found");
}

}  // namespace
}  // namespace vornask
