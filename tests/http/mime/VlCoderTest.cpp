/*
 * Runs the binary-to-text coders through their common interface, both in memory and over streams.
 * One table-driven test sends the same bytes through each coder and back; the others compare with
 * fixed texts, feed data in pieces, change the alphabet and check the errors for damaged input.
 */
#include <gtest/gtest.h>

#include "foundation/OperationExceptions.h"
#include "http/mime/Base64Coders.h"
#include "http/mime/BinHexCoder.h"
#include "http/mime/QuotedPrintable.h"
#include "http/mime/UUCoders.h"

namespace vornask {
namespace {

TBytes EveryByte(std::size_t count) {
  TBytes bytes(count);
  // Steps of 7 reach all 256 values before one repeats, and i / 256 shifts each further block by
  // one: byte 0 is 0, byte 256 is 1. A lost or swapped block therefore shows.
  for (std::size_t i = 0; i < count; ++i) bytes[i] = static_cast<std::uint8_t>(i * 7 + i / 256);
  return bytes;
}

// Sets the name and mode for all coders alike, since BinHex refuses to encode without a name. The
// mode is the decimal number 644, whose digits appear in the "begin" line.
template <class Coder>
std::unique_ptr<TVlCoder> Make() {
  auto coder = std::make_unique<Coder>();
  coder->FileName = "file.txt";
  coder->FileMode = 644;
  return coder;
}

const struct {
  const char* Name;
  std::unique_ptr<TVlCoder> (*Make)();
} kCoders[] = {
    {"Base64", Make<TVlBase64Coder>},  {"MIME", Make<TVlCoderMIME>},
    {"UUE", Make<TVlCoderUUE>},        {"XXE", Make<TVlCoderXXE>},
    {"BinHex", Make<TVlBinHex4Coder>}, {"QuotedPrintable", Make<TVlCoderQuotedPrintable>},
};

TEST(VlCoder, EachGivesBackWhatItGot) {
  for (const auto& [name, make] : kCoders) {
    // One coder serves all sizes, so anything left over from one run would spoil the next.
    const auto coder = make();
    // 1 to 3 cover the incomplete groups, 45 bytes fill a UUE line, and 57 bytes make 76 Base64
    // characters, with 58 just beyond.
    for (const std::size_t size : {0, 1, 2, 3, 45, 57, 58, 1000, 200'000}) {
      const TBytes bytes = EveryByte(size);
      EXPECT_EQ(coder->Decode(coder->Encode(bytes)), bytes) << name << ' ' << size;

      TMemoryStream input(bytes), encoded, decoded;
      std::int64_t reported = 0;
      coder->OnProgress = [&](std::int64_t, std::int64_t done) { reported = done; };
      coder->EncodeStream(input, encoded);
      // Looked at before decoding, which may report progress of its own.
      EXPECT_EQ(reported, static_cast<std::int64_t>(size));
      // Writing left the position at the end, where there is nothing to decode.
      encoded.Seek(0, TSeekOrigin::soBeginning);
      coder->DecodeStream(encoded, decoded);
      EXPECT_TRUE(std::ranges::equal(decoded.Bytes(), bytes)) << name << ' ' << size;
    }
  }
}

// Written by Python's base64, binascii and quopri modules, and by sharutils and macutils.
TEST(VlCoder, ReadsWhatOtherProgramsWrite) {
  // Padding ends a piece but not the text, while an empty line does end it, so the third piece is
  // not read.
  EXPECT_EQ(TVlCoderMIME().DecodeString("SGVsbG8=\nd29ybGQ=\n\nSGVsbG8="), "Helloworld");
  // What follows the padding on the same line is skipped, and reading goes on with the next line.
  EXPECT_EQ(TVlCoderMIME().DecodeString("SGVsbG8=SGVs\r\nd29ybGQ="), "Helloworld");
  // This coder passes over line breaks but stops at the first padding.
  EXPECT_EQ(TVlBase64Coder().DecodeString("SGV\r\nsbG8=SGVsbG8="), "Hello");
  EXPECT_EQ(TVlCoderUUE().DecodeString("begin 644 cat\n#0V%T\n`\nend\n"), "Cat");
  // Blanks stand for zero here as the backquote does above. "#" is 35, and less 32 that gives 3
  // bytes.
  EXPECT_EQ(TVlCoderUUE().DecodeString("begin 644 zero\n#    \n \nend\n"), std::string(3, '\0'));
  // The blanks at the end of its lines are gone.
  EXPECT_EQ(TVlCoderUUE().DecodeString("begin 644 zeros\n&80\n&80\n\nend\n"),
            std::string("a\0\0\0\0\0a\0\0\0\0\0", 12));
  // "=" at the end of a line joins it to the next, and "=4z" is no escape and stays as it is.
  EXPECT_EQ(TVlCoderQuotedPrintable().DecodeString("a=3Db =\nc=20\r\nd=4z"), "a=b c \r\nd=4z");
  TVlBinHex4Coder binHex;
  // BinHex marks runs of equal bytes with 0x90, so the text has both a long run and that byte
  // itself.
  const std::string text = "hello aaaaaaaaaa \x90\x90 world\x01\n";
  EXPECT_EQ(
      binHex.DecodeString("(This file must be converted; you knew that already.)\n\n"
                          ":\"@BZG(Kd!&4&@&40380\"!*!&'`!!!!!8i'KPE'a[)''3#L#3!*!!)(G[FQaN!3U\n"
                          "bA!!!:\n"),
      text);
}

TEST(VlCoder, WritesThePublishedForms) {
  const auto encode = [](TVlCoder&& coder, std::string_view text) {
    coder.FileName = "cat";
    coder.FileMode = 644;
    return coder.EncodeString(text);
  };
  EXPECT_EQ(encode(TVlBase64Coder(), "Hello"), "SGVsbG8=");
  EXPECT_EQ(encode(TVlCoderUUE(), "Cat"), "begin 644 cat\r\n#0V%T\r\n`\r\nend\r\n");
  // A dot at the start of a line and a blank at its end can get changed in mail, so both are
  // escaped.
  EXPECT_EQ(encode(TVlCoderQuotedPrintable(), ".a=b \r\nc\xC3\xA9 "), "=2Ea=3Db=20\r\nc=C3=A9=20");
  // 73 characters and the "=" make a line of 74; the other 27 follow.
  EXPECT_EQ(encode(TVlCoderQuotedPrintable(), std::string(100, 'x')),
            std::string(73, 'x') + "=\r\n" + std::string(27, 'x'));
}

TEST(VlCoder, CodesTextsThatComeInPieces) {
  const TBytes bytes = EveryByte(1000);
  TVlCoderUUE encoder;
  const std::string header = encoder.GetEncodeHeader(), footer = encoder.GetEncodeFooter();
  TBytes encoded(header.begin(), header.end()), decoded;
  // Ten times 45 bytes, so the cut falls between two lines and does not show in the result.
  encoder.EncodeBlock(TByteView(bytes).first(450), encoded);  // ten lines
  encoder.EncodeBlock(TByteView(bytes).subspan(450), encoded);
  encoded.insert(encoded.end(), footer.begin(), footer.end());
  EXPECT_EQ(encoded, TVlCoderUUE().Encode(bytes));

  TVlCoderUUE decoder;
  bool isLast = false;
  // The cut may fall within a line. What was not used is handed in again with the rest.
  const std::size_t used = decoder.DecodeBlock(TByteView(encoded).first(500), isLast, decoded);
  decoder.DecodeBlock(TByteView(encoded).subspan(used), isLast, decoded);
  EXPECT_TRUE(isLast);
  EXPECT_EQ(decoded, bytes);
}

TEST(VlCoder, TakesAnotherAlphabet) {
  TVlBase64Coder coder;
  coder.SetCodingTable("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_", '.');
  // The first three bytes are the digits 62, 63, 63 and 62, which are the two places where this
  // alphabet differs.
  EXPECT_EQ(coder.EncodeString("\xFB\xFF\xFE\xFB"), "-__--w..");
  EXPECT_EQ(coder.DecodeString("-__--w..-"), "\xFB\xFF\xFE\xFB");
  EXPECT_THROW(coder.SetCodingTable("ABC", '='), ArgumentException);
}

TEST(VlCoder, RefusesWhatIsDamaged) {
  const auto messageOf = [](TVlCoder&& coder, std::string_view text) -> std::string {
    try {
      coder.DecodeString(text);
    } catch (const InvalidDataException& error) {
      return error.what();
    }
    // An empty message means that the text was accepted.
    return "";
  };
  EXPECT_EQ(messageOf(TVlBinHex4Coder(), "text"), "Missing a starting colon");
  EXPECT_EQ(messageOf(TVlBinHex4Coder(), ":text"), "Missing a terminating colon");
  EXPECT_EQ(messageOf(TVlBinHex4Coder(), ":aaaaaaaa:"), "Data contain illegal characters");
  EXPECT_EQ(messageOf(TVlCoderUUE(),
                      "\x7F"
                      "abc\n"),
            "Data contain illegal characters");
  EXPECT_EQ(messageOf(TVlCoderQuotedPrintable(), "a\x80"), "Data contain illegal characters");
  EXPECT_THROW(TVlBinHex4Coder().Encode({}), ArgumentException);  // it has no name
  TVlCoderUUE coder;
  // A line break would end the "begin" line early, and the rest of the name would be taken for
  // data.
  coder.FileName = "two\nlines";
  EXPECT_THROW(coder.Encode({}), ArgumentException);
}

}  // namespace
}  // namespace vornask
