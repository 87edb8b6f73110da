#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/Base64.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

std::vector<std::uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

TEST(Base64, GivesTheVectorsOfRfc4648) {
  const struct {
    const char *text, *base64, *base32;
  } cases[] = {{"", "", ""},
               {"f", "Zg==", "MY======"},
               {"fo", "Zm8=", "MZXQ===="},
               {"foo", "Zm9v", "MZXW6==="},
               {"foob", "Zm9vYg==", "MZXW6YQ="},
               {"fooba", "Zm9vYmE=", "MZXW6YTB"},
               {"foobar", "Zm9vYmFy", "MZXW6YTBOI======"}};
  for (const auto& c : cases) {
    EXPECT_EQ(TBase64::Encode(Bytes(c.text)), c.base64);
    EXPECT_EQ(TBase64::Decode(c.base64), Bytes(c.text));
    EXPECT_EQ(TBase32::Encode(Bytes(c.text)), c.base32);
    EXPECT_EQ(TBase32::Decode(c.base32), Bytes(c.text));
  }
  const std::vector<std::uint8_t> bytes = {0xFB, 0xFF};
  EXPECT_EQ(TBase64::Encode(bytes), "+/8=");
  EXPECT_EQ(EncodeBase64Url(bytes), "-_8");
}

TEST(Base64, DecodesWhatItCan) {
  EXPECT_EQ(TBase64::Decode("Zm9v\r\nYm\xFF Fy"), Bytes("foobar"));
  EXPECT_EQ(TBase64::Decode("Zm8"), Bytes("fo"));
  EXPECT_EQ(TBase64::Decode("Z"), Bytes(""));
  EXPECT_EQ(TBase64::Decode("Zm8=Zm9v"), Bytes("fo"));
  EXPECT_EQ(TBase32::Decode("mzxw6===MZXW6"), Bytes(""));
}

TEST(Base64, CodesStreamsOfAnyLength) {
  std::vector<std::uint8_t> bytes(200000);
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<std::uint8_t>(i * i >> 3);
  TMemoryStream source(bytes), text, back;
  TBase64::EncodeStream(source, text);
  const std::string expected = TBase64::Encode(bytes);
  EXPECT_TRUE(std::ranges::equal(expected, text.Bytes()));

  // A stretch without any character of the alphabet, longer than what is read at once.
  std::vector<std::uint8_t> spaced(100000, ' ');
  spaced.insert(spaced.end(), text.Bytes().begin(), text.Bytes().end());
  TMemoryStream spacedText(spaced);
  TBase64::DecodeStream(spacedText, back);
  EXPECT_TRUE(std::ranges::equal(bytes, back.Bytes()));
  EXPECT_THROW(TBase64::DecodeStream(back, back), Exception);
}

}  // namespace
}  // namespace vornask
