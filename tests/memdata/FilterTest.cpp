/*
 * Checks the filter language, mainly against SQLite. TExpressionMaker builds random conditions in
 * two spellings, one for the filter and one for SQL, and both have to select the same rows of
 * TPeople. Tests with fixed texts follow for what SQL doesn't have or must be refused; they use
 * CountShown, which applies a filter to a single known record, and Failure, which turns the
 * outcome into a text. A filter takes two steps: SetFilterText parses it and FilterUpdated applies
 * it to the records.
 */
#include <gtest/gtest.h>

#include <string>

#include "People.h"
#include "foundation/Exceptions.h"
#include "memdata/Pattern.h"

namespace vornask {
namespace {

// An expression as a filter and as an SQL condition. In SQL, null is neither true nor false; in a
// filter it is false.
struct TBoth {
  std::string Filter, SQL;
};

class TExpressionMaker {
 public:
  explicit TExpressionMaker(TPeople& people) : people_(people) {}

  TBoth Condition(int depth) {
    // One to four relations are joined without parentheses, so the precedence of AND and OR is
    // judged too.
    TBoth result = Relation(depth);
    for (int i = people_.Random(4); i > 0; --i)
      result = Join(result, people_.Random(2) ? " AND " : " OR ", Relation(depth));
    return result;
  }

 private:
  static TBoth Join(const TBoth& a, const std::string& between, const TBoth& b) {
    return {a.Filter + between + b.Filter, a.SQL + between + b.SQL};
  }
  // A comparison with null is null in SQL, and NOT leaves it null. The filter has false there,
  // which NOT makes true. Turning null into 0 in SQL before any NOT makes both agree.
  static TBoth True(const std::string& filter, const std::string& sql) {
    return {filter, "coalesce(" + sql + ", 0)"};
  }
  template <std::size_t N>
  const char* OneOf(const char* const (&texts)[N]) {
    return texts[people_.Random(N)];
  }

  TBoth Relation(int depth) {
    // Parentheses use up one level of depth, so the nesting ends at the latest when depth is 0.
    // Both spellings get the same negation.
    if (depth > 0 && people_.Random(3) == 0) {
      const TBoth inner = Condition(depth - 1);
      const std::string negation = people_.Random(2) ? "NOT " : "";
      return {negation + "(" + inner.Filter + ")", negation + "(" + inner.SQL + ")"};
    }
    switch (people_.Random(4)) {
      case 0:
        return OfText();
      case 1:
        return OfDate();
      default:
        return OfNumber();
    }
  }

  TBoth OfNumber() {
    const TBoth left = Sum(), right = Sum();
    // From -2 to 0, so the lower bound of BETWEEN stays below the upper one, 1.
    const std::string low = std::to_string(people_.Random(3) - 2), high = "1";
    switch (people_.Random(6)) {
      case 0:
        // In the filter null equals null, for which SQL needs IS and IS NOT.
        return {left.Filter + " = " + right.Filter, "(" + left.SQL + ") IS (" + right.SQL + ")"};
      case 1:
        return {left.Filter + " <> " + right.Filter,
                "(" + left.SQL + ") IS NOT (" + right.SQL + ")"};
      case 2:
        return {left.Filter + " IS NOT NULL", "(" + left.SQL + ") IS NOT NULL"};
      case 3:
        return True(left.Filter + " BETWEEN " + low + " AND " + high,
                    left.SQL + " BETWEEN " + low + " AND " + high);
      case 4:
        // A blank is enough between the values of a list in the filter; SQL needs the comma.
        return True(left.Filter + " IN (-1, 0.5 2)", left.SQL + " IN (-1, 0.5, 2)");
      default: {
        const std::string comparison = OneOf({" < ", " > ", " <= ", " >= "});
        return True(left.Filter + comparison + right.Filter, left.SQL + comparison + right.SQL);
      }
    }
  }
  // The same text for both: this judges the precedence of the operators too.
  TBoth Sum() {
    std::string text = Number();
    // Blanks around the operator matter: "-" directly before "-1" would begin a comment in SQL.
    // Division is left out, as SQLite cuts 7 / 2 to 3 where the filter has 3.5.
    for (int i = people_.Random(3); i > 0; --i) text += OneOf({" + ", " - ", " * "}) + Number();
    return {text, text};
  }
  std::string Number() {
    return OneOf({"Id", "Price", "Amount", "2", "0.5", "-1", "(Id - 20)", "-(Price + 1)"});
  }

  TBoth OfText() {
    const std::string name = OneOf({"Name", "City"});
    const std::string pattern = OneOf(
        {"'a%'", "'%b'", "'_b'", "'%\\%'", "'b\\_c'", "'%a_%'", "'B\\\\c'", "'_'", "'_1'", "''"});
    const std::string like = " LIKE " + pattern;
    // LIKE takes a null text as empty in the filter. The backslash escapes wildcards there by
    // itself, while SQLite must be told.
    const std::string sqlLike = "coalesce(" + name + ", '')" + like + " ESCAPE '\\'";
    switch (people_.Random(7)) {
      case 0:
        return {name + " NOT" + like, "NOT " + sqlLike};
      case 1:
        return {"NOT " + name + like, "NOT " + sqlLike};
      case 2:
        // "=" with a text also takes wildcards, but it is false for null: for a null City, City
        // LIKE '' holds and City = '' doesn't.
        return True(name + " = " + pattern, name + like + " ESCAPE '\\'");
      case 3:
        // An empty text counts as null here.
        return {name + " IS NULL", "coalesce(" + name + ", '') = ''"};
      case 4:
        return {"UPPER(" + name + ") IN ('AB', 'A')",
                "coalesce(upper(" + name + "), '') IN ('AB', 'A')"};
      case 5:
        return True("TRIM(" + name + ") > 'aa'", "trim(" + name + ") > 'aa'");
      default:
        return {name + like, sqlLike};
    }
  }

  TBoth OfDate() {
    const std::string name = OneOf({"Created", "Changed"});
    const std::string comparison = OneOf({" < ", " > ", " <= ", " >= ", " = "});
    switch (people_.Random(3)) {
      case 0:
        // strftime gives a text, and SQLite puts any text after any number, so without the cast ">
        // 2" would hold for every month.
        return True("MONTH(" + name + ")" + comparison + "2",
                    "CAST(strftime('%m', " + name + ") AS INT)" + comparison + "2");
      case 1:
        // SQLite compares times as texts, in which '11:30:00' comes after '11:30'. The seconds
        // must be written out there; the filter reads them as 0.
        return True("TIME(" + name + ")" + comparison + "'11:30'",
                    "time(" + name + ")" + comparison + "'11:30:00'");
      default:
        return True(name + comparison + "'2020-02-11 11:30'",
                    name + comparison + "'2020-02-11 11:30:00'");
    }
  }

  TPeople& people_;
};

TEST(Filter, ShowsTheRowsThatSqliteSelects) {
  TPeople people(60);
  TExpressionMaker maker(people);
  int someShown = 0;
  for (int i = 0; i < 1000; ++i) {
    const TBoth condition = maker.Condition(3);
    SCOPED_TRACE(condition.Filter + "\n" + condition.SQL);
    people.SetFilterText(condition.Filter);
    people.FilterUpdated();
    const std::vector<int> shown = people.Shown();
    ASSERT_EQ(shown, people.Query("SELECT Id FROM people WHERE " + condition.SQL));
    // Counts the conditions that show some rows but not all. Two sides that both show nothing, or
    // everything, would agree without proving much.
    someShown += !shown.empty() && shown.size() < 60;
  }
  EXPECT_GT(someShown, 300) << "the conditions must tell rows apart";
}

// How many of a few records a filter shows.
int CountShown(const std::string& filter) {
  // The table lives on between the calls, so the last filter is taken away first to show the
  // record again before it is filled.
  static TPeople people(1);
  people.SetFilterText("");
  people.FilterUpdated();
  TRecordBuffer buffer = people.GetRecord();
  // Created lies 0.4 milliseconds after noon and must still equal '12:00'. Changed lies a whole
  // millisecond after 10:30:00, so it is greater although its second is 0.
  const std::pair<const char*, TVariant> values[] = {
      {"Id", 7},          {"Name", "O'Neil"},
      {"City", "Date"},   {"Price", 2.5},
      {"Active", true},   {"Created", TDateTime{45000.5 + 0.4 / kMSecsPerDay}},
      {"Amount", "0.10"}, {"Changed", TSQLTimeStamp{2020, 1, 1, 10, 30, 0, 1}}};
  for (const auto& [name, value] : values)
    people.PutFieldAsVariant(people.FieldByName(name), buffer.Record(), value);
  people.UpdateRecord(std::move(buffer));
  people.SetFilterText(filter);
  people.FilterUpdated();
  return people.GetRecordCount();
}

TEST(Filter, KnowsMoreThanSql) {
  // Each of these must be true for the record. A few results are easily broken: "*" works like
  // "%", case matters in patterns, and the largest 64-bit integer plus 1 doesn't wrap round. A
  // division by zero is infinite, and 0 / 0 makes any order comparison false, so that both
  // negations hold.
  const char* const holds[] = {
      "",
      "  ",
      "[name] = 'O''Neil'",
      "Name = \"O'Neil\" AND Name = \"O''Neil\"",
      "Name = 'O*' AND Name <> 'o*' AND 'xyz' LIKE 'x*z'",
      "Name IN ('x', 'O%')",
      "',' IN (',') AND ',' IN ('x' ',') AND ',' NOT IN ('x', 'y')",
      "Active AND NOT (Active = FALSE) AND Active = 1 AND Active = 'true'",
      "(Price > 2) = TRUE",
      "Created = '2023-03-15 12:00' AND Created <> '2023-03-15'",
      "Created IN ('2023-03-15 12:00', '2023-03-16') AND Created LIKE '2023%'",
      "Created < GETDATE AND YEAR(Created) = 2023 AND HOUR(Created) = 12 AND Created + 1 > Created",
      "DATE(Created) = '2023-03-15' AND TIME(Created) = '12:00'",
      "Changed > '2020-01-01 10:30:00' AND SECOND(Changed) = 0 AND DAY(Changed) = 1",
      "Amount = 0.1 AND Amount * 3 > 0.2 AND Amount = '0.1'",
      "Price / 0 > 1000 AND -Price / 0 < 0 AND NOT (0 / 0 > 1) AND NOT (0 / 0 <= 1)",
      "7 / 2 = 3.5 AND -(-1) = +1",
      "Id = '7' AND 7 = Id AND Id = 7.0 AND Id IN ('+7', 7)",
      "LOWER(Name) = 'o''neil' AND UPPER('é') = 'É' AND TRIMLEFT(' a ') = 'a ' AND "
      "TRIMRIGHT(' a ') = ' a'",
      "9223372036854775807 + 1 > 9223372036854775807",
      "Name + City = 'O''NeilDate'",
  };
  for (const char* filter : holds) EXPECT_EQ(CountShown(filter), 1) << filter;
}

std::string Failure(const std::string& filter) {
  try {
    // A filter that works gives a text as well, so a wrongly accepted one shows up in the
    // comparison with the message.
    return "shown: " + std::to_string(CountShown(filter));
  } catch (const Exception& error) {
    return error.Message();
  }
}

TEST(Filter, TakesDatesWithoutTimeAndTimesWithoutDate) {
  TTable table({{"Day", dkDate}, {"Start", dkTime}});
  table.Open();
  TRecord record = table.AddRecord();
  // 45000.75 is 18:00 on 2023-03-15, as 0.75 * 24 = 18. The date field must ignore these hours, or
  // it would not equal a day without time.
  for (const auto& field : table.GetFields()) record.Set(*field, TDateTime{45000.75});
  table.SetFilterText("[Day] = '2023-03-15' AND [Day] <= '2023-03-15' AND Start = '18:00'");
  table.FilterUpdated();
  EXPECT_EQ(table.GetRecordCount(), 1);
}

TEST(Filter, RefusesWhatIsNoExpression) {
  // Some of these look harmless: a function takes just a text field, not a number or another
  // function, and Date is the name of a function, so it needs brackets to be a field.
  for (const char* filter :
       {"Id =", "Id = 1 Id = 2", "Id = 1)", "(Id = 1", "Id IN ()", "Id IN 1", "Id IN (Name)",
        "Id IN (1", "Id IS 1", "Id BETWEEN 1", "Id BETWEEN 1 OR 2", "Id NOT 5", "= 1", "Id = 1 = 1",
        "UPPER Name = 'A'", "UPPER(1) = 'A'", "UPPER(LOWER(Name)) = 'A'", "Date = 1",
        "Id = 1 // x"})
    EXPECT_EQ(Failure(filter), "Illegal filter expression") << filter;
  // A dot in quotes is a text and doesn't join names, while A.B is read as one field name.
  // Brackets allow blanks in a name.
  EXPECT_EQ(Failure("Name '.' = 'x'"), "Illegal filter expression");
  EXPECT_EQ(Failure("Id = 1 OR A.B = 2"), "Field A.B not found");
  EXPECT_EQ(Failure("[Date of birth] IS NULL"), "Field Date of birth not found");
}

TEST(Filter, DepthDoesNotEndTheProcess) {
  const auto repeat = [](int count, const std::string& text) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
  };
  const std::string illegal = "Illegal filter expression";
  // Nesting is limited, but 900 levels must pass. The 50000 repetitions below are a chain, not
  // nested, and have to work as well.
  EXPECT_EQ(Failure(repeat(900, "(") + "Id = 7" + repeat(900, ")")), "shown: 1");
  EXPECT_EQ(Failure("Id = 7" + repeat(50000, " AND Id = 7 OR Id = 8")), "shown: 1");
  // Such depth must end in the usual message, not in an overflow of the stack. A chain of 200000
  // additions is refused in the same way.
  for (const char* opening : {"(", "NOT ", "-(", "+", "NOT (Id = 1 AND "})
    EXPECT_EQ(Failure(repeat(200000, opening)), illegal) << opening;
  EXPECT_EQ(Failure("Id = 1" + repeat(200000, " + 1")), illegal);
}

TEST(Filter, PatternsTakeNoMoreThanTheirLengthMultiplied) {
  std::string text(20000, 'a'), pattern;
  for (int i = 0; i < 50; ++i) pattern += "%a";
  EXPECT_TRUE(MatchesPattern(text, pattern));
  // Trying out every way to spread 50 wildcards over 20000 letters would not end in any useful
  // time, and a failing match is what forces it. Text times pattern is 20000 * 101, about two
  // million steps.
  EXPECT_FALSE(MatchesPattern(text, pattern + "b"));
  EXPECT_FALSE(MatchesPattern(text, pattern + "b%"));
  // A backslash at the end, or before an ordinary letter, stands for itself.
  EXPECT_FALSE(MatchesPattern("ab", "a\\"));
  EXPECT_TRUE(MatchesPattern("a\\b", "a\\b")) << "only wildcards are escaped";
}

TEST(Filter, AFailureChangesNothing) {
  TPeople people(20);
  people.SetFilterText("Id <= 10");
  people.FilterUpdated();
  people.SetFilterText("Name > 5");  // no name is a number
  // The text can be parsed, but comparing a name with 5 fails while the records are judged. The 10
  // rows of the last filter stay as they were.
  EXPECT_THROW(people.FilterUpdated(), Exception);
  EXPECT_EQ(people.Shown().size(), 10u);
  // A text that can't be parsed leaves no expression behind, so the next FilterUpdated shows all
  // 20 rows. Open, however, throws and leaves the table closed.
  EXPECT_THROW(people.SetFilterText("Id <="), Exception);
  people.FilterUpdated();
  EXPECT_EQ(people.Shown().size(), 20u) << "without an expression every record is shown";
  people.Close();
  EXPECT_THROW(people.Open(), Exception);
  EXPECT_FALSE(people.GetActive());
}

TEST(Filter, WhatItHidesIsNotDeleted) {
  TPeople people(5);
  people.SetRecordNo(2);
  people.SetFilterText("Id <> 2");
  people.FilterUpdated();
  // Record 2 was current until the filter hid it. The deletion hits the next shown one, 3, and 2
  // is back once the filter is gone.
  people.DeleteRecord();
  people.SetFilterText("");
  people.FilterUpdated();
  EXPECT_EQ(people.Shown(), (std::vector<int>{1, 2, 4, 5}));
  people.SetFilterText("Id > 9");
  people.FilterUpdated();
  // With every record hidden there is no current one to delete.
  EXPECT_THROW(people.DeleteRecord(), EAssertionFailed);
}

TEST(Filter, AnyTextIsReadOrRefused) {
  const char* const words[] = {
      "(",    ")",  "[",    "]",    "Id",      "Name",  "Created", "'a'", "\"", "'",   "5",
      "-",    "+",  "*",    "/",    "=",       "<>",    "<",       "AND", "OR", "NOT", "IN",
      "LIKE", "IS", "NULL", "TRUE", "BETWEEN", "YEAR(", "TIME(",   ".",   ",",  "%"};
  TPeople people(3);
  int read = 0;
  for (int i = 0; i < 30000; ++i) {
    std::string text;
    // One to nine words are strung together; 32 is the size of the list above and must change with
    // it.
    for (int j = people.Random(9); j >= 0; --j) text += words[people.Random(32)] + std::string(" ");
    try {
      people.SetFilterText(text);
      // Counted before the filter is applied, since a text that parses may still fail on the
      // values. Other kinds of exception are not caught and fail the test.
      ++read;
      people.FilterUpdated();
    } catch (const Exception&) {
      continue;
    }
  }
  // Guards against a parser that passes by refusing nearly everything.
  EXPECT_GT(read, 100);
}

}  // namespace
}  // namespace vornask
