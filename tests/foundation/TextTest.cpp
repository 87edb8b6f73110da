/*
 * Checks conversion between UTF-8 and UTF-16, cutting and stepping at character borders, and the
 * functions that treat ASCII letters alone. The conversions are held against files of hex pairs,
 * input first and expected output second, and against texts of many lengths. Broken UTF-8 is part
 * of the input: it must give defined results, not errors.
 */
#include <gtest/gtest.h>

#include "HexLines.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

TEST(Text, ReadsUtf8AsPythonDoes) {
  for (const auto& fields : test::ReadCases("utf8.txt"))
    EXPECT_EQ(Utf8ToUtf16(test::FromHex(fields[0])), test::FromHex16(fields[1])) << fields[0];
}

TEST(Text, WritesUtf8AsPythonDoes) {
  for (const auto& fields : test::ReadCases("utf16.txt"))
    EXPECT_EQ(Utf16ToUtf8(test::FromHex16(fields[0])), test::FromHex(fields[1])) << fields[0];
}

TEST(Text, AppendsBehindWhatIsThere) {
  std::string out = "price: ";
  AppendUtf8(out, u"5 €");
  AppendUtf8(out, u"");
  AppendUtf8(out, u" 😀");
  EXPECT_EQ(out, "price: 5 € 😀");
}

// Most characters go in blocks of eight, the last ones with some of those before.
TEST(Text, ConvertsEveryLengthWithOtherCharactersAnywhere) {
  for (std::size_t length = 0; length < 30; ++length)
    for (std::size_t place = 0; place <= length; ++place) {  // at the end: nowhere
      std::string narrow;
      std::u16string wide;
      for (std::size_t i = 0; i < length; ++i) {
        const char letter = static_cast<char>('a' + i % 26);
        // The odd letter takes two bytes here but one unit in the wide text, so behind it the two
        // run at different offsets.
        narrow += i == place ? "é" : std::string(1, letter);
        wide += i == place ? u'é' : static_cast<char16_t>(letter);
      }
      EXPECT_EQ(Utf8ToUtf16(narrow), wide);
      EXPECT_EQ(Utf16ToUtf8(wide), narrow);
      EXPECT_EQ(IsAscii(narrow), place == length) << narrow;
    }
}

TEST(Text, CutsBetweenWholeCharacters) {
  EXPECT_EQ(TruncateUtf8("aé😀z", 0), "");
  EXPECT_EQ(TruncateUtf8("aé😀z", 2), "aé");
  // TruncateUtf8 counts whole characters: three of them are seven bytes here.
  EXPECT_EQ(TruncateUtf8("aé😀z", 3), "aé😀");
  EXPECT_EQ(TruncateUtf8("aé😀z", 4), "aé😀z");
  EXPECT_EQ(TruncateUtf8("aé😀z", 100), "aé😀z");
  EXPECT_EQ(TruncateUtf16(u"a😀z", 1), u"a");
  // TruncateUtf16 counts units, and the emoji takes two; with one place left after "a" it is
  // dropped whole, never split.
  EXPECT_EQ(TruncateUtf16(u"a😀z", 2), u"a");
  EXPECT_EQ(TruncateUtf16(u"a😀z", 3), u"a😀");
  EXPECT_EQ(TruncateUtf16(u"a😀z", 9), u"a😀z");
}

TEST(Text, FindsACharacterCutOffAtTheEnd) {
  const std::string text = "aé€😀";
  for (std::size_t length = 0; length <= text.size(); ++length) {
    // The characters start at bytes 0, 1, 3 and 6. At length 5 the euro sign lacks its last byte,
    // so 3 bytes are whole and the tail is 2.
    const std::size_t whole = length < 1    ? 0
                              : length < 3  ? 1
                              : length < 6  ? 3
                              : length < 10 ? 6
                                            : 10;
    EXPECT_EQ(Utf8IncompleteTailLength(text.substr(0, length)), length - whole) << length;
    if (length > whole) {
      EXPECT_EQ(Utf8LastCharStart(text.substr(0, length)), static_cast<int>(whole)) << length;
    }
  }
  // No character has four continuation bytes, so these are broken rather than cut off, and waiting
  // for more input wouldn't complete them.
  EXPECT_EQ(Utf8IncompleteTailLength("a\x80\x80\x80\x80"), 0u);
  EXPECT_EQ(Utf8IncompleteTailLength("a\xFF"), 0u);
  EXPECT_EQ(Utf8LastCharStart("aé"), 1);
  // With no lead byte in reach, the last byte counts as a character by itself.
  EXPECT_EQ(Utf8LastCharStart("a\x80\x80\x80\x80\x80\x80"), 6);
  EXPECT_EQ(Utf8LastCharStart(""), -1);
}

TEST(Text, StepsFromCharacterToCharacter) {
  const std::string text = "aé\x80😀";
  // Positions are bytes counted from 1. The stray byte is read as U+FFFD and moves on by one, so a
  // loop over broken text still ends.
  const struct {
    int position, next;
    char32_t code;
  } cases[] = {{1, 2, U'a'}, {2, 4, U'é'}, {4, 5, U'\uFFFD'}, {5, 9, U'😀'}};
  for (const auto& c : cases) {
    int length = 0;
    EXPECT_EQ(GetUtf32Char(text, c.position, length), c.code);
    EXPECT_EQ(c.position + length, c.next);
    EXPECT_EQ(NextCharIndex(text, c.position), c.next);
  }
  EXPECT_THROW(NextCharIndex(text, 0), EArgumentOutOfRangeException);
  try {
    NextCharIndex("abc", 5);
    FAIL();
  } catch (const EArgumentOutOfRangeException& error) {
    EXPECT_EQ(error.Message(), "String index out of range (5).  Must be >= 1 and <= 3");
  }
}

TEST(Text, FoldsTheLettersAToZAlone) {
  // The signs here are the direct neighbours of A to Z and a to z, which a range wrong by one
  // would change.
  EXPECT_EQ(UpperAscii("[az@`{] é"), "[AZ@`{] é");
  EXPECT_EQ(LowerAscii("[AZ@`{] É"), "[az@`{] É");
  EXPECT_TRUE(SameTextAscii("User ID", "uSER id"));
  EXPECT_FALSE(SameTextAscii("é", "É"));
  EXPECT_LT(CompareTextAscii("abc", "ABCD"), 0);
  EXPECT_GT(CompareTextAscii("_", "a"), 0);   // letters compare as capitals
  EXPECT_GT(CompareTextAscii("é", "zz"), 0);  // bytes compare without a sign
  EXPECT_EQ(CompareTextAscii("", ""), 0);
}

TEST(Text, TrimsBlanksAndControlsAtBothEnds) {
  EXPECT_EQ(Trim(" \t\r\n a b \x01"), "a b");
  EXPECT_EQ(Trim("  "), "");
  // The bytes of é are negative where char is signed, and a signed comparison with the blank would
  // trim them.
  EXPECT_EQ(Trim(" é "), "é");
}

}  // namespace
}  // namespace vornask
