/*
 * Checks the encoding and decoding of header text as words of the form =?charset?encoding?text?=.
 * Exact strings pin down single rules, round trips show that nothing is lost, and Python serves as
 * an outside reader of what the encoder writes.
 */
#include <gtest/gtest.h>

#include <cstdio>

#include "foundation/Hex.h"
#include "http/mime/HeaderWords.h"

namespace vornask {
namespace {

// The literal is split because a hex escape takes in all hex digits that follow, and the "e" and
// "d" would belong to it.
constexpr std::string_view kGerman =
    "Gr\xC3\xBC\xC3\x9F"
    "e an alle \xC3\x84nderungen aus dem S\xC3\xBC"
    "den des Landes, und noch ein wenig mehr Text";

TEST(HeaderWords, LeavesPlainTextAlone) {
  EXPECT_EQ(EncodeHeaderWords("hello  world", "", 'B', "UTF-8"), "hello  world");
  // None of these is a whole word: the last has an end, but X is neither B nor Q.
  EXPECT_EQ(DecodeHeaderWords("hello =? world =?x?= =?utf-8?X?YQ==?="),
            "hello =? world =?x?= =?utf-8?X?YQ==?=");
}

TEST(HeaderWords, EncodesNeighboursTogether) {
  // Readers drop the blank between two encoded words, so the blank between the accented letters
  // has to go inside one word.
  EXPECT_EQ(EncodeHeaderWords("a \xC3\xA9 \xC3\xA8 b", "", 'B', "UTF-8"),
            "a =?UTF-8?B?w6kgw6g=?= b");
  EXPECT_EQ(EncodeHeaderWords("a \xC3\xA9 \xC3\xA8 b", "", 'Q', "ISO-8859-1"),
            "a =?ISO-8859-1?Q?=E9_=E8?= b");
  // Each word stands for itself: it has the escape sequences of its charset, and whole characters.
  EXPECT_EQ(EncodeHeaderWords("\xED\x95\x9C a \xEA\xB5\xAD", "", 'Q', "ISO-2022-KR"),
            "=?ISO-2022-KR?B?GyQpQw5HUQ8=?= a =?ISO-2022-KR?B?GyQpQw4xOQ8=?=");
  const std::string literal = "not =?UTF-8?B?YQ==?= encoded";
  // Text that already looks like an encoded word must be encoded itself, or reading would turn it
  // into something else.
  EXPECT_EQ(DecodeHeaderWords(EncodeHeaderWords(literal, "", 'Q', "UTF-8")), literal);
}

// By Python's email.header.Header
TEST(HeaderWords, ReadsWhatMailersWrite) {
  EXPECT_EQ(
      DecodeHeaderWords("=?utf-8?q?Gr=C3=BC=C3=9Fe_an_alle_=C3=84nderungen_aus_dem_S=C3=BCden_"
                        "des_Lan?=\r\n =?utf-8?q?des=2C_und_noch_ein_wenig_mehr_Text?="),
      kGerman);
  // The language after the asterisk is ignored. The blank between the two words goes, the one
  // before "(x)" stays.
  EXPECT_EQ(DecodeHeaderWords("Re: =?ISO-8859-1?B?6Q==?= =?iso-8859-1*fr?Q?=E8?= (x)"),
            "Re: \xC3\xA9\xC3\xA8 (x)");
  // Cut within a character
  EXPECT_EQ(DecodeHeaderWords("=?shift_jis?Q?=93?=\r\n =?Shift_JIS?B?+g==?= =?utf-8?Q?x?="),
            "\xE6\x97\xA5x");
}

TEST(HeaderWords, BeginningsWithoutEndTakeNoLongerThanOtherText) {
  // The shortest one gives 100,000 beginnings. Searching from each to the end of the header would
  // take some ten thousand million steps.
  for (const std::string_view beginning : {"=?a?B? ", "=?a?X?x", "=?"}) {
    std::string header;
    while (header.size() < 200'000) header += beginning;
    EXPECT_EQ(DecodeHeaderWords(header), header);
  }
}

TEST(HeaderWords, PythonReadsWhatWeWrite) {
  // What a mailer shows, and the longest word: RFC 2047 allows 75 characters.
  const std::string program =
      "python3 -c 'from email.header import decode_header, make_header\n"
      "import sys\n"
      "text = bytes.fromhex(sys.argv[1]).decode()\n"
      "print(str(make_header(decode_header(text))).encode().hex(), max(map(len, text.split())))' ";
  std::string text = "\xE6\x9C\xAC";
  for (int i = 0; i < 20; ++i) text += " a\xE6\x97\xA5\xE6\x9C\xAC";
  for (const auto& [encoding, charset] :
       {std::pair('B', "UTF-8"), {'Q', "UTF-8"}, {'B', "ISO-2022-JP"}, {'Q', "Shift_JIS"}}) {
    const std::string encoded = EncodeHeaderWords(text, "", encoding, charset);
    // Hex needs no quoting in the shell, and the answer comes back the same way.
    const std::string command = program + BytesToHex(AsBytes(encoded));
    const std::unique_ptr<FILE, int (*)(FILE*)> output(::popen(command.c_str(), "r"), ::pclose);
    char hex[1000] = {};
    int longest = 0;
    // If Python is missing or fails, nothing can be read and the test stops here. The 326 hex
    // digits of the text fit the buffer.
    ASSERT_EQ(std::fscanf(output.get(), "%999s %d", hex, &longest), 2) << encoded;
    EXPECT_EQ(hex, BytesToHex(AsBytes(text))) << encoded;
    EXPECT_LE(longest, 75) << encoded;
    EXPECT_EQ(DecodeHeaderWords(encoded), text) << encoded;
  }
}

}  // namespace
}  // namespace vornask
