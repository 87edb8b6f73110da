// Statements, their rows and what they change, against SQLite's own interface.

#include <sqlite3.h>

#include <memory>

#include "EngineTest.h"

namespace {

// The rows as SQLite's own interface gives them, in the form of EngineTest::Rows.
class Reference {
 public:
  Reference() { sqlite3_open(":memory:", &database_); }
  ~Reference() { sqlite3_close(database_); }

  std::string Rows(const char* sql) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database_, sql, -1, &statement, nullptr);
    std::string rows;
    while (sqlite3_step(statement) == SQLITE_ROW) {
      if (!rows.empty()) rows += '\n';
      for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, i));
        rows += (i ? "|" : "") + std::string(text ? text : "NULL");
      }
    }
    sqlite3_finalize(statement);
    return rows;
  }

 private:
  sqlite3* database_ = nullptr;
};

TEST_F(EngineTest, AnswersStatementsAsSqliteDoes) {
  constexpr const char* kStatements[] = {
      "CREATE TABLE city (id INTEGER PRIMARY KEY, name VARCHAR(40) NOT NULL, area REAL)",
      "INSERT INTO city VALUES (1, 'Köln', 405.02), (2, 'Łódź', 293), (3, '東京 🗼', NULL)",
      "SELECT * FROM city ORDER BY id",
      "SELECT upper(name) AS n, area * 2 FROM city WHERE area IS NOT NULL ORDER BY n",
      "SELECT count(*), sum(area), max(id) FROM city",
      "UPDATE city SET name = name || '!' WHERE id > 1",
      "DELETE FROM city WHERE id = 3 RETURNING id, name",
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 300) "
      "SELECT i, i * 0.5, -i * 10000000000, '' FROM n",
      "SELECT 1 WHERE 0",
  };
  Reference reference;
  for (const char* sql : kStatements) EXPECT_EQ(Rows(Query(sql)), reference.Rows(sql)) << sql;
}

TEST_F(EngineTest, CountsTheRowsThatAStatementChanges) {
  Run("CREATE TABLE t (a)");
  struct {
    const char* sql;
    std::int32_t affected;
  } constexpr kCases[] = {
      {"INSERT INTO t VALUES (1), (2), (3)", 3},
      {"CREATE TABLE u (a)", -1},  // SQLite itself still answers 3 here
      {"UPDATE t SET a = a WHERE a > 1", 2},
      {"PRAGMA user_version = 5", -1},
      {"SELECT a FROM t", -1},
      {"/* a note; */ -- and (another\n REPLACE INTO t VALUES (4)", 1},
      {"WITH \"delete\"(x) AS (SELECT ')') INSERT INTO t SELECT a FROM t", 4},
      {"WITH [select] AS (SELECT 5) INSERT INTO t SELECT * FROM [select]", 1},
      {"DELETE FROM t WHERE a IS NULL", 0},
      {"DELETE FROM t WHERE a = 1 RETURNING a", 2},
      {"DROP TABLE t", -1},
  };
  for (const auto& [sql, affected] : kCases) EXPECT_EQ(Run(sql), affected) << sql;
}

}  // namespace
