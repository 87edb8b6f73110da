#include <gtest/gtest.h>

#include "foundation/DataAccessUtils.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

using namespace std::string_view_literals;

TEST(DataAccessUtils, CutsBlanksAndZerosAtTheEnd) {
  EXPECT_EQ(RightTrimToStr("ab  \0 \0"sv), "ab");
  EXPECT_EQ(RightTrimToStr(" a\t "sv), " a\t");
  EXPECT_EQ(RightTrimToStr("    "sv), "");
  EXPECT_EQ(RightTrimToStr(u"ж \0"sv), u"ж");
  EXPECT_EQ(WideStrLen(u"ab\0c"), 2u);
  EXPECT_EQ(WideStrLen(nullptr), 0u);
}

TEST(DataAccessUtils, ComparesWholeTexts) {
  EXPECT_LT(AnsiBufCompare("a", "b"), 0);
  EXPECT_GT(AnsiBufCompare("ab", "a"), 0);
  EXPECT_EQ(AnsiBufCompare("é", "é"), 0);
  EXPECT_NE(AnsiBufCompare("a\0b"sv, "a\0c"sv), 0);
  EXPECT_LT(WideBufCompare(u"end", u"end 😀"), 0);
}

TEST(DataAccessUtils, IgnoresTheCaseOfEveryScript) {
  EXPECT_EQ(AnsiBufCompareText("Grüße ЖЯ", "gRÜßE жя"), 0);
  EXPECT_EQ(WideBufCompareText(u"Ärger", u"äRGER"), 0);
  EXPECT_LT(WideBufCompareText(u"a", u"B"), 0);
  EXPECT_NE(AnsiBufCompare("ж", "Ж"), 0);
  EXPECT_EQ(UpperText("é😀ж1"sv), "É😀Ж1");
}

TEST(DataAccessUtils, PutsADateAndATimeTogether) {
  EXPECT_EQ(EncodeDateTimeChecked({1899, 12, 29}, {12, 0, 0, 0}).Days, -1.5);
  TDateTime value;
  EXPECT_FALSE(TryEncodeDateTimeMs({1900, 2, 29}, {0, 0, 0, 0}, value));
  try {
    EncodeDateTimeChecked({2021, 5, 4}, {24, 0, 0, 0});
    FAIL();
  } catch (const EConvertError& error) {
    EXPECT_EQ(error.Message(), "Invalid argument to date encode");
  }
}

}  // namespace
}  // namespace vornask
