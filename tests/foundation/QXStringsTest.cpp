/*
 * Checks the string helpers and the string builders against small tables of expected results.
 * Positions in the search functions count from 1 with 0 for "not found", while IndexOfString and
 * the builders count from 0. The builder tests run one sequence of edits on a single object, so a
 * step there depends on those before it.
 */
#include <gtest/gtest.h>

#include "foundation/QXStrings.h"
#include "foundation/StringBuilder.h"

namespace vornask {
namespace {

TEST(QXStrings, CountsPositionsFrom1) {
  const struct {
    std::string_view part;
    int start, position, firstOf, firstNotOf;  // in "abcb"
  } cases[] = {{"b", 1, 2, 2, 1}, {"b", 3, 4, 4, 3}, {"b", 5, 0, 0, 0},  {"bc", 1, 2, 2, 1},
               {"x", 1, 0, 0, 1}, {"", 3, 0, 0, 3},  {"b", -1, 2, 2, 1}, {"abc", 2, 0, 2, 0}};
  // A start below 1 searches from the beginning, one past the end finds nothing. An empty part is
  // never found, yet FindFirstNotOf then stops at the start itself, as no character belongs to an
  // empty set.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.part);
    EXPECT_EQ(PosEx(c.part, "abcb", c.start), c.position);
    EXPECT_EQ(FindFirstOf(c.part, "abcb", c.start), c.firstOf);
    EXPECT_EQ(FindFirstNotOf(c.part, "abcb", c.start), c.firstNotOf);
  }
}

TEST(QXStrings, CopiesWhatIsThere) {
  const struct {
    int count;
    const char *first, *last, *repeated;
  } cases[] = {{-1, "", "", ""}, {0, "", "", ""}, {2, "ab", "bc", "--"}, {4, "abc", "abc", "----"}};
  // A count of 4 is cut to the three characters there are when copying, but StringOfChar still
  // repeats four times; a negative count gives an empty text.
  for (const auto& c : cases) {
    EXPECT_EQ(CopyFirst("abc", c.count), c.first);
    EXPECT_EQ(CopyLast("abc", c.count), c.last);
    EXPECT_EQ(StringOfChar('-', c.count), c.repeated);
    EXPECT_EQ(WideStringOfChar(u'ж', c.count).size(), std::string_view(c.repeated).size());
  }
}

TEST(QXStrings, KnowsMembers) {
  const std::string_view texts[] = {"a", "B", "b"};
  EXPECT_EQ(IndexOfString("b", texts), 2);
  EXPECT_EQ(IndexOfString("c", texts), -1);
  EXPECT_TRUE(HasChar('b', "abc"));
  EXPECT_FALSE(HasChar('B', "abc"));
  std::bitset<256> set;
  set.set(0xFF);
  // Where char is signed, '\xFF' is -1, so it must be taken as an unsigned byte to reach bit 255.
  EXPECT_TRUE(CharInSet('\xFF', set));
  EXPECT_FALSE(CharInSet('a', set));
}

TEST(QXStrings, TakesTheFirstPart) {
  std::string text = "a=b=c";
  EXPECT_EQ(CopyUntil(text, "="), "a");
  EXPECT_EQ(ExtractFirstPart(text, "="), "a");
  EXPECT_EQ(text, "b=c");
  // A separator that isn't found hands out the whole text and leaves the rest empty.
  EXPECT_EQ(ExtractFirstPart(text, "::"), "b=c");
  EXPECT_EQ(text, "");
  text = "abc";
  EXPECT_EQ(ExtractFirstPart(text, ""), "abc");  // no empty separator is ever found
}

TEST(QXStrings, SplitsAtEachDelimiter) {
  using Parts = std::vector<std::string>;
  EXPECT_EQ(SplitAtDelimiters("a,,b;c", ",;"), (Parts{"a", "", "b", "c"}));
  EXPECT_EQ(SplitAtDelimiters(",", ","), (Parts{"", ""}));
  EXPECT_EQ(SplitAtDelimiters("abc", ","), Parts{"abc"});
  // Three delimiters give four parts, but an empty text gives none rather than one empty part.
  EXPECT_EQ(SplitAtDelimiters("", ","), Parts{});
}

TEST(QXStrings, TakesQuotesOff) {
  const struct {
    const char* text;
    const char* result;
  } cases[] = {
      {"'it''s'", "it's"}, {"'abc", "'abc"}, {"'ab'cd", "ab"}, {"''", ""},    {"''cd", "''cd"},
      {"plain", "plain"},  {"", ""},         {"a'b'", "a'b'"}, {"''''", "'"}, {"'a''b", "'a''b"},
  };
  // Without a closing quote the text stays as it is: in 'a''b the doubled quote closes nothing.
  // What follows a closing quote is dropped.
  for (const auto& [text, result] : cases) EXPECT_EQ(DequotedStr(text, '\''), result) << text;
}

TEST(StringBuilder, PutsTextsTogether) {
  AnsiStringBuilder builder("b", 10);
  // Start 2 and count 1 take just "c" from "abcd".
  builder.Append("abcd", 2, 1);
  builder.Append('-', 3);
  builder.AppendChar('d');
  builder.Insert(0, "a").Insert(7, "!");
  EXPECT_EQ(builder.ToString(), "abc---d!");
  // The length is 8, so 8 would be the last valid place to insert at.
  EXPECT_THROW(builder.Insert(9, "x"), ERangeError);
  EXPECT_THROW(builder.Append("abc", 2, 2), ERangeError);
  builder.SetLength(2);
  // Appending the builder to itself must survive its own buffer growing or moving.
  builder.Append(builder);
  EXPECT_EQ(builder.ToString(), "abab");
  EXPECT_EQ(builder.GetChar(4), '\0');
}

TEST(StringBuilder, ReplacesEveryOccurrence) {
  const struct {
    const char* text;
    const char* oldText;
    const char* newText;
    const char* result;
  } cases[] = {
      {"abcab", "ab", "xyz", "xyzcxyz"}, {"abcab", "ab", "", "c"}, {"aaa", "a", "aa", "aaaaaa"},
      {"aaa", "aa", "b", "ba"},          {"abc", "x", "y", "abc"}, {"abc", "", "y", "abc"},
  };
  // Replacement runs from left to right and doesn't look again at what it put in: otherwise "a" to
  // "aa" would never end.
  for (const auto& row : cases) {
    AnsiStringBuilder builder;
    builder.Append(row.text);
    builder.Replace(row.oldText, row.newText);
    EXPECT_EQ(builder.ToString(), row.result);
  }
  WideStringBuilder wide;
  wide.Append(u"a😀");
  wide.Replace(u"😀", u"€");
  EXPECT_EQ(wide.ToString(), u"a€");
}

}  // namespace
}  // namespace vornask
