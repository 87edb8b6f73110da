#include <gtest/gtest.h>

#include <string>

#include "foundation/Handler.h"

namespace vornask {
namespace {

TEST(HandlerTest, MayReplaceItselfWhileItRuns) {
  THandler<std::string()> handler;
  handler = [&handler, name = std::string("a name too long for the string itself")] {
    handler = [] { return std::string("the next one"); };
    return name;
  };
  EXPECT_EQ(handler(), "a name too long for the string itself");
  EXPECT_EQ(handler(), "the next one");
}

TEST(HandlerTest, CopiesAreOneThatRemembersWhatItCounted) {
  const THandler<int()> handler = [count = 0]() mutable { return ++count; };
  const THandler<int()> copy = handler;
  EXPECT_EQ(handler(), 1);
  EXPECT_EQ(copy(), 2);
}

TEST(HandlerTest, DoesNothingWhenEmpty) {
  const THandler<int()> handler = std::function<int()>();
  EXPECT_FALSE(handler);
  EXPECT_EQ(handler(), 0);
}

}  // namespace
}  // namespace vornask
