/*
 * Checks the reading and writing of JSON text: what is kept, what is tolerated, what is refused
 * and where values stand in their source. Most cases run through two helpers that read each text
 * once from memory and once from a stream giving single bytes, so that every token gets cut by the
 * end of a buffer. Other tests drive the readers and writers directly to look at positions,
 * buffering and the use of streams.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

#include "Documents.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONTextReader.h"
#include "json/JSONTextWriter.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

struct TCase {
  std::string Read, Written;
};

// Compares the text written from the tree, so differences in blanks, commas or escapes between
// Read and Written show what is normalised.
void ExpectWritten(const std::vector<TCase>& cases) {
  for (const auto& [read, written] : cases) {
    EXPECT_EQ(SerializeToText(*DeserializeText(read)), written) << read;
    test::TTricklingStream stream(AsBytes(read));
    EXPECT_EQ(SerializeToText(*DeserializeStream(stream)), written) << read;
  }
}

void ExpectRefused(const std::vector<std::string>& texts) {
  for (const std::string& text : texts) {
    EXPECT_THROW(DeserializeText(text), JSONException) << text;
    test::TTricklingStream stream(AsBytes(text));
    EXPECT_THROW(DeserializeStream(stream), JSONException) << text;
  }
}

// An empty close leaves the levels open: depth 2 with "[" and "" gives "[[1", with "]" it gives
// "[[1]]".
std::string Nested(std::size_t depth, std::string_view open, std::string_view close) {
  std::string text;
  for (std::size_t i = 0; i < depth; ++i) text += open;
  text += '1';
  for (std::size_t i = 0; i < depth; ++i) text += close;
  return text;
}

// Members keep their order and even their duplicates, and numbers keep their digits instead of
// passing through a double. Blanks and a byte order mark are dropped.
TEST(JSONText, KeepsWhatItReads) {
  ExpectWritten({
      {R"( { "a" : [ 1 , true , null , "b" ] , "" : { } } )", R"({"a":[1,true,null,"b"],"":{}})"},
      {R"({"b":1,"a":2,"b":3})", R"({"b":1,"a":2,"b":3})"},
      {"\n\n    [\r\n\t1,\n         2,  \n      3\n    ]", "[1,2,3]"},
      {"[]", "[]"},
      {"\uFEFF[]", "[]"},
      {"-0.5e-3", "-0.5e-3"},
      {"123456789012345678901234567890.12345678901234567890",
       "123456789012345678901234567890.12345678901234567890"},
  });
}

// Bare words become strings, commas may be missing or doubled, and what follows the root is
// ignored. Leading zeros go, so -00.5 becomes -0.5, and an unknown escape keeps its backslash as a
// character. A $ref without an $id stays an ordinary object.
TEST(JSONText, IsLenient) {
  ExpectWritten({
      {"{name: abc, 1: TRUE, ,b:Null,}", R"({"name":"abc","1":true,"b":null})"},
      {"[1 2,,3,]", "[1,2,3]"},
      {"{a: 2024-01-31, b:12:30 c:192.168.0.1 d:31/1/2024}",
       R"({"a":"2024-01-31","b":"12:30","c":"192.168.0.1","d":"31\/1\/2024"})"},
      {"[+5, 007, -00.5]", "[5,7,-0.5]"},
      {R"(["a\qb\u12"])", R"(["a\\qb\\u12"])"},
      {R"({"a":1} and more)", R"({"a":1})"},
      {R"({"$ref":"#/definitions/a"})", R"({"$ref":"#\/definitions\/a"})"},
  });
}

TEST(JSONText, ResolvesEscapes) {
  const std::vector<TCase> cases = {
      {R"("\"\/\\\b\f\n\r\t")", "\"/\\\b\f\n\r\t"},
      {R"("\u00e9\u20AC\ud83d\ude00")", "é€😀"},
      {R"("\ud83d-\ude00\ud83d\u0041")", "\uFFFD-\uFFFD\uFFFDA"},  // halves of pairs
      {"\"a\xFF\xC3\"", "a\uFFFD\uFFFD"},                          // no UTF-8
  };
  for (const auto& [text, content] : cases) {
    EXPECT_EQ(DeserializeText(text)->AsString(), content) << text;
    test::TTricklingStream stream(AsBytes(text));
    EXPECT_EQ(DeserializeStream(stream)->AsString(), content) << text;
  }
  EXPECT_EQ(DeserializeText(R"("a\u0000b")")->AsString(), std::string("a\0b", 3));
}

TEST(JSONText, EscapesNamesAndTexts) {
  TJSONObject object;
  // Without escapes this name would end early and add a member "admin" to the object.
  object.AddPair("a\",\"admin\":\"", std::make_unique<TJSONString>("\x01\x1F\n/\\é"));
  EXPECT_EQ(object.AsString(), R"({"a\",\"admin\":\"":"\u0001\u001F\n\/\\é"})");
}

TEST(JSONText, IsWrittenToStreams) {
  // Each quote takes two characters once escaped, so the four halves make 320,000 characters and
  // can't pass as one small piece.
  const std::string half(40'000, '"');
  TMemoryStream stream;
  TJSONTextWriter writer(stream);
  writer.WriteArrayBegin();
  writer.WriteInt32(1);
  // Raw text goes out as it is, so the comma and the opening quote are written by hand; the
  // argument true below asks for escapes.
  writer.WriteRawText(",\"");
  for (int i = 0; i < 4; ++i) writer.WriteRawText(half, true);
  writer.WriteRawText("\"");
  writer.WriteRawText(R"(,{"a":2},)");
  EXPECT_GT(stream.GetSize(), 100'000);  // before the end
  writer.WriteNull();
  writer.WriteArrayEnd();
  // Hands over what the writer still holds; the bytes of the stream are complete only after this.
  writer.Flush();
  const TJSONValuePtr array = DeserializeText(AsText(stream.Bytes()));
  EXPECT_EQ(array->GetItem(1).AsString(), half + half + half + half);
  EXPECT_EQ(array->GetItem(2).AsString(), R"({"a":2})");
  EXPECT_EQ(array->GetCount(), 4u);

  TMemoryStream copy;
  SerializeToStream(*array, copy);
  EXPECT_EQ(AsText(copy.Bytes()), array->AsString());
}

TEST(JSONText, ReplacesWhatALongerOneLeft) {
  const TJSONValuePtr value = DeserializeText("[1]");
  const TBytes once = SerializeToBson(*value);
  TBytes twice = once;
  twice.insert(twice.end(), once.begin(), once.end());
  const std::string old(100, 'x');
  TMemoryStream asText({old.begin(), old.end()}), asBson({old.begin(), old.end()});
  // The first round must cut off the old text behind it, and the second must start where the first
  // ended: six characters remain of the hundred.
  for (int i = 0; i < 2; ++i) {  // one after the other
    SerializeToStream(*value, asText);
    SerializeToBson(*value, asBson);
  }
  EXPECT_EQ(AsText(asText.Bytes()), "[1][1]");
  EXPECT_TRUE(std::ranges::equal(asBson.Bytes(), twice));
  struct TSharedLog : TMemoryStream {  // where somebody else writes right after us
    std::size_t Write(std::span<const std::uint8_t> source) override {
      // Makes the stream one byte longer than our text, as if that byte came from the other
      // writer. The stream may be cut before writing but not after, or this byte would be lost: 3
      // + 1 = 4 must remain.
      SetSize(GetPosition() + static_cast<std::int64_t>(source.size()) + 1);
      return TMemoryStream::Write(source);
    }
  } log;
  SerializeToStream(*value, log);
  EXPECT_EQ(log.Bytes().size(), 4u);
  int ends[2];
  // A pipe can neither be positioned nor cut, so writing has to work without both.
  ASSERT_EQ(::pipe(ends), 0);
  TFileStream reader(ends[0]);
  {
    // The block ends the writer before the reading starts, because a pipe reports its end only
    // after its writing side is closed.
    TFileStream writer(ends[1]);
    SerializeToStream(*value, writer);
  }
  EXPECT_EQ(AsText(ReadToEnd(reader)), "[1]");
}

// The limits of the leniency: no comments, no single quotes, no hexadecimal numbers, and no value
// directly against the next one. In "abc\" the last quote is escaped, so the string never ends.
TEST(JSONText, RefusesWhatIsMalformed) {
  ExpectRefused({"",          "'abc'",
                 "/* a */ 1", "// a\n1",
                 "]",         "{",
                 "[",         "[1",
                 "[1}",       R"({"a":1)",
                 R"({"a"})",  R"({"a" 1})",
                 R"({"a":})", R"({"a":1])",
                 R"("abc)",   R"("abc\")",
                 "-",         "-1.",
                 ".",         "-1e",
                 "-0x10",     "[1/**/]",
                 "--1",       "+-1",
                 "1\"a\"",    R"({"a":1"b":2})",
                 "{'a':1}"});
}

TEST(JSONText, TellsWhereValuesStand) {
  const std::string text = R"({"a": [1, "b"], "c":2} 3)";
  TMemoryStream stream({text.begin(), text.end()});
  // The object takes the positions 0 to 21, so a limit of 22 leaves the blank and the 3 unread.
  TJSONTextReader inMemory(text), fromStream(stream, 22);  // up to the blank
  for (TCustomJSONReader* reader :
       {static_cast<TCustomJSONReader*>(&inMemory), static_cast<TCustomJSONReader*>(&fromStream)}) {
    std::string name;
    TJSONTag tag = reader->ReadTag();
    EXPECT_EQ(reader->GetTokenPosition(), 0);
    EXPECT_TRUE(reader->ReadMember(name, tag));
    // The value counts from right behind the colon, blank included, while the reader already
    // stands behind the bracket at 6.
    EXPECT_EQ(reader->GetTokenPosition(), 5);
    EXPECT_EQ(reader->GetPosition(), 7);
    // Skipping goes on from inside the opened array and stops right behind its closing bracket at
    // 13.
    reader->SkipValue(tag);
    EXPECT_EQ(reader->GetPosition(), 14);
    EXPECT_TRUE(reader->ReadMember(name, tag));
    EXPECT_EQ(reader->ReadNumber(), "2");
    EXPECT_FALSE(reader->ReadMember(name, tag));
    EXPECT_EQ(reader->GetPosition(), 22);
  }
  const TJSONValuePtr value = DeserializeText(text);
  const auto& [start, end] = dynamic_cast<TJSONArray&>(*value->FindValue("a")).Source;
  EXPECT_EQ(text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)),
            R"( [1, "b"])");
  // In memory the 3 is simply the next value. The limited reader finds nothing more, and its
  // stream must not have moved past the limit.
  EXPECT_EQ(inMemory.ReadTag(), TJSONTag::jtNumber);
  EXPECT_EQ(fromStream.ReadTag(), TJSONTag::jtNone);
  EXPECT_EQ(stream.GetPosition(), 22);
}

TEST(JSONText, LimitsTheDepth) {
  // The innermost 1 doesn't count as a level, so exactly kMaxJSONDepth arrays pass and one more is
  // refused.
  EXPECT_NO_THROW(DeserializeText(Nested(kMaxJSONDepth, "[", "]")));
  ExpectRefused({Nested(kMaxJSONDepth + 1, "[", "]"), Nested(10'000, "[", ""),
                 Nested(10'000, R"({"a":)", ""),
                 Nested(10'000, R"({"$code":"","$scope":{"a":)", "")});
}

// Older and newer spellings end in one written form. The $type beside a plain $binary is decimal,
// so 16 becomes subType 10 in hex, while subType is hex already. A $date more than 3,000 years
// before 1970 has no four-digit year and stays a count of milliseconds.
TEST(JSONText, ReadsEveryFormOfExtendedValues) {
  ExpectWritten({
      {R"({"$OID":"00010203 04050607 08090a0b"})", R"({"$oid":"000102030405060708090A0B"})"},
      {R"({"$date":"2024-01-31 12:34:56.789"})", R"({"$date":"2024-01-31T12:34:56.789Z"})"},
      {R"({"$date":"2024-01-31T12:34:56.789+02:00"})", R"({"$date":"2024-01-31T10:34:56.789Z"})"},
      {R"({"$date":{"$numberLong":"-99999999999999"}})",
       R"({"$date":{"$numberLong":"-99999999999999"}})"},
      {R"({"$binary":"AQI=","$type":"16"})", R"({"$binary":{"base64":"AQI=","subType":"10"}})"},
      {R"({"$binary":{"subType":"10","base64":"AQI="}})",
       R"({"$binary":{"base64":"AQI=","subType":"10"}})"},
      {R"({"$regularExpression":{"pattern":"a","options":"i"}})",
       R"({"$regex":"a","$options":"i"})"},
      {R"({"$ref":"c","$id":"000102030405060708090a0b"})",
       R"({"$ref":"c","$id":"000102030405060708090A0B"})"},
      {R"({"$minkey":1})", R"({"$minKey":1})"},
      {R"([{"$undefined":true}])", R"([{"$undefined":true}])"},
      {R"({"$numberDecimal":1.50})", R"({"$numberDecimal":"1.50"})"},
  });
}

// The numbers are the first ones past their range, and 256 doesn't fit the single byte of a
// subtype. The members of $timestamp must come with t first, and no further member may follow an
// $oid.
TEST(JSONText, RefusesMalformedExtendedValues) {
  ExpectRefused({
      R"({"$oid":"000102030405060708090a0"})",
      R"({"$oid":"000102030405060708090a0g"})",
      R"({"$numberLong":5})",
      R"({"$numberLong":"9223372036854775808"})",
      R"({"$numberInt":"2147483648"})",
      R"({"$numberDecimal":"12345678901234567890123456789012345"})",
      R"({"$date":"2024-02-30"})",
      R"({"$timestamp":{"i":1,"t":2}})",
      R"({"$binary":"AQI=","$type":"256"})",
      R"({"$minKey":2})",
      R"({"$undefined":true)",
      R"({"$oid":"000102030405060708090a0b","a":1})",
  });
}

}  // namespace
}  // namespace vornask
