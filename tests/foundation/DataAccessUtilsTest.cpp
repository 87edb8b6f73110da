#include <gtest/gtest.h>

#include "foundation/DataAccessUtils.h"

namespace vornask {
namespace {

using namespace std::string_view_literals;

TEST(DataAccessUtils, CutsBlanksAndZerosAtTheEnd) {
  EXPECT_EQ(RightTrim("ab  \0 \0"sv), "ab");
  EXPECT_EQ(RightTrim(" a\t "sv), " a\t");
  EXPECT_EQ(RightTrim("    "sv), "");
  EXPECT_EQ(RightTrim(u"ж \0"sv), u"ж");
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

}  // namespace
}  // namespace vornask
