/*
 * Checks the BSON reader and writer against bytes written out in hex and against prepared pairs of
 * bytes and text. Input becomes a tree of JSON values, and the tree becomes bytes or text again,
 * so a test can compare what went in with what came out. Malformed input has to end in a
 * JSONException, whether it comes as a block of bytes or from a stream.
 */
#include <gtest/gtest.h>

#include "Documents.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONBinaryReader.h"
#include "json/JSONBinaryWriter.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

// The 5 added bytes are the four of the length and the closing zero: "206100" becomes 08 00 00 00
// 20 61 00 00. Only the lowest byte of the length is filled in, so the whole document must stay
// below 256 bytes.
TBytes Document(std::string_view element) {  // in hex, without length and end
  TBytes bytes = HexToBytes(element);
  const auto length = static_cast<std::uint8_t>(bytes.size() + 5);
  bytes.insert(bytes.begin(), {length, 0, 0, 0});
  bytes.push_back(0);
  return bytes;
}

TEST(Bson, ExchangesEveryKindWithOthers) {
  // Bytes, a slow stream, the foreign text and the text written here must all lead to the same
  // bytes, so a text has to keep the exact type of its values.
  for (const auto& [bson, text] : test::ReadDocuments()) {
    const TJSONValuePtr value = DeserializeBson(bson);
    EXPECT_EQ(SerializeToBson(*value), bson) << text;
    test::TTricklingStream stream(bson);
    EXPECT_EQ(SerializeToBson(*DeserializeBson(stream)), bson) << text;
    EXPECT_EQ(SerializeToBson(*DeserializeText(text)), bson) << text;
    EXPECT_EQ(SerializeToBson(*DeserializeText(value->AsString())), bson) << value->AsString();
  }
}

// Integers take 32 bits (tag 10) if they fit and 64 bits (tag 12) if not; 2147483648 is the first
// that needs the wider form. A fraction, an exponent or a negative zero makes a double (tag 01),
// and so does 2^63, which no int64 holds but a double holds exactly.
TEST(Bson, WritesNumbersByTheirSize) {
  const std::pair<std::string, std::string_view> cases[] = {
      {"7", "10 6100 07000000"},
      {"-2147483648", "10 6100 00000080"},
      {"2147483648", "12 6100 0000008000000000"},
      {"5000000000", "12 6100 00F2052A01000000"},
      {"-9223372036854775808", "12 6100 0000000000000080"},
      {"9223372036854775808", "01 6100 000000000000E043"},
      {"18446744073709552000", "01 6100 000000000000F043"},  // how JavaScript writes 2^64
      {"1e5", "01 6100 00000000006AF840"},
      {"0.1", "01 6100 9A9999999999B93F"},
      {"-0", "01 6100 0000000000000080"},
  };
  for (const auto& [number, element] : cases) {
    std::string hex(element);
    std::erase(hex, ' ');
    EXPECT_EQ(SerializeToBson(*DeserializeText("{\"a\":" + number + "}")), Document(hex)) << number;
  }
  TJSONObject object;
  // A comma counts as the decimal separator here, so the bytes are those of 1.5.
  object.AddPair("a", std::make_unique<TJSONNumber>("1,5"));
  EXPECT_EQ(SerializeToBson(object), Document("016100000000000000F83F"));
  // The two integers fit neither an int64 nor a double: 9223372036854775809 would silently turn
  // into 9223372036854775808. 1e400 is beyond the largest double.
  for (const std::string number : {"9223372036854775809", "18446744073709551617", "1e400"})
    EXPECT_THROW(SerializeToBson(*DeserializeText("{\"a\":" + number + "}")), JSONException)
        << number;
}

TEST(Bson, RefusesWhatItCannotHold) {
  const auto write = [](std::string name, TJSONValuePtr value) {
    TJSONObject object;
    object.AddPair(std::move(name), std::move(value));
    return SerializeToBson(object);
  };
  // The length has to be given, or the string would end at its zero. BSON ends names and patterns
  // at the first zero, so they can't contain one, while strings carry a length and can.
  const std::string zero("a\0b", 3);
  EXPECT_THROW(write(zero, std::make_unique<TJSONNull>()), JSONException);
  EXPECT_THROW(write("a", std::make_unique<TJSONRegex>(zero)), JSONException);
  EXPECT_THROW(write("a", std::make_unique<TJSONNumber>("x")), JSONException);
  // The root must be a document; a number or a piece of code can only stand inside one.
  EXPECT_THROW(SerializeToBson(TJSONInt32(1)), JSONException);
  EXPECT_THROW(SerializeToBson(TJSONJavaScopeCode("f")), JSONException);
  EXPECT_NO_THROW(write("a", std::make_unique<TJSONString>(zero)));
}

TEST(Bson, RefusesHostileDocuments) {
  // Each entry breaks one rule of the format. The inner document, for example, claims 6 bytes
  // where 5 are left, so its last byte would be the zero that ends the outer one. The code claims
  // 16 bytes, but its length, text and scope take 4 + 5 + 5 = 14.
  const std::pair<const char*, TBytes> cases[] = {
      {"nothing", {}},
      {"a length below its own size", HexToBytes("0300000000")},
      {"a length beyond the input", HexToBytes("FFFFFF7F00")},
      {"an end before the end", Document("0010610001000000")},
      {"no end", HexToBytes("0C0000001061000100000001")},
      {"a name without an end", HexToBytes("070000000A6162")},
      {"a string longer than the document", Document("026100FFFFFF7F6100")},
      {"a string without its zero", Document("026100010000006100")},
      {"an empty string", Document("02610000000000")},
      {"bytes longer than the document", Document("056100FFFFFFFF00")},
      {"an inner document that reaches into the outer one", Document("036100060000000000")},
      {"a symbol", Document("0E6100010000000000")},
      {"an unknown type", Document("206100")},
      {"code that doesn't fill its length", Document("0F6100100000000100000000050000000000")},
  };
  for (const auto& [name, bytes] : cases) {
    EXPECT_THROW(DeserializeBson(bytes), JSONException) << name;
    TMemoryStream stream(bytes);
    EXPECT_THROW(DeserializeBson(stream), JSONException) << name;
  }
}

TEST(Bson, IsWrittenToStreams) {
  const std::string text(50'000, 'a');
  TJSONObject object;
  for (const char* name : {"a", "b"}) {
    auto array = std::make_unique<TJSONArray>();
    for (int i = 0; i < 3; ++i) array->AddElement(std::make_unique<TJSONString>(text));
    object.AddPair(name, std::move(array));
  }
  TMemoryStream stream;
  TJSONBinaryWriter writer(stream);
  object.Write(writer);
  // No flush follows, so each document must have reached the stream by the time its outermost
  // object is closed.
  object.Write(writer);
  const TBytes once = SerializeToBson(object);
  TBytes twice = once;
  twice.insert(twice.end(), once.begin(), once.end());
  EXPECT_TRUE(std::ranges::equal(stream.Bytes(), twice));
}

TEST(Bson, LimitsTheDepth) {
  TBytes document = HexToBytes("0500000000");
  const auto wrap = [&] {
    TBytes outer = HexToBytes("00000000036100");
    outer.insert(outer.end(), document.begin(), document.end());
    outer.push_back(0);
    // The length can only be filled in once the size is known; the first wrapping gives 4 + 3 + 5
    // + 1 = 13.
    Marshal::Write(outer, 0, static_cast<std::int32_t>(outer.size()));
    document = std::move(outer);
  };
  // Starts at 1 because the empty document is itself the first level.
  for (std::size_t i = 1; i < kMaxJSONDepth; ++i) wrap();
  EXPECT_NO_THROW(DeserializeBson(document));
  wrap();
  EXPECT_THROW(DeserializeBson(document), JSONException);
}

TEST(Bson, ReadsOneDocumentAfterTheOther) {
  TMemoryStream stream(
      HexToBytes("0500000000"
                 "080000000A610000"
                 "FFFFFF7F10"));
  EXPECT_EQ(DeserializeBson(stream)->AsString(), "{}");
  EXPECT_EQ(DeserializeBson(stream)->AsString(), R"({"a":null})");
  EXPECT_THROW(DeserializeBson(stream),
               JSONException);  // two gigabytes are announced, one byte comes

  TMemoryStream both(HexToBytes("05000000000500000000"));
  TJSONBinaryReader reader(both);
  // Positions count from the start of the stream, not of the document, and the end is exclusive:
  // the second document spans 5 to 10.
  for (const int start : {0, 5}) {
    const TJSONValuePtr value = DeserializeFromReader(reader, reader.ReadTag());
    EXPECT_EQ(value->AsString(), "{}");
    const auto& source = dynamic_cast<TJSONObject&>(*value).Source;
    EXPECT_EQ(source.StartPosition, start);
    EXPECT_EQ(source.EndPosition, start + 5);
  }
}

}  // namespace
}  // namespace vornask
