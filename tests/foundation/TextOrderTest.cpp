/*
 * Checks how texts are compared: as a whole, without regard to case, and in the order of the
 * user's language. The last test builds a Swedish locale in a temporary folder, names it in the
 * environment and lets a child process sort texts by it. The child prints them to stderr and
 * reports by its exit code whether the locale was in use.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <string>
#include <vector>

#include "foundation/Text.h"
#include "foundation/TextOrder.h"

namespace vornask {
namespace {

using namespace std::string_view_literals;

TEST(TextOrder, ComparesWholeTexts) {
  EXPECT_LT(AnsiBufCompare("a", "b"), 0);
  EXPECT_GT(AnsiBufCompare("ab", "a"), 0);
  EXPECT_EQ(AnsiBufCompare("é", "é"), 0);
  // The sv suffix keeps the length; a plain literal would end at the zero and both would be equal.
  EXPECT_NE(AnsiBufCompare("a\0b"sv, "a\0c"sv), 0);
  EXPECT_LT(WideBufCompare(u"end", u"end 😀"), 0);
}

TEST(TextOrder, IgnoresTheCaseOfEveryScript) {
  EXPECT_EQ(AnsiBufCompareText("Grüße ЖЯ", "gRÜßE жя"), 0);
  EXPECT_EQ(WideBufCompareText(u"Ärger", u"äRGER"), 0);
  // By code alone "B" would come before "a".
  EXPECT_LT(WideBufCompareText(u"a", u"B"), 0);
  EXPECT_NE(AnsiBufCompare("ж", "Ж"), 0);
  EXPECT_EQ(UpperText("é😀ж1"sv), "É😀Ж1");
}

// The language is fixed when the first texts are compared: another one takes a process of its own.
TEST(TextOrderDeathTest, OrdersTextsByTheUsersLanguage) {
  // This style starts the program anew, so the child runs this test from the top and inherits the
  // environment set below.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // The child computes another name from its own process number, but finds the locale through
  // LOCPATH.
  const std::string folder = testing::TempDir() + "vornask_locale_" + std::to_string(::getpid());
  const char* language = std::getenv("LC_ALL");
  const bool isChild = language && language == "letters"sv;
  if (!isChild) {
    std::filesystem::create_directory(folder);
    const std::string command = "localedef -c -i sv_SE -f UTF-8 " + folder + "/letters";
    if (std::system((command + " 2>/dev/null").c_str()) != 0) {
      std::filesystem::remove_all(folder);
      GTEST_SKIP() << "this system can't make a locale";
    }
    ::setenv("LOCPATH", folder.c_str(), 1);
    ::setenv("LC_ALL", "letters", 1);
  }
  const auto printOrders = [] {
    std::vector<std::string> texts = {"öl", "Zebra", "ab", "a", "ärlig", "a b", "zebra", "år", "A"};
    const auto print = [&] {
      for (const std::string& text : texts) std::cerr << text << ", ";
      // The second sort starts from the reversed order, so it can't pass by doing nothing.
      std::ranges::reverse(texts);
    };
    std::ranges::sort(texts, [](auto& a, auto& b) { return AnsiBufCompare(a, b) < 0; });
    print();
    std::ranges::sort(texts, {}, [](auto& text) { return TextOrderKey(Utf8ToUtf16(text), false); });
    print();
    // No search for leaks: the C library itself never frees what it reads from LOCPATH.
    std::_Exit(IsTextOrderOfBytes());
  };
  // Swedish puts å, ä and ö after z. The order is expected twice, from the comparison and from the
  // sort keys, and exit code 0 means the order wasn't that of plain bytes.
  const std::string order = "a, A, a b, ab, zebra, Zebra, år, ärlig, öl, ";
  EXPECT_EXIT(printOrders(), testing::ExitedWithCode(0), order + order);
  if (isChild) return;
  ::unsetenv("LOCPATH");
  ::unsetenv("LC_ALL");
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace vornask
