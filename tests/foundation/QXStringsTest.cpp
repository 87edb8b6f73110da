#include <gtest/gtest.h>

#include "foundation/QXStrings.h"
#include "foundation/StringBuilder.h"

namespace vornask {
namespace {

TEST(QXStrings, TakesTheFirstPart) {
  std::string text = "a=b=c";
  EXPECT_EQ(CopyUntil(text, "="), "a");
  EXPECT_EQ(ExtractFirstPart(text, "="), "a");
  EXPECT_EQ(text, "b=c");
  EXPECT_EQ(ExtractFirstPart(text, "::"), "b=c");
  EXPECT_EQ(text, "");
}

TEST(QXStrings, SplitsAtEachDelimiter) {
  using Parts = std::vector<std::string>;
  EXPECT_EQ(SplitAtDelimiters("a,,b;c", ",;"), (Parts{"a", "", "b", "c"}));
  EXPECT_EQ(SplitAtDelimiters(",", ","), (Parts{"", ""}));
  EXPECT_EQ(SplitAtDelimiters("abc", ","), Parts{"abc"});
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
  for (const auto& [text, result] : cases) EXPECT_EQ(DequotedStr(text, '\''), result) << text;
}

TEST(StringBuilder, PutsTextsTogether) {
  AnsiStringBuilder builder(10);
  builder.Append("bc");
  builder.Append('-', 3);
  builder.AppendChar('d');
  builder.Insert(0, "a").Insert(7, "!");
  EXPECT_EQ(builder.ToString(), "abc---d!");
  EXPECT_THROW(builder.Insert(9, "x"), ERangeError);
  builder.SetLength(2);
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
