#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "foundation/Exceptions.h"
#include "foundation/Mask.h"

namespace vornask {
namespace {

std::string ErrorOf(const std::string& mask) {
  try {
    TVlMask compiled(mask);
  } catch (const Exception& error) {
    return error.Message();
  }
  return {};
}

TEST(Mask, MatchesWhatPythonsFnmatchMatches) {
  std::ifstream file(TEST_DATA "/masks.txt");
  std::string mask, text;
  int count = 0;
  for (bool matches = false; file >> mask >> text >> matches; ++count)
    EXPECT_EQ(MatchesMask(text, mask), matches) << mask << " " << text;
  EXPECT_EQ(count, 2000);
}

TEST(Mask, IgnoresCaseAndTakesSetsAsWritten) {
  const struct {
    const char *mask, *text;
    bool matches;
  } cases[] = {{"*", "", true},          {"", "", true},        {"", "a", false},
               {"a*c", "ABC", true},     {"*?", "", true},      {"[a-c]x", "Bx", true},
               {"[!a]", "", false},      {"[!a]", "A", false},  {"[a-c-e]", "d", true},
               {"www.*", "WWW.x", true}, {"a]!-", "A]!-", true}};
  for (const auto& c : cases) EXPECT_EQ(MatchesMask(c.text, c.mask), c.matches) << c.mask;
}

TEST(Mask, NamesThePlaceOfAMistake) {
  EXPECT_EQ(ErrorOf("a[]"), "'a[]' is an invalid mask at (3)");
  EXPECT_EQ(ErrorOf("[!]"), "'[!]' is an invalid mask at (3)");
  EXPECT_EQ(ErrorOf("[-a]"), "'[-a]' is an invalid mask at (2)");
  EXPECT_EQ(ErrorOf("[abc"), "'[abc' is an invalid mask at (5)");
  std::string stars;
  for (int i = 0; i < 30; ++i) stars += "*a";
  EXPECT_EQ(ErrorOf(stars), "");
  EXPECT_NE(ErrorOf(stars + "*"), "");
}

TEST(Mask, AnswersAtOnceHoweverManyStars) {
  std::string mask;
  for (int i = 0; i < 30; ++i) mask += "*a";
  EXPECT_FALSE(MatchesMask(std::string(100000, 'a') + "b", mask));
}

}  // namespace
}  // namespace vornask
