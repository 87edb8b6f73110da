#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "HexLines.h"
#include "foundation/Charsets.h"
#include "foundation/Encoding.h"
#include "foundation/Hex.h"
#include "foundation/LocaleCodePage.h"

namespace vornask {
namespace {

TEST(Encoding, ReadsAndWritesCodePagesAsPythonAndIconvDo) {
  for (const auto& fields : test::ReadCases("encodings.txt")) {
    const Encoding& encoding = Encoding::GetEncoding(std::stoi(fields[0]));
    const std::string source = test::FromHex(fields[1]), text = test::FromHex(fields[2]);
    EXPECT_EQ(encoding.GetString(AsBytes(source)), text) << fields[0];
    EXPECT_EQ(BytesToHex(encoding.GetAnsiBytes(text)), fields[3]) << fields[0];
  }
}

TEST(Encoding, WhatAnEncodingLacksBecomesAQuestionMark) {
  const Encoding& western = Encoding::GetEncoding(1252);
  EXPECT_EQ(western.GetString(western.GetAnsiBytes("a€ж😀b")), "a€???b");
  const std::string word(1000, 'a');
  EXPECT_EQ(western.GetString(western.GetAnsiBytes(word + "ж" + word + "ж")),
            word + "?" + word + "?");
  const Encoding& ebcdic = Encoding::GetEncoding(500);
  EXPECT_EQ(ebcdic.GetString(ebcdic.GetWideBytes(u"aжb")), "a?b");
  const Encoding& japanese = Encoding::GetEncoding(932);
  EXPECT_EQ(japanese.GetString(AsBytes("a\x93\xFA\xFF\x93")), "a日??");
  EXPECT_EQ(Encoding::UTF8().GetWideString(AsBytes("\xC3\x28")), u"?(");
}

TEST(Encoding, ABadByteSpoilsNoOther) {  // as Python's codecs read them
  const Encoding& japanese = Encoding::GetEncoding(50220);
  EXPECT_EQ(japanese.GetString(AsBytes("a\x1B$BF|\xFFK\\8l\x1B(Bb")), "a日?本語b");
  const Encoding& korean = Encoding::GetEncoding(50225);
  EXPECT_EQ(korean.GetString(AsBytes("\x1B$)C\x0EGQ\xFF\x31\x39>n\x0F")), "한?국어");
}

TEST(Encoding, EveryUnicodeFormKeepsALastCharacterBeyondThePlane) {
  for (const int codePage : {1200, 1201, 12000, 12001, 54936, 65000, 65001}) {
    const Encoding& encoding = Encoding::GetEncoding(codePage);
    EXPECT_EQ(encoding.GetWideString(encoding.GetWideBytes(u"end 😀")), u"end 😀") << codePage;
    EXPECT_EQ(encoding.GetString(encoding.GetAnsiBytes("end 😀")), "end 😀") << codePage;
  }
}

TEST(Encoding, TakesAStretchOfBytes) {
  const TBytes bytes = {'a', 0xE6, 0xF6, 'b'};
  const Encoding& cyrillic = Encoding::GetEncoding(1251);
  EXPECT_EQ(cyrillic.GetStringRange(bytes, 1, 2), "жц");
  EXPECT_EQ(cyrillic.GetWideStringRange(bytes, 2, 100), u"цb");
  EXPECT_EQ(cyrillic.GetStringRange(bytes, 4, 1), "");
  EXPECT_EQ(cyrillic.GetStringRange(bytes, 9, 0), "");
  EXPECT_THROW(cyrillic.GetStringRange(bytes, 5, 1), EEncodingError);
  EXPECT_THROW(cyrillic.GetStringRange(bytes, -1, 1), EEncodingError);
  EXPECT_EQ(Encoding::Convert(cyrillic, Encoding::BigEndianUnicode(), bytes, 1, 1),
            (TBytes{0x04, 0x36}));
  EXPECT_EQ(Encoding::Convert(cyrillic, cyrillic, bytes, -1, 3), (TBytes{'a', 0xE6}));
  EXPECT_EQ(Encoding::Convert(cyrillic, cyrillic, bytes, 3, 100), TBytes{'b'});
  EXPECT_EQ(Encoding::Convert(cyrillic, cyrillic, bytes, 7, 1), TBytes{});
}

TEST(Encoding, WritesIntoTheCallersBytes) {
  TBytes target(6, '.');
  const Encoding& cyrillic = Encoding::GetEncoding(1251);
  EXPECT_EQ(cyrillic.GetAnsiBytesTo("aжцb", 2, 2, target, 1), 2u);
  EXPECT_EQ(Encoding::UTF8().GetWideBytesTo(u"aж", 2, 1, target, 4), 2u);
  EXPECT_EQ(target, (TBytes{'.', 0xE6, 0xF6, '.', 0xD0, 0xB6}));
  EXPECT_EQ(Encoding::UTF8().GetAnsiBytesTo("жb", 3, 1, target, 0), 1u);
  EXPECT_EQ(target[0], 'b');
  EXPECT_EQ(cyrillic.GetWideBytesTo(u"a", 9, 0, target, 9), 0u);

  const struct {
    int charIndex, charCount;
    std::size_t size;
    int byteIndex;
    const char* message;
  } cases[] = {{1, 1, 0, 0, "invalid destination array"},
               {1, 1, 2, 3, "invalid destination index [3]"},
               {1, 1, 2, -1, "invalid destination index [-1]"},
               {2, 3, 2, 0, "invalid count [3]"},
               {0, 1, 2, 0, "character index out of bounds [0]"},
               {1, 3, 2, 0, "Invalid buffer length"}};
  for (const auto& c : cases) {
    TBytes room(c.size);
    try {
      cyrillic.GetWideBytesTo(u"abc", c.charIndex, c.charCount, room, c.byteIndex);
      FAIL() << c.message;
    } catch (const EEncodingError& error) {
      EXPECT_EQ(error.Message(), c.message);
    }
  }
}

TEST(Encoding, AnyBytesAreSafeInEveryCharset) {
  std::mt19937 random(1);
  for (const auto& fields : test::ReadCases("encodings.txt")) {
    const Encoding& encoding = Encoding::GetEncoding(std::stoi(fields[0]));
    const std::string seed = test::FromHex(fields[1]);
    for (int round = 0; round < 50; ++round) {
      std::string bytes = seed.substr(0, random() % (seed.size() + 1));
      for (std::size_t i = random() % 8; i-- > 0;)
        bytes.insert(random() % (bytes.size() + 1), 1, static_cast<char>(random()));
      const std::u16string text = encoding.GetWideString(AsBytes(bytes));
      EXPECT_LE(text.size(), 2 * bytes.size());
      encoding.GetWideBytes(text);
      GetEncodingByName(bytes);
    }
  }
}

TEST(Encoding, KnowsWhereACharacterIsAByte) {
  for (const int codePage : {437, 1252, 20866, 28605, 500})
    EXPECT_TRUE(Encoding::GetEncoding(codePage).IsSingleByte()) << codePage;
  for (const int codePage : {932, 1200, 12000, 50220, 54936, 65000, 65001})
    EXPECT_FALSE(Encoding::GetEncoding(codePage).IsSingleByte()) << codePage;
}

TEST(Encoding, ConvertsLongTextsWhole) {
  std::string text;
  for (int i = 0; i < 5000; ++i) text += "ж€";
  const Encoding& cyrillic = Encoding::GetEncoding(1251);
  const TBytes bytes = cyrillic.GetAnsiBytes(text);
  EXPECT_EQ(bytes.size(), 10000u);
  EXPECT_EQ(cyrillic.GetString(bytes), text);
  EXPECT_EQ(Encoding::Convert(cyrillic, Encoding::UTF8(), bytes),
            Encoding::UTF8().GetAnsiBytes(text));
}

TEST(Encoding, Utf8BytesPassUnread) {
  const TBytes broken = {'a', 0xFF, 0};
  EXPECT_EQ(Encoding::UTF8().GetAnsiBytes(Encoding::UTF8().GetString(broken)), broken);
  EXPECT_EQ(Encoding::Convert(Encoding::Default(), Encoding::GetEncoding(65001), broken), broken);
}

TEST(Encoding, AnUnknownCodePageFailsWhenUsed) {
  const Encoding& unknown = Encoding::GetEncoding(57002);
  EXPECT_EQ(&unknown, &Encoding::GetEncoding(57002));
  EXPECT_THROW(unknown.GetString(TBytes{1}), EEncodingError);
  EXPECT_THROW(unknown.GetAnsiBytes("a"), EEncodingError);
}

TEST(Encoding, TheLanguageChoosesTheAnsiCodePage) {
  const struct {
    const char* lang;
    int codePage;
  } cases[] = {
      {"en_US", 1252}, {"de_DE.UTF-8", 1252},  {"pl_PL", 1250}, {"ru_RU.UTF-8", 1251},
      {"RU", 1251},    {"ja_JP.eucJP", 932},   {"zh_TW", 950},  {"zh_CN.UTF-8", 936},
      {"zu_ZA", 1252}, {"zh_TW@radical", 950}, {"", 1252},      {".UTF-8", 1252},
      {"C", 1252},
  };
  for (const auto& [lang, codePage] : cases) EXPECT_EQ(CodePageOfLanguage(lang), codePage) << lang;
  EXPECT_EQ(AnsiToUtf8(Utf8ToAnsi("any language has these")), "any language has these");
}

TEST(Encoding, TheUsersLanguageIsThatOfTheEnvironment) {
  const char* const lang = std::getenv("LANG");
  const std::string own = lang ? lang : "";
  setenv("LANG", "ru_RU.UTF-8", 1);
  EXPECT_EQ(GetLocaleName(), "ru_RU.utf8");
  EXPECT_EQ(GetLocaleCodePage(), 1251);
  unsetenv("LANG");
  EXPECT_EQ(GetLocaleName(), "en_US");
  EXPECT_EQ(GetLocaleCodePage(), 1252);
  if (lang) setenv("LANG", own.c_str(), 1);
}

}  // namespace
}  // namespace vornask
