#include <gtest/gtest.h>

#include "foundation/Guid.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

TEST(Guid, LiesInMemoryAndReadsAsInPython) {
  // Python: u = uuid.uuid5(uuid.NAMESPACE_DNS, name); str(u), u.bytes_le.hex()
  const struct {
    const char* text;
    const char* bytes;
  } cases[] = {
      {"4f3f2898-69e3-5a0d-820a-c4e87987dbce", "98283f4fe3690d5a820ac4e87987dbce"},
      {"3f10dbe8-4cbd-5e31-9b1f-af0cb9dda9cf", "e8db103fbd4c315e9b1faf0cb9dda9cf"},
      {"aad03681-8b63-5304-89e0-8ca8f49461b5", "8136d0aa638b045389e08ca8f49461b5"},
  };
  for (const auto& [text, bytes] : cases) {
    TGUID guid;
    ASSERT_TRUE(TryStrToGUID("{" + std::string(text) + "}", guid)) << text;
    EXPECT_EQ(BytesToHex({reinterpret_cast<const std::uint8_t*>(&guid), sizeof guid}), bytes);
    EXPECT_EQ(LowerAscii(GuidToStr(guid, false)), text);
    EXPECT_EQ(LowerAscii(GuidToStr(guid)), "{" + std::string(text) + "}");
  }
}

TEST(Guid, AcceptsTheBracedFormOnly) {
  const TGUID before{1, 2, 3, {4}};
  for (const char* text :
       {"", "0A0B0C0D-0102-0304-0506-0708090A0B0C", "{0A0B0C0D-0102-0304-0506-0708090A0B0C",
        "{0A0B0C0D-0102-0304-0506-0708090A0B0G}", "{0A0B0C0D+0102-0304-0506-0708090A0B0C}",
        "{0A0B0C0D-0102-0304-0506-0708090A0B0C} "}) {
    TGUID guid = before;
    EXPECT_FALSE(TryStrToGUID(text, guid)) << text;
    EXPECT_EQ(guid, before);
  }
  TGUID guid;
  EXPECT_TRUE(TryStrToGUID("{0a0b0c0d-0102-0304-0506-0708090a0B0C}", guid));
  EXPECT_EQ(GuidToStr(guid), "{0A0B0C0D-0102-0304-0506-0708090A0B0C}");
}

}  // namespace
}  // namespace vornask
