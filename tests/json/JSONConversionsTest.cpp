/*
 * Checks the helpers that add or strip the quotes around a text and the one that reads object ids.
 * Quoting works on the outer characters alone and escapes nothing, so its result isn't necessarily
 * valid JSON.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONConversions.h"

namespace vornask {
namespace {

TEST(JSONConversions, PutQuotesAroundTextsThatHaveNone) {
  const struct {
    std::string_view Plain, Quoted;
  } kCases[] = {{"a", "\"a\""}, {"", "\"\""}, {"a\"b", "\"a\"b\""}};
  for (const auto& [plain, quoted] : kCases) {
    EXPECT_EQ(TJSONConversions::QuoteString(plain), quoted);
    // Quoting twice must not add a second pair, and stripping a bare text must leave it alone.
    EXPECT_EQ(TJSONConversions::QuoteString(quoted), quoted);
    EXPECT_EQ(TJSONConversions::UnquoteString(quoted), plain);
    EXPECT_EQ(TJSONConversions::UnquoteString(plain), plain);
  }
  // A single quote can't be both the opening and the closing one, so it counts as bare text.
  EXPECT_FALSE(TJSONConversions::IsQuotedString("\""));
  EXPECT_EQ(TJSONConversions::QuoteString("\""), "\"\"\"");
}

TEST(JSONConversions, ReadObjectIds) {
  for (const char* text :
       {"000102030405060708090a0B", R"({ "$oid" : "00010203 04050607 08090A0B" })"})
    EXPECT_EQ(BinToHex(TJSONConversions::ObjectIdFromString(text)), "000102030405060708090A0B")
        << text;
  // Exactly 24 digits are needed, and these have 0, 23 and 25. The last has the right length, but
  // its "-1" must not pass for a signed number.
  for (const char* text : {"", "000102030405060708090a0", "000102030405060708090a0b0",
                           "000102030405060708090a0g", "000102030405060708090a-1"})
    EXPECT_THROW(TJSONConversions::ObjectIdFromString(text), JSONException) << text;
}

}  // namespace
}  // namespace vornask
