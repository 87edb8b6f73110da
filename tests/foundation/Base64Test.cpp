#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "foundation/Base64.h"
#include "foundation/Exceptions.h"
#include "foundation/Hex.h"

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

TEST(Base64, HasTheAlphabetsThatPythonHas) {
  // base64.b64decode(text).hex(), base64.b32decode(text).hex()
  const std::string text64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  const std::string text32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
  const TBytes bytes64 = HexToBytes(
      "00108310518720928b30d38f41149351559761969b71d79f8218a39259a7a29aabb2dbafc31cb3d35db7e39ebbf3"
      "dfbf");
  const TBytes bytes32 = HexToBytes("00443214c74254b635cf84653a56d7c675be77df");
  EXPECT_EQ(TBase64::Decode(text64), bytes64);
  EXPECT_EQ(TBase64::Encode(bytes64), text64);
  EXPECT_EQ(TBase32::Decode(text32), bytes32);
  EXPECT_EQ(TBase32::Encode(bytes32), text32);
}

TEST(Base64, DecodesWhatItCan) {
  EXPECT_EQ(TBase64::Decode("Zm9v\r\nYm\xFF Fy"), Bytes("foobar"));
  EXPECT_EQ(TBase64::Decode("Zm8"), Bytes("fo"));
  EXPECT_EQ(TBase64::Decode("Z"), Bytes(""));
  EXPECT_EQ(TBase64::Decode("Zm8=Zm9v"), Bytes("fo"));
  EXPECT_EQ(TBase32::Decode("mzxw6===MZXW6"), Bytes(""));
  EXPECT_EQ(TBase64::DecodeRange("xxZm9vxx", 2, 4), Bytes("foo"));
  EXPECT_EQ(TBase64::EncodeRange(Bytes("xfoox"), 1, 3), "Zm9v");
  EXPECT_THROW(TBase64::DecodeRange("Zm9v", 1, 4), ERangeError);
}

TEST(Base64, AnyTextIsSafeWhereverItIsCut) {
  std::mt19937 random(1);
  for (int round = 0; round < 20000; ++round) {
    std::string text(random() % 40, '\0');
    for (char& c : text) c = static_cast<char>(random() % 4 ? "Zm9v+/ \n"[random() % 8] : random());
    const std::size_t cut = random() % (text.size() + 1);
    std::vector<std::uint8_t> pieces;
    TBase64Decoder decoder;
    decoder.Decode(std::string_view(text).substr(0, cut), pieces);
    decoder.Decode(std::string_view(text).substr(cut), pieces);
    ASSERT_EQ(pieces, TBase64::Decode(text));
    EXPECT_EQ(TBase64::Decode(TBase64::Encode(pieces)), pieces);
    TBase32::Decode(text);
  }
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
