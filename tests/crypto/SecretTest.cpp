/*
 * Checks that EqualSecrets notices a difference in the last byte and in the length, and takes two
 * empty inputs as equal.
 */
#include <gtest/gtest.h>

#include "crypto/Secret.h"

namespace vornask {
namespace {

TEST(EqualSecrets, ComparesAllBytes) {
  const TBytes secret = {1, 2, 3};
  EXPECT_TRUE(EqualSecrets(secret, TBytes{1, 2, 3}));
  EXPECT_FALSE(EqualSecrets(secret, TBytes{1, 2, 4}));
  EXPECT_FALSE(EqualSecrets(secret, TBytes{1, 2}));
  EXPECT_TRUE(EqualSecrets({}, {}));
}

}  // namespace
}  // namespace vornask
