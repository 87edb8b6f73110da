/*
 * Runs ParseStatement on short texts under a default TAdoNetSQLInfo and compares what comes back:
 * the rewritten SQL, the parameter names and the kind of statement. The first test covers the
 * markers, the second the word that decides the kind. Both work from tables of cases and need no
 * database, and a failed case prints its text.
 */
#include <gtest/gtest.h>

#include "engine/AdoNetSQLInfo.h"
#include "engine/AdoNetStatement.h"

namespace vornask {
namespace {

using enum TParsedSQLType;
using TNames = std::vector<std::string>;

// Quoted text, comments, casts such as a::int and the := operator stay as they are. A repeated
// name is listed once whatever its case, so :a, :b, :A gives two names. A made-up name starts from
// the marker's place and moves on past taken ones: in ?, :P1, :p2 the first marker becomes p3.
TEST(AdoNetStatement, GivesEveryMarkerAName) {
  const struct {
    std::string_view text, sql;
    TNames names;
  } cases[] = {
      {"SELECT * FROM t WHERE a = ? AND b = ?",
       "SELECT * FROM t WHERE a = :p1 AND b = :p2",
       {"p1", "p2"}},
      {"SELECT '?', \"?\", ? -- ?\n/* ? :x */", "SELECT '?', \"?\", :p1 -- ?\n/* ? :x */", {"p1"}},
      {"SELECT :1[it's], :2`--?`, ?", "SELECT :1[it's], :2`--?`, :p3", {"1", "2", "p3"}},
      {"SELECT :a, :b, :A", "SELECT :a, :b, :A", {"a", "b"}},
      {"SELECT :a, ?", "SELECT :a, :p2", {"a", "p2"}},
      {"SELECT ?, :P1, :p2", "SELECT :p3, :P1, :p2", {"p3", "P1", "p2"}},
      {"SELECT a::int, b[1] := 'x:y', :\"my name\"",
       "SELECT a::int, b[1] := 'x:y', :\"my name\"",
       {"my name"}},
      {"SELECT :Select", "SELECT :Select", {"Select"}},
      {"SELECT :1abc, :2, :3 AS x, :4", "SELECT :1abc, :2, :3 AS x, :4", {"1abc", "2", "3", "4"}},
      {"SELECT ?", "SELECT :p1", {"p1"}},
      {"SELECT (?AND ?)", "SELECT (:p1 AND :p2)", {"p1", "p2"}},
      {"  ", "  ", {}},
  };
  for (const auto& [text, sql, names] : cases) {
    const TAdoNetStatement statement = ParseStatement(text, TAdoNetSQLInfo(), true);
    EXPECT_EQ(statement.SQL, sql) << text;
    EXPECT_EQ(statement.ParamNames, names) << text;
  }
  // With false only the unnamed markers are counted, so the first ? after :a is p1; with true the
  // same place gave p2.
  EXPECT_EQ(ParseStatement("SELECT :a, ?, ?", TAdoNetSQLInfo(), false).SQL, "SELECT :a, :p1, :p2");
}

// Comments, opening parentheses and a leading semicolon are passed over, and after WITH the word
// behind the list of named queries decides. A named query called replace must not be taken for
// that word.
TEST(AdoNetStatement, TellsTheKindFromTheWordThatBeginsIt) {
  const struct {
    std::string_view text;
    TParsedSQLType kind;
  } cases[] = {
      {"select 1", qtSelect},
      {" /* c */ ((SELECT 1) UNION SELECT 2)", qtSelect},
      {"INSERT INTO t SELECT 1", qtInsert},
      {"INSERT INTO t VALUES (1) RETURNING id", qtInsertReturning},
      {"UPDATE t SET a = (SELECT 1) RETURNING a", qtUpdateReturning},
      {"DELETE FROM t", qtDelete},
      {"WITH x AS (SELECT 1) SELECT * FROM x", qtSelect},
      {";WITH x(a) AS (SELECT 1), y AS (SELECT 2) INSERT INTO t SELECT * FROM x", qtInsert},
      {"WITH x AS (SELECT 1) DELETE FROM t", qtDelete},
      {"CREATE TABLE t AS SELECT 1", qtUnknown},
      {"REPLACE INTO t SELECT 1", qtUnknown},
      {"WITH x AS (SELECT 1) REPLACE INTO t SELECT * FROM x", qtUnknown},
      {"WITH replace AS (SELECT 1) SELECT * FROM replace", qtSelect},
      {"WITH [moved into stock] AS (SELECT 1) SELECT * FROM [moved into stock]", qtSelect},
      {"", qtUnknown},
  };
  for (const auto& [text, kind] : cases)
    EXPECT_EQ(ParseStatement(text, TAdoNetSQLInfo(), true).Kind, kind) << text;
}

}  // namespace
}  // namespace vornask
