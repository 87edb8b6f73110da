#include <gtest/gtest.h>

#include <string_view>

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
