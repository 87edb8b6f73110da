#include <gtest/gtest.h>

#include "HexLines.h"
#include "foundation/Encoding.h"
#include "foundation/Hex.h"
#include "foundation/LocaleCodePage.h"

namespace vornask {
namespace {

TEST(Encoding, ReadsAndWritesCodePagesAsPythonDoes) {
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
  const Encoding& ebcdic = Encoding::GetEncoding(500);
  EXPECT_EQ(ebcdic.GetString(ebcdic.GetWideBytes(u"aжb")), "a?b");
  const Encoding& japanese = Encoding::GetEncoding(932);
  EXPECT_EQ(japanese.GetString(AsBytes("a\x93\xFA\xFF\x93")), "a日??");
  EXPECT_EQ(Encoding::UTF8().GetWideString(AsBytes("\xC3\x28")), u"?(");
}

TEST(Encoding, EveryUnicodeFormKeepsALastCharacterBeyondThePlane) {
  for (const int codePage : {1200, 1201, 12000, 12001, 54936, 65000, 65001}) {
    const Encoding& encoding = Encoding::GetEncoding(codePage);
    EXPECT_EQ(encoding.GetWideString(encoding.GetWideBytes(u"end 😀")), u"end 😀") << codePage;
    EXPECT_EQ(encoding.GetString(encoding.GetAnsiBytes("end 😀")), "end 😀") << codePage;
  }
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
}

}  // namespace
}  // namespace vornask
