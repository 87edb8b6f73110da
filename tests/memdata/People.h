// The same random people in a data set and in an SQLite table, for filters and orders that both
// understand.
#pragma once

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "Table.h"

namespace vornask {

class TPeople : public TTable {
 public:
  explicit TPeople(int count)
      : TTable({{"Id", dkInt32},
                {"Name", dkHeapString},
                {"City", dkWideMemo},
                {"Price", dkDouble},
                {"Amount", dkFmtBCD},
                {"Active", dkBoolean},
                {"Created", dkDateTime},
                {"Changed", dkSQLTimeStamp}}) {
    Open();
    sqlite3* database = nullptr;
    EXPECT_EQ(sqlite3_open(":memory:", &database), SQLITE_OK);
    database_.reset(database);
    Query("PRAGMA case_sensitive_like = 1");
    Query("CREATE TABLE people (Id, Name, City, Price, Amount, Active, Created, Changed)");
    for (int i = 1; i <= count; ++i) AddPerson(i);
  }
  ~TPeople() override { Close(); }

  // The first column of the rows that SQLite answers.
  std::vector<int> Query(const std::string& sql) {
    std::vector<int> numbers;
    char* message = nullptr;
    const auto add = [](void* result, int, char** values, char**) {
      static_cast<std::vector<int>*>(result)->push_back(values[0] ? std::atoi(values[0]) : 0);
      return 0;
    };
    sqlite3_exec(database_.get(), sql.c_str(), add, &numbers, &message);
    EXPECT_STREQ(message, nullptr) << sql;
    sqlite3_free(message);
    return numbers;
  }
  // The Id of the visible records, in their order.
  std::vector<int> Shown() {
    std::vector<int> numbers;
    SetToBegin();
    for (GetNextRecord(); !GetEOF(); GetNextRecord())
      numbers.push_back(CurrentRecord().Get<std::int32_t>(Field(0)));
    EXPECT_EQ(GetRecordCount(), static_cast<int>(numbers.size()));
    return numbers;
  }
  int Random(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }

 private:
  struct TCloser {
    void operator()(sqlite3* database) const { sqlite3_close(database); }
  };

  // Few different values, so that many are equal; every fifth is null.
  void AddPerson(int id) {
    const std::string names[] = {"", "a", "ab", "Ab", "aB%", "b_c", "B\\c", " abc ", "é1", "😀ab"};
    const std::string day = "2020-0" + std::to_string(1 + Random(3)) + "-1" +
                            std::to_string(Random(4)) + " 1" + std::to_string(Random(3)) + ":30:00";
    const std::pair<std::string, std::string> values[] = {
        {std::to_string(id), ""},
        {names[Random(10)], "'"},
        {names[Random(10)], "'"},
        {std::to_string(Random(9) * 0.25 - 0.5), ""},
        {std::to_string(Random(5) - 2), ""},
        {std::to_string(Random(2)), ""},
        {day, "'"},
        {day, "'"},
    };
    TRecordBuffer buffer = NewRecord();
    std::string sql;
    int field = 0;
    for (const auto& [value, quote] : values) {
      const bool isNull = field > 0 && Random(5) == 0;
      if (!isNull) PutFieldAsVariant(Field(field), buffer.Record(), value);
      sql += (field++ > 0 ? ", " : "") + (isNull ? "NULL" : quote + value + quote);
    }
    AppendRecord(std::move(buffer));
    Query("INSERT INTO people VALUES (" + sql + ")");
  }

  std::unique_ptr<sqlite3, TCloser> database_;
  std::mt19937 random_{7};
};

}  // namespace vornask
