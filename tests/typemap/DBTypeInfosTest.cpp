/*
 * Registers four type descriptions and checks the lookups by code and by name, and the messages
 * for mapping rules that ask for a length or scale the type doesn't have. Check reduces the
 * optional error to its text, with an empty string for a rule that is fine.
 */
#include <gtest/gtest.h>

#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

// The two flags say whether a length and a scale may be given. Code 3012 appears twice on purpose,
// so four entries leave a count of 3.
constexpr TDBTypeInfo kInfos[] = {{3008, "Decimal", true, true},
                                  {3012, "Int32", false, false},
                                  {3017, "String", true, false},
                                  {3012, "Other", true, true}};

class DBTypeInfosTest : public testing::Test {
 protected:
  DBTypeInfosTest() { infos_.Add(kInfos); }

  std::string Check(std::uint16_t dbType, const TDBBounds& bounds, bool noFieldName = true) {
    const auto error = infos_.CheckTypeMapping(dbType, bounds, noFieldName);
    return error ? error->Message() : "";
  }

  TDBTypeInfos infos_;
};

TEST_F(DBTypeInfosTest, TheFirstRegistrationOfACodeWins) {
  EXPECT_EQ(infos_.Count(), 3);
  EXPECT_EQ(infos_.FindTypeInfo(3012)->Name, "Int32");
  EXPECT_EQ(infos_.FindTypeInfo(3016), nullptr);
  // Takes a position, not a code: 1 is Int32. Afterwards 3012 is gone altogether, so the second
  // entry wasn't kept in reserve, and the entry behind it is still found.
  infos_.Delete(1);
  EXPECT_EQ(infos_.FindTypeInfo(3012), nullptr);
  EXPECT_EQ(infos_.FindTypeInfo(3017)->Name, "String");
}

TEST_F(DBTypeInfosTest, FindsNamesWithinAProvidersBlock) {
  // Spaces around the name and its case don't matter. The second argument limits the search to the
  // block of codes that starts there, and 0 searches without a limit.
  EXPECT_EQ(infos_.FindTypeInfoByName(" decimal ", 3000)->Code, 3008);
  EXPECT_EQ(infos_.FindTypeInfoByName("DECIMAL", 0)->Code, 3008);
  EXPECT_EQ(infos_.FindTypeInfoByName("decimal", 2000), nullptr);
}

TEST_F(DBTypeInfosTest, SaysWhatAMappingRuleMayNotAskFor) {
  EXPECT_EQ(Check(0, {}), "Database type is not defined");
  EXPECT_EQ(Check(0, {}, false), "");
  EXPECT_EQ(Check(1234, {}), "Unsupported database type: 1234");
  EXPECT_EQ(Check(3008, {.LengthMax = 9, .ScaleMin = 0, .ScaleMax = 0}), "");
  EXPECT_EQ(Check(3012, {}), "");
  // A bound of 0 counts as given. Both are wrong here, and the length is reported first.
  EXPECT_EQ(Check(3012, {.LengthMin = 0, .ScaleMin = 0}),
            "Length can't be specified for the \"Int32\" database type");
  EXPECT_EQ(Check(3017, {.LengthMin = 0, .ScaleMax = 2}),
            "Scale can't be specified for the \"String\" database type");
}

}  // namespace
}  // namespace vornask
