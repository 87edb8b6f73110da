#include <gtest/gtest.h>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

TEST(Format, FillsPlaceholdersFromLeftToRight) {
  EXPECT_EQ(Format("%s has %d of %d%%", "a", 5, std::int64_t{-7}), "a has 5 of -7%");
  EXPECT_EQ(Format("no placeholder", 1), "no placeholder");
  EXPECT_EQ(Format("%d($%X), %X", 111, 111, -1), "111($6F), FFFFFFFF");
}

TEST(Format, NeverReadsAnArgumentAsAPattern) {
  EXPECT_EQ(Format("\"%s\" %s", "100%s %% %n", "x"), "\"100%s %% %n\" x");
}

TEST(Format, KeepsAPlaceholderWithoutArgument) {
  EXPECT_EQ(Format("%s and %s, %x %", "one"), "one and %s, %x %");
}

TEST(Exceptions, ABrokenPreconditionThrowsAndNamesItsPlace) {
  EXPECT_NO_THROW(Assert(true));
  try {
    Assert(false, "Index");
    FAIL();
  } catch (const EAssertionFailed& error) {
    EXPECT_TRUE(error.Message().starts_with("Index (FormatTest.cpp, line ")) << error.Message();
  }
}

}  // namespace
}  // namespace vornask
