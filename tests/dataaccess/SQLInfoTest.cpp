/*
 * Checks how names are quoted, normalized, split and listed in different SQL dialects, and what
 * the parsers read out of a SELECT. The dialects differ just in the quotes and the letter case
 * they return, and the parsers use a dialect to fill lists of tables and columns. Those results
 * are flattened to text so that a whole case fits into one table row. Random input then checks
 * that parsing ends on broken statements too.
 */
#include <gtest/gtest.h>

#include <random>

#include "dataaccess/SQLInfo.h"
#include "dataaccess/SelectParser.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// An unquoted name is folded to capitals in this dialect, so one with small letters has to be
// quoted to keep them.
class TUpperSQLInfo : public TSQLInfo {
  TIdentCase IdentCase() const override { return TIdentCase::icUpper; }
};

class TBracketSQLInfo : public TSQLInfo {
  char LeftQuote() const override { return '['; }
  char RightQuote() const override { return ']'; }
};

TEST(SQLInfo, KnowsWhichNamesNeedQuotes) {
  const TSQLInfo dialect;
  for (const char* name : {"abc_1", "x$", "Name", ""}) EXPECT_FALSE(dialect.QuotesNeeded(name));
  // A plain name starts with an ASCII letter; digits, the underscore and the dollar sign are
  // accepted from the second character on.
  for (const char* name : {"1abc", "my col", "$x", "_x", "na\xC3\xAFve", "a\"b"})
    EXPECT_TRUE(dialect.QuotesNeeded(name)) << name;
  EXPECT_TRUE(TUpperSQLInfo().QuotesNeeded("Abc"));
}

TEST(SQLInfo, NoNameEndsItsOwnQuotes) {
  const TSQLInfo dialect;
  struct {
    std::string_view Name, Quoted;
  } const cases[] = {
      {"a b", "\"a b\""},
      {"\"a b\"", "\"a b\""},
      {"a\" OR 1=1 --", "\"a\"\" OR 1=1 --\""},
      {"\"a\" OR \"b\"", "\"\"\"a\"\" OR \"\"b\"\"\""},
      {"\"", "\"\"\"\""},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(dialect.Quote(test.Name), test.Quoted);
    EXPECT_EQ(dialect.Quote(dialect.UnQuote(test.Quoted)), test.Quoted);
  }
  // Just the closing bracket is doubled, since an opening one cannot end the name.
  EXPECT_EQ(TBracketSQLInfo().Quote("a]b["), "[a]]b[]");
  EXPECT_EQ(TBracketSQLInfo().UnQuote("[a]]b[]"), "a]b[");
}

TEST(SQLInfo, NormalizesEveryPartOfAName) {
  const TSQLInfo dialect;
  // The columns follow the two flags: with neither, quotes stay and are added where needed; with
  // the second, they are removed; with the first, every part gets them; with both, they are
  // removed and put back where needed, so "abc" loses its quotes.
  struct {
    std::string_view Name, Plain, Unquoted, Quoted, Anew;
  } const cases[] = {
      {"abc", "abc", "abc", "\"abc\"", "abc"},
      {"my col", "\"my col\"", "my col", "\"my col\"", "\"my col\""},
      {"\"abc\"", "\"abc\"", "abc", "\"abc\"", "abc"},
      {"\"a.b\".c d.e", "\"a.b\".\"c d\".e", "a.b.c d.e", "\"a.b\".\"c d\".\"e\"",
       "\"a.b\".\"c d\".e"},
      {"", "", "", "", ""},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(dialect.NormalizeName(test.Name), test.Plain);
    EXPECT_EQ(dialect.NormalizeName(test.Name, false, true), test.Unquoted);
    EXPECT_EQ(dialect.NormalizeName(test.Name, true, false), test.Quoted);
    EXPECT_EQ(dialect.NormalizeName(test.Name, true, true), test.Anew);
  }
  // Quotes protect the second part from being folded to capitals.
  EXPECT_EQ(TUpperSQLInfo().NormalizeName("abc.\"abc\""), "ABC.\"abc\"");
}

TEST(SQLInfo, ReadsAndWritesListsOfNames) {
  const TSQLInfo dialect;
  using TNames = std::vector<std::string>;
  // Both separators work in one list, the empty entry between the commas is skipped, and the flag
  // removes the quotes.
  const TNames names = dialect.NamesToList(" a; b,,\"my c\" ", true);
  EXPECT_EQ(names, (TNames{"a", "b", "my c"}));
  EXPECT_EQ(dialect.NamesFromList(names, true, ", "), "a, b, \"my c\"");
  EXPECT_EQ(dialect.NamesFromList(names, false, ";"), "a;b;my c");
  EXPECT_EQ(dialect.NormalizeNameWith("\"my s\".t", '[', ']', true, true), "[my s].t");
  EXPECT_EQ(dialect.QuoteWith("a]b", '[', ']'), "[a]]b]");
  EXPECT_EQ(TSQLInfo::QuoteString("it's"), "'it''s'");
}

TEST(SQLInfo, SplitsAnObjectNameFromItsEnd) {
  using Parts = std::vector<std::string_view>;
  // The last part comes first and three parts are the limit, so "a" is left out. Dots inside
  // quotes do not split, and the parts keep their quotes.
  EXPECT_EQ(TSQLInfo().SplitObjectName("a.b.c.d"), (Parts{"d", "c", "b"}));
  EXPECT_EQ(TSQLInfo().SplitObjectName("\"x.\"\".y\".z"), (Parts{"z", "\"x.\"\".y\""}));
  EXPECT_EQ(TBracketSQLInfo().SplitObjectName("[x].[a]].b]"), (Parts{"[a]].b]", "[x]"}));
}

std::string TablesOf(std::string_view sql) {
  TQXTablesInfo tables;
  ParseTablesInfo(TSQLInfo(), sql, tables);
  std::string text;
  // A table without an alias leaves nothing after the colon.
  for (const TQXTableInfo& table : tables) text += table.TableName + ":" + table.TableAlias + " ";
  return text;
}

TEST(SQLInfo, FindsTheTablesOfASelect) {
  // The outermost FROM counts, so tables inside subqueries are left out. A name followed by a
  // bracket is a function call and not a table, LEFT before a bracket starts no join, and the FROM
  // of IS NOT DISTINCT FROM starts no list. A table named again in other case is listed once, with
  // its first alias.
  struct {
    std::string_view Text, Tables;
  } const cases[] = {
      {"SELECT * FROM t1 a JOIN t2 b ON a.id = b.id WHERE x IN (SELECT y FROM z)", "t1:a t2:b "},
      {"select 1 from s.t as Release, \"my t\" where 1=1", "s.t:Release \"my t\": "},
      {"SELECT * FROM (SELECT * FROM inner1) d, t", "t: "},
      {"SELECT * FROM ((a LEFT OUTER JOIN b ON LEFT(a.x, 1) = b.x) CROSS JOIN (c)) ORDER BY 1",
       "a: b: c: "},
      {"SELECT * FROM t, T x, generate(1, 2) g, u LIMIT 5", "t: u: "},
      {"WITH c AS (SELECT 1 FROM d) SELECT (SELECT 2 FROM e) FROM c", "c: "},
      {"SELECT * FROM a JOIN b USING (k) CROSS JOIN c natural join d", "a: b: c: d: "},
      {"SELECT DISTINCT a IS NOT DISTINCT FROM b FROM t", "t: "},
      {"UPDATE t SET a = 1", ""},
      {"SELECT 1", ""},
      {"SELECT * FROM", ""},
      {"SELECT * FROM t.", "t.: "},
  };
  for (const auto& test : cases) EXPECT_EQ(TablesOf(test.Text), test.Tables) << test.Text;
}

TEST(SQLInfo, FindsTheColumnsOfASelect) {
  // A column has either a name with its table or an expression. Expressions are put together from
  // tokens, with a blank just where two words would run together: "c + 1" becomes "c+1". In a
  // UNION the first SELECT decides.
  struct {
    std::string_view Text, Columns;  // table|name|expression|alias
  } const cases[] = {
      {"SELECT DISTINCT t.a AS x, b, c + 1 d FROM t", "t|a||x  |b||  ||c+1|d  "},
      {"SELECT s.t.*, \"my t\".\"My C\" q", "s.t|*||  my t|My C||q  "},
      {"SELECT NULL, f(a, b) AS y, CASE WHEN a LIKE b THEN 'x' END z, a LIKE b FROM t",
       "||NULL|  ||f(a,b)|y  ||CASE WHEN a LIKE b THEN'x'END|z  ||a LIKE b|  "},
      {"WITH c AS (SELECT 1 FROM d) SELECT a FROM c UNION SELECT b FROM c", "|a||  "},
      {"SELECT a IS NOT DISTINCT FROM b, c FROM t", "||a IS NOT DISTINCT FROM b|  |c||  "},
      {"DELETE FROM t", ""},
  };
  for (const auto& test : cases) {
    TQXColumnsInfo columns;
    ParseColumnsInfo(TSQLInfo(), test.Text, columns);
    std::string text;
    for (const TQXColumnInfo& column : columns)
      text += column.Table + "|" + column.Name + "|" + column.Expr + "|" + column.Alias + "  ";
    EXPECT_EQ(text, test.Columns) << test.Text;
  }
}

TEST(SQLInfo, ReadsAnyTextToItsEnd) {
  constexpr std::string_view kWords[] = {"SELECT ", "FROM ",  "t ",    "(", ")", ",", ".", " AS ",
                                         "JOIN ",   "WHERE ", "WITH ", "'", "*", "1", "/*"};
  // The fixed seed gives the same texts on every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    std::string text = "SELECT a FROM ";
    // The divisor must equal the number of words above, or some would go unused or be read past
    // the end. An unclosed string or comment is among them.
    for (auto length = random() % 30; length > 0; --length) text += kWords[random() % 15];
    TQXColumnsInfo columns;
    ParseColumnsInfo(TSQLInfo(), text, columns);
    // Each text opens with one complete column list, so whatever follows FROM must not change the
    // count.
    EXPECT_EQ(columns.size(), 1U);
    TablesOf(text);
  }
  TablesOf("SELECT * FROM " + std::string(1'000'000, '('));  // without a call for each
}

TEST(TablesInfo, AreFoundByNameAndAlias) {
  TQXTablesInfo tables;
  tables.Add("t1", "a");
  tables.Add("T1", "b");
  tables.Add("u");
  EXPECT_EQ(tables.IndexOfName("T1"), 0);
  EXPECT_EQ(tables.IndexOfAlias("B"), 1);
  EXPECT_EQ(tables.IndexOf(tables.FindByName("u")), 2);
  // The last argument decides whether the alias must match; without it the name is enough.
  EXPECT_EQ(tables.FindByNameAndAlias("u", "x", false), &tables.GetItem(2));
  EXPECT_EQ(tables.FindByNameAndAlias("u", "x", true), nullptr);
  tables.SetCaseSensitive(true);
  // Ignoring case, t1 at index 0 was found first; now the exact spelling leads to index 1.
  EXPECT_EQ(tables.IndexOfName("T1"), 1);
  // One below and one above the valid indexes 0 to 2.
  for (const int index : {-1, 3}) {
    try {
      tables.GetItem(index);
      FAIL();
    } catch (const Exception& error) {
      EXPECT_EQ(error.Message(), "List index (" + std::to_string(index) + ") out of bounds");
    }
  }
}

}  // namespace
}  // namespace vornask
