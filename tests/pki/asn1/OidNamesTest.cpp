/*
 * Looks names up by identifier and identifiers by name; the second direction ignores case, since
 * "cn" finds what is listed as "CN".
 */
#include <gtest/gtest.h>

#include "pki/asn1/OidNames.h"

namespace vornask {
namespace {

TEST(OidNames, AreFoundBothWays) {
  EXPECT_EQ(OidToName("2.5.4.3"), "CN");
  EXPECT_EQ(OidToName("2.5.4.99"), "");
  EXPECT_EQ(NameToOid("cn"), "2.5.4.3");
  EXPECT_EQ(NameToOid("Basic Constraints"), "2.5.29.10");  // the first of three
  EXPECT_EQ(NameToOid(""), "");
}

}  // namespace
}  // namespace vornask
