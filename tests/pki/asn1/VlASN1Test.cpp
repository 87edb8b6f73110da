/*
 * Drives TVlASN1Compiler in both directions, along with the patterns that describe its input.
 * Reading starts with ParseData or ParseStream and a description; fields are then fetched by name
 * from the tree and converted. Writing starts with Parse, which lays out an empty tree that is
 * filled by name and turned into octets by Build. Refusal may show up as a false result or as an
 * EVlError.
 */
#include <gtest/gtest.h>
#include <openssl/x509v3.h>

#include <thread>

#include "../ErrorOf.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Pattern.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {
namespace {

using enum TVlASN1Description;
using TDescription = TVlASN1Description;

// Spaces are dropped so that the tables can group octets by element.
TBytes Hex(std::string text) {
  std::erase(text, ' ');
  return HexToBytes(text);
}

// Besides broken syntax and unknown words, this covers implicit tags on ANY and CHOICE: neither
// has a tag of its own that an implicit one could replace.
TEST(Patterns, RefuseFaultyDescriptions) {
  for (const char* text :
       {"SEQ", "IMPLICIT INT", "[0] IMPLICIT ANY", "[0] IMPLICIT CHOICE {OID, INT}", "NUMBER",
        "SEQ {INT", "INT}", "\"Name INT", "[x] INT", "<Nobody>", "OID(1.2"})
    EXPECT_EQ(ErrorOf([&] { CompilePattern(text); }), TVlErrorCode::seWrongDataFormat) << text;
}

TEST(Patterns, ExistForEveryDescription) {
  // The loop casts plain numbers, so it relies on the descriptions being numbered without gaps and
  // on this one being the last. A description added behind it would go untested unless the bound
  // moves too.
  for (int i = 0; i <= static_cast<int>(asn1_SAFE_BAG_VALUE_DESC); ++i)
    EXPECT_FALSE(PatternOf(static_cast<TDescription>(i)).Children.empty()) << i;
}

TEST(ASN1Compiler, ReadsTheFormsOfBer) {
  // In "bytes behind the last field" the sequence claims 8 octets: two integers of 3 each and the
  // surplus 0500. FFFF lies outside the sequence, so extra octets are accepted both inside and
  // behind it. A value up to an end mark is returned without its own header and mark, but nested
  // marks stay: 30 80 05 00 00 00 keeps its last two octets. Only 00 00 ends a value; 00 81 00 is
  // an element with tag 0 whose zero length takes the long form.
  const struct {
    const char* what;
    TDescription description;
    const char* der;
    const char* field;
    const char* value;
  } cases[] = {
      {"a length that is longer than needed", asn1_CRL_NUMBER_EXTENSION_DESC, "02 82 0001 05",
       "CRLNumber", "05"},
      {"a sequence up to an end mark", asn1_EC_SIGN_DESC, "30 80 0201 05 0201 07 0000", "S", "07"},
      {"an octet string in parts", asn1_SUBJECT_KEY_ID_EXTENSION_DESC,
       "24 80 0402 0102 2403 0401 03 0000", "Data", "01 02 03"},
      {"bytes behind the last field", asn1_EC_SIGN_DESC, "30 08 0201 05 0201 07 0500 FFFF", "S",
       "07"},
      {"any value up to an end mark", asn1_ATTR_AND_VALUE_DESC,
       "0603 550403 30 80 3080 0500 0000 0000", "AttrValue", "30 80 05 00 00 00"},
      {"what only looks like an end mark", asn1_ATTR_AND_VALUE_DESC,
       "0603 550403 30 80 008100 0500 0000", "AttrValue", "00 81 00 05 00"},
      {"a value under a tag of its own", asn1_SAFE_BAG_VALUE_DESC, "30 0A 0603 550403 A003 0401 09",
       "Value", "09"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const TBytes der = Hex(c.der);
    TVlASN1Compiler compiler;
    ASSERT_TRUE(compiler.ParseData(c.description, der));
    EXPECT_EQ(compiler.GetValueByName(c.field).GetAsString(), c.value);
    // The compiler still holds the tree from ParseData here, so this also shows that it can be
    // used again, and that both ways of reading agree.
    TMemoryStream stream(der);
    ASSERT_TRUE(compiler.ParseStream(c.description, stream));
    EXPECT_EQ(compiler.GetValueByName(c.field).GetAsString(), c.value);
  }
}

TEST(ASN1Compiler, RefusesWhatDoesNotFit) {
  // This makes 100,000 nested sequences without an end. A reader that recursed into each of them
  // without a limit would run out of stack.
  std::string endless;
  for (int i = 0; i < 100'000; ++i) endless += "3080";
  // Eight length octets of FF would be -1 in a signed 64-bit number, which must not pass as a
  // length. The nine octets in the next row amount to just 1, yet their count alone rules them
  // out. In "more than there is" the second integer claims two octets while its sequence has one
  // left.
  const struct {
    const char* what;
    TDescription description;
    std::string der;
  } cases[] = {
      {"nothing", asn1_EC_SIGN_DESC, ""},
      {"a missing field", asn1_EC_SIGN_DESC, "30 03 0201 05"},
      {"another type", asn1_EC_SIGN_DESC, "30 06 0201 05 0401 07"},
      {"more than there is", asn1_EC_SIGN_DESC, "30 06 0201 05 0202 07"},
      {"a length cut off", asn1_EC_POINT_DESC, "04 82 01"},
      {"a negative length", asn1_EC_POINT_DESC, "04 88 FFFFFFFFFFFFFFFF 00"},
      {"a length of nine octets", asn1_EC_POINT_DESC, "04 89 000000000000000001 00"},
      {"a tag of several octets", asn1_ATTR_AND_VALUE_DESC, "0603 550403 3F 8101 00"},
      {"no end mark", asn1_ATTR_AND_VALUE_DESC, "0603 550403 3080 0500"},
      {"a plain string up to an end mark", asn1_EC_POINT_DESC, "04 80 0000"},
      {"depth without end", asn1_ATTR_AND_VALUE_DESC, "0603 550403" + endless},
      {"a number without octets", asn1_CRL_NUMBER_EXTENSION_DESC, "02 00"},
      {"a truth value of two octets", asn1_BASIC_CONSTRAINTS2_EXTENSION_DESC, "30 04 0102 FFFF"},
      {"a key of another algorithm", asn1_RSA_PUBLIC_KEY_OPENSSL_DESC2,
       "30 12 30 08 0604 2A864886 0500 0306 00 3003 0201 05"},
  };
  for (const auto& c : cases) {
    const TBytes der = Hex(c.der);
    // Folds both kinds of refusal into false, so the table doesn't fix which one an input causes.
    const auto parse = [&](auto read) {
      try {
        return read();
      } catch (const EVlError&) {
        return false;
      }
    };
    TVlASN1Compiler compiler;
    TMemoryStream stream(der);
    EXPECT_FALSE(parse([&] { return compiler.ParseData(c.description, der); })) << c.what;
    EXPECT_FALSE(parse([&] { return compiler.ParseStream(c.description, stream); })) << c.what;
  }
}

// A list that revokes nothing, says nothing about the next one and has an extension.
TBytes MakeEmptyRevocationList() {
  X509_CRL* list = X509_CRL_new();
  EVP_PKEY* key = EVP_EC_gen("P-256");
  // A null first argument makes libcrypto allocate the time; 0 is the start of 1970.
  ASN1_TIME* time = ASN1_TIME_set(nullptr, 0);
  ASN1_INTEGER* number = ASN1_INTEGER_new();
  // The encoded number 1 stands for version 2, the one that allows extensions in a revocation
  // list.
  X509_CRL_set_version(list, 1);
  X509_CRL_set1_lastUpdate(list, time);
  X509_CRL_add1_ext_i2d(list, NID_crl_number, number, 0, 0);
  // The signature covers the fields set above, so signing comes last.
  X509_CRL_sign(list, key, EVP_sha256());
  // Called with null, i2d_X509_CRL just returns the length. The second call writes and moves the
  // pointer it is given behind the output, hence the separate variable.
  TBytes der(static_cast<std::size_t>(i2d_X509_CRL(list, nullptr)));
  unsigned char* end = der.data();
  i2d_X509_CRL(list, &end);
  ASN1_INTEGER_free(number);
  ASN1_TIME_free(time);
  EVP_PKEY_free(key);
  X509_CRL_free(list);
  return der;
}

// The list has neither NextUpdate nor RevokedCertificates. The reader has to pass over both and
// still match the elements that follow; the absent fields remain in the tree as null values, and
// asking for the absent time gives an empty result instead of an error. Build must not write
// anything for them, or the octets would differ.
TEST(ASN1Compiler, SkipsOptionalFieldsOfAnyTypeAndChoices) {
  const TBytes der = MakeEmptyRevocationList();
  for (const auto description : {asn1_PARTIAL_CERTIFICATE_LIST_DESC, asn1_CERTIFICATE_LIST_DESC}) {
    TVlASN1Compiler compiler;
    ASSERT_TRUE(compiler.ParseData(description, der));
    EXPECT_TRUE(compiler.GetValueByName("NextUpdate").GetIsNull());
    EXPECT_FALSE(compiler.GetValueByName("NextUpdate").GetAsDateTime());
    EXPECT_TRUE(compiler.GetValueByName("RevokedCertificates").GetIsNull());
    EXPECT_EQ(compiler.GetValueByName("ExtnID").GetAsOID(), "2.5.29.20");
    EXPECT_EQ(compiler.Build(), der);
  }
}

TEST(ASN1Compiler, FindsThePartsOfALongStringInItsStream) {
  // Positions count from the start of the stream and point at content, not at headers. The first
  // part has its header at 2 and its two octets at 4. The nested string opens at 6, its part has a
  // header at 8, and the single octet is at 10.
  TMemoryStream stream(Hex("24 80 0402 0102 24 80 0401 03 0000 0000"));
  TVlASN1Compiler compiler;
  ASSERT_TRUE(compiler.ParseStream(asn1_EC_POINT_DESC, stream));
  std::vector<std::pair<std::int64_t, std::int64_t>> parts;
  compiler.GetRoot().ForEachPart(
      [&](const TVlStreamInfo& part) { parts.emplace_back(part.Position, part.Count); });
  EXPECT_EQ(parts, (std::vector<std::pair<std::int64_t, std::int64_t>>{{4, 2}, {10, 1}}));
}

// A tree takes much more room than the few bytes that a list's elements need.
TEST(ASN1Compiler, RefusesAListThatWouldFillTheMemory) {
  // The list header below is written for this count: an element takes 7 octets, and 400,000 times
  // 7 is 2,800,000, or 2AB980 in hex. With another count the header no longer fits, and the input
  // might be refused for that instead of for its size.
  constexpr std::size_t kCount = 400'000;
  const TBytes extension = Hex("3005 0601 2A 0400");
  TBytes list = Hex("30 83 2AB980");
  for (std::size_t i = 0; i < kCount; ++i)
    list.insert(list.end(), extension.begin(), extension.end());
  TVlASN1Compiler compiler;
  EXPECT_EQ(ErrorOf([&] { (void)compiler.ParseData(asn1_EXTENSIONS_DESC, list); }),
            TVlErrorCode::seWrongDataFormat);
}

TEST(ASN1Compiler, LetsThreadsReadOneTree) {
  const TBytes der = MakeEmptyRevocationList();
  // The tree is complete before the first thread starts and nobody changes it afterwards. Each
  // thread also parses with a compiler of its own, so parsing runs alongside the shared reads.
  TVlASN1Compiler shared;
  ASSERT_TRUE(shared.ParseData(asn1_CERTIFICATE_LIST_DESC, der));
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      TVlASN1Compiler own;
      EXPECT_TRUE(own.ParseData(asn1_PARTIAL_CERTIFICATE_LIST_DESC, der));
      // as_const selects the const lookup, the one that the threads share.
      EXPECT_EQ(std::as_const(shared).GetValueByName("ExtnID").GetAsOID(), "2.5.29.20");
    });
  // The threads hold references to the locals of this test, so they must end before it returns.
  for (std::thread& thread : threads) thread.join();
}

TEST(ASN1Compiler, WritesWhatWasFilled) {
  TVlASN1Compiler compiler;
  compiler.Parse(asn1_SIGNER_INFO_DESC);
  compiler.GetValueByName("Version").SetAsInteger(3);
  // A choice has no encoding until one of its alternatives is selected, so Build throws here even
  // though Version is filled.
  EXPECT_EQ(ErrorOf([&] { compiler.Build(); }), TVlErrorCode::seChoiceLexemNotDefined);
  compiler.GetValueByName("Sid").SelectChoice("SubjectKeyIdentifier");
  compiler.GetValueByName("SubjectKeyIdentifier").SetAsBytes(Hex("0102"));
  compiler.GetValueByName("DigestAlgorithm").GetValueByName("Algorithm").SetAsOID("2.5.4.3");
  // SetEncodedData takes a whole element with its tag and length, unlike SetAsBytes on Signature
  // below, which gets the content alone and has 04 01 put in front.
  compiler.GetValueByName("SignatureAlgorithm").SetEncodedData(Hex("3005 0603 550404"));
  compiler.GetValueByName("Signature").SetAsBytes(Hex("FF"));
  TVlLexemInfo& attributes = compiler.GetValueByName("UnsignedAttrs");
  attributes.SetCount(1);
  attributes.GetItem(0).SetAsBytes(Hex("3000"));
  // The outer length 1c is 28, the sum of 3, 4, 7, 7, 3 and 4 octets for the lines that follow.
  EXPECT_EQ(BytesToHex(compiler.Build()),
            "301c020103"
            "80020102"
            "30050603550403"
            "30050603550404"
            "0401ff"
            "a1023000");
}

TEST(ASN1Compiler, WritesASequenceWithoutFields) {
  TVlASN1Compiler compiler;
  // Nothing is filled in, and the sequence still gets its header with a length of 0.
  compiler.Parse(asn1_RSASSA_PSS_PARAMS_DESC);
  EXPECT_EQ(BytesToHex(compiler.Build()), "3000");
}

TEST(ASN1Compiler, LeavesRoomForStreamedContent) {
  TVlASN1Compiler compiler;
  compiler.Parse(asn1_ENCRYPTED_DATA_DESC);
  compiler.GetValueByName("Version").SetAsInteger(0);
  compiler.GetValueByName("ContentType").SetAsOID("2.5.4.3");
  compiler.GetValueByName("Algorithm").SetAsOID("2.5.4.4");
  // The size goes into the lengths, but Build writes no content for it, so a caller can supply
  // large content separately.
  compiler.GetValueByName("EncryptedContent").SetPreDefinedSize(1000);
  TBytes der = compiler.Build();
  // The inner length 03f8 is 1016: 5 octets for the type, 7 for the algorithm, 4 for the header of
  // the content and the 1000 announced. The outer 03ff adds the 3 octets of the version and the 4
  // of the inner header, which makes 1023.
  EXPECT_EQ(BytesToHex(der),
            "308203ff020100"
            "308203f8"
            "0603550403"
            "30050603550404"
            "808203e8");

  // The offset is where the content belongs, directly behind its header: 27 here, the end of what
  // Build wrote. It is taken before ParseStream reuses the compiler.
  const std::int64_t gap = compiler.GetValueByName("EncryptedContent").GetOffset();
  der.insert(der.begin() + gap, 1000, 0xEE);
  TMemoryStream stream(der);
  ASSERT_TRUE(compiler.ParseStream(asn1_ENCRYPTED_DATA_DESC, stream));
  const TVlStreamInfo content = compiler.GetValueByName("EncryptedContent").GetValueLocation();
  EXPECT_EQ(content.Position, gap);
  EXPECT_EQ(content.Count, 1000);
}

TEST(ASN1Compiler, ConvertsValues) {
  TVlASN1Compiler compiler;
  // Parse starts each value on an empty tree. The type is set before the text because it decides
  // how the text becomes octets.
  const auto attribute = [&](TVlASN1DataType type, std::string_view text) {
    compiler.Parse(asn1_ATTR_AND_VALUE_DESC);
    compiler.GetValueByName("AttrType").SetAsOID("2.5.4.3");
    compiler.GetValueByName("AttrValue").SetDataType(type);
    compiler.GetValueByName("AttrValue").SetAsString(text);
    return compiler.Build();
  };
  using enum TVlASN1DataType;
  // In 2.999.16385 the first two numbers share one value, 2 * 40 + 999 = 1079, written in base 128
  // as 88 37; 16385 becomes 81 80 01. The long identifier ends in a number wider than 64 bits, so
  // machine integers can't hold it. The leading 00 of the integer has to survive both ways, since
  // FF alone would be negative.
  const struct {
    TVlASN1DataType type;
    const char *text, *der;
  } cases[] = {
      {dtPrintableString, "ab", "13026162"},
      {dtUTF8String, "\u00e4\U0001F600", "0c06c3a4f09f9880"},
      {dtBMPString, "\u00e4", "1e0200e4"},
      {dtUniversalString, "\u00e4\U0001F600", "1c08000000e40001f600"},
      {dtInteger, "00FF", "020200ff"},
      {dtObjectIdentifier, "2.999.16385", "06058837818001"},
      {dtObjectIdentifier, "2.25.329800735698586629295641978511506172918",
       "0614"
       "6983f09da7ebcfdee0c7a1a7b2c0948cc8f9d776"},
      {dtOctetString, "01 ab", "040201ab"},
  };
  for (const auto& c : cases) {
    const TBytes der = attribute(c.type, c.text);
    EXPECT_EQ(BytesToHex(der), std::string("0603550403") + c.der);
    ASSERT_TRUE(compiler.ParseData(asn1_ATTR_AND_VALUE_DESC, der));
    EXPECT_EQ(compiler.GetValueByName("AttrValue").GetAsString(), c.text);
  }
  // Tag 14 is a teletex string; its octets are read as Latin-1, so E4 becomes U+00E4.
  const TBytes latin1 = Hex("0603 550403 1401 E4");
  ASSERT_TRUE(compiler.ParseData(asn1_ATTR_AND_VALUE_DESC, latin1));
  EXPECT_EQ(compiler.GetValueByName("AttrValue").GetAsString(), "\u00e4");
}

TEST(ASN1Compiler, ReadsTimesInUtcOnly) {
  using namespace std::chrono;
  const auto read = [](std::string_view time) {
    // The tag follows from the length: YYMMDDHHMMSSZ has 13 characters and gets 17, while a year
    // of four digits makes 15 and gets 18.
    TBytes der = {static_cast<std::uint8_t>(time.size() < 15 ? 0x17 : 0x18),
                  static_cast<std::uint8_t>(time.size())};
    der.insert(der.end(), time.begin(), time.end());
    TVlASN1Compiler compiler;
    EXPECT_TRUE(compiler.ParseData(asn1_CRL_INVALIDITY_DATE_EXTENSION_DESC, der));
    return compiler.GetRoot().GetAsDateTime();
  };
  // Two-digit years from 50 on belong to 1950 to 1999 and those below to 2000 to 2049, so these
  // two lines test both sides of the border.
  EXPECT_EQ(read("491231235959Z"), sys_days(2050y / 1 / 1) - 1s);
  EXPECT_EQ(read("500101000000Z"), sys_days(1950y / 1 / 1));
  EXPECT_EQ(read("99991231235959Z"), sys_days(10000y / 1 / 1) - 1s);
  // Refused are missing seconds, an ending other than Z, 30 February, a letter or a space among
  // the digits, and fractions of a second.
  for (const char* wrong : {"2612250000Z", "261225000000+", "2612250000000", "260230000000Z",
                            "26122500000aZ", "2612 5000000Z", "20261225000000.5Z"})
    EXPECT_THROW(read(wrong), EVlError) << wrong;
}

}  // namespace
}  // namespace vornask
