/*
 * Checks the functions that read or replace one clause in the text of a statement. They have to
 * find the clause that belongs to the outer SELECT, past parentheses, quotes and comments, and
 * keep the text around it. Edits are listed as text, argument and expected result; an UPDATE or
 * DELETE comes back unchanged.
 */
#include <gtest/gtest.h>

#include "dataaccess/parser/SQLClauses.h"
#include "dataaccess/parser/SQLParser.h"

namespace vornask {
namespace {

TEST(SQLClauses, AreReadWithoutTheirKeyword) {
  EXPECT_EQ(GetWhereClause("SELECT a FROM t WHERE x = (SELECT 1 FROM u WHERE y=2) ORDER BY a"),
            "x = (SELECT 1 FROM u WHERE y=2)");
  EXPECT_EQ(GetFromClause("WITH c AS (SELECT 1 FROM d) SELECT * FROM c WHERE 1=1"), "c");
  EXPECT_EQ(GetWhereClause("SELECT * FROM t WHERE(a IS DISTINCT FROM 'WHERE')LIMIT 5;"),
            "(a IS DISTINCT FROM 'WHERE')");
  EXPECT_EQ(GetWhereClause("SELECT * FROM t &WHERE"), "");
  EXPECT_EQ(GetWhereClause("SELECT a FROM t UNION SELECT a FROM u WHERE a=1"), "");
  EXPECT_EQ(GetFromClause("DELETE FROM t"), "");
  EXPECT_EQ(GetStatementClause("SELECT a FROM t GROUP BY a, b HAVING a > 1", lxGROUP), "a, b");
}

struct TEdit {
  std::string_view Text, Argument, Result;
};

TEST(SQLClauses, TakeAFurtherCondition) {
  // The old condition goes into parentheses so that an OR in it keeps its meaning; the new one
  // gets them when it holds an OR itself. After a line comment a line break has to follow, or the
  // comment would swallow the closing parenthesis and the AND.
  const TEdit cases[] = {
      {"SELECT * FROM t WHERE a=1 ORDER BY x", "b=2",
       "SELECT * FROM t WHERE (a=1) AND b=2  ORDER BY x"},
      {"SELECT * FROM t", "b=2", "SELECT * FROM t\nWHERE b=2 "},
      {"SELECT * FROM t;", "b=2", "SELECT * FROM t\nWHERE b=2 ;"},
      {"SELECT * FROM t LIMIT 5", "b=2", "SELECT * FROM t\nWHERE b=2  LIMIT 5"},
      {"SELECT * FROM t WHERE(a=1)", "b=2 OR c=3",
       "SELECT * FROM t WHERE((a=1)) AND (b=2 OR c=3) "},
      {"SELECT * FROM t WHERE a=1 -- one", "b=2 -- two",
       "SELECT * FROM t WHERE (a=1 -- one\n) AND b=2 -- two\n "},
      {"SELECT * FROM t", " ", "SELECT * FROM t"},
      {"UPDATE t SET a=1", "b=2", "UPDATE t SET a=1"},
  };
  for (const TEdit& test : cases)
    EXPECT_EQ(AddWhereCondition(test.Text, test.Argument), test.Result);
}

TEST(SQLClauses, TakeAnotherCondition) {
  // An empty argument leaves the condition in place, unlike an empty order, which removes the
  // ORDER BY.
  const TEdit cases[] = {
      {"SELECT * FROM t WHERE(a=1)ORDER BY x", "b=2", "SELECT * FROM t WHERE b=2 ORDER BY x"},
      {"SELECT * FROM t WHERE a=1 OR c=3 ORDER BY x", "b=2",
       "SELECT * FROM t WHERE b=2 ORDER BY x"},
      {"SELECT * FROM t WHERE a=1", "", "SELECT * FROM t WHERE a=1"},
  };
  for (const TEdit& test : cases)
    EXPECT_EQ(SetWhereCondition(test.Text, test.Argument), test.Result);
}

TEST(SQLClauses, TakeAnotherSelectList) {
  const TEdit cases[] = {
      {"SELECT DISTINCT a, (SELECT b FROM u)FROM t", "c", "SELECT c FROM t"},
      {"WITH c AS (SELECT 1) SELECT* -- all\nFROM c", "d -- d",
       "WITH c AS (SELECT 1) SELECT d -- d\n\nFROM c"},
      {"DELETE FROM t", "c", "DELETE FROM t"},
  };
  for (const TEdit& test : cases) EXPECT_EQ(SetSelectList(test.Text, test.Argument), test.Result);
}

TEST(SQLClauses, OrderByNamesOrByNumbers) {
  // The 2 among the arguments of f does not count, the 2 after it does, and a quoted "2" is a
  // name.
  EXPECT_TRUE(OrdersByNumber("SELECT a, b FROM t ORDER BY f(1, 2), 2 DESC LIMIT 5"));
  EXPECT_FALSE(OrdersByNumber("SELECT a, b FROM t ORDER BY f(1, 2), \"2\" LIMIT 5"));
  EXPECT_FALSE(OrdersByNumber("SELECT 1 FROM t"));
}

TEST(SQLClauses, LoseTheirRowLimit) {
  EXPECT_EQ(RemoveRowLimit("SELECT a FROM t ORDER BY a LIMIT 5 OFFSET 2;"),
            "SELECT a FROM t ORDER BY a;");
  EXPECT_EQ(RemoveRowLimit("SELECT a FROM (SELECT 1 a LIMIT 1) t"),
            "SELECT a FROM (SELECT 1 a LIMIT 1) t");
}

TEST(SQLClauses, TakeAnotherOrder) {
  // Semicolons part the fields of the argument and become commas, except inside quotes. The ORDER
  // BY in parentheses belongs to WITHIN GROUP, so a new clause is added, on a new line because the
  // text ends in a line comment.
  const TEdit cases[] = {
      {"SELECT * FROM t ORDER BY a DESC LIMIT 5", "b;c", "SELECT * FROM t ORDER BY b,c LIMIT 5"},
      {"SELECT * FROM t ORDER BY a DESC LIMIT 5", "", "SELECT * FROM t LIMIT 5"},
      {"SELECT * FROM t ORDER BY CASE WHEN a=1 THEN 0 END, b;", "c", "SELECT * FROM t ORDER BY c;"},
      {"SELECT * FROM t LIMIT 5", "b", "SELECT * FROM t ORDER BY b LIMIT 5"},
      {"SELECT * FROM t", "a;\"b;c\"", "SELECT * FROM t ORDER BY a,\"b;c\""},
      {"SELECT f() WITHIN GROUP (ORDER BY a) FROM t -- t", "b",
       "SELECT f() WITHIN GROUP (ORDER BY a) FROM t -- t\nORDER BY b"},
      {"SELECT a FROM t UNION SELECT a FROM u ORDER BY 1", "2",
       "SELECT a FROM t UNION SELECT a FROM u ORDER BY 2"},
  };
  for (const TEdit& test : cases)
    EXPECT_EQ(SetOrderByClause(test.Text, test.Argument), test.Result);
}

}  // namespace
}  // namespace vornask
