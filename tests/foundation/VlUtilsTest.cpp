#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "foundation/Charsets.h"
#include "foundation/Exceptions.h"
#include "foundation/VlUtils.h"

namespace vornask {
namespace {

using TParts = std::vector<std::string>;

TEST(VlUtils, SplitsWithoutEmptyParts) {
  EXPECT_EQ(SplitString(" A\t,,B, ", ',', true), (TParts{"A", "B"}));
  EXPECT_EQ(SplitString(" A ,,B", ',', false), (TParts{" A ", "B"}));
  EXPECT_EQ(SplitString("", ',', true), TParts{});
}

TEST(VlUtils, QuotesAndUnquotes) {
  EXPECT_EQ(UnquoteString("\"ab\"cd"), "ab");
  EXPECT_EQ(UnquoteString("\"ab"), "ab");
  EXPECT_EQ(UnquoteString("ab\"c\""), "ab\"c\"");
  EXPECT_EQ(EnsureAngleBrackets("a>"), "<a>");
  EXPECT_EQ(EnsureAngleBrackets(""), "");
  EXPECT_EQ(PercentEncode("a b~\xFF/"), "a%20b~%FF%2F");
}

TEST(VlUtils, KnowsCharsetsByAllTheirNames) {
  const struct {
    const char* name;
    int codePage;
  } cases[] = {{"utf-8", 65001},    {"latin1", 28591},   {"Windows-1252", 1252},
               {"csShiftJIS", 932}, {"US-ASCII", 20127}, {"ibm737", 737},
               {"latin", 65001},    {"", 65001},         {"latin1 l1", 65001}};
  for (const auto& c : cases) EXPECT_EQ(CodePageOfCharset(c.name), c.codePage) << c.name;
  EXPECT_EQ(GetEncodingByName("latin1").GetAnsiBytes("\xC3\xA9"), TBytes{0xE9});
  EXPECT_EQ(&GetEncodingByName("no charset"), &Encoding::Default());
}

TEST(VlUtils, CreatesTemporaryFilesForTheUserAlone) {
  const std::string first = CreateTempFileName(), second = CreateTempFileName();
  EXPECT_NE(first, second);
  struct stat info {};
  ASSERT_EQ(stat(first.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  std::filesystem::remove(first);
  std::filesystem::remove(second);
  EXPECT_THROW(CreateTempFileName("/nowhere"), EStreamError);
}

}  // namespace
}  // namespace vornask
