/*
 * Turns JSON text into tags and values that the caller pulls one by one. ReadTag classifies what
 * comes next, and the caller then calls the Read method that fits the tag. Strings, numbers and
 * booleans are still unread at that point, a bracket is taken, and of an extended object at least
 * the first name is taken. ReadMember and ReadElement return false at the closing bracket, which
 * also lowers the depth that Enter raised. Text that doesn't fit ends in a JSONException.
 */
#include "json/JSONTextReader.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <system_error>
#include <utility>

#include "foundation/Base64.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "json/Decimal128.h"
#include "json/JSONConversions.h"
#include "json/JSONDate.h"
#include "json/JSONNumbers.h"

namespace vornask {
namespace {

using enum TJSONTag;

// The first names of objects that stand for something else.
constexpr std::pair<std::string_view, TJSONTag> kObjectTags[] = {
    {"$oid", jtObjectId},
    {"$numberInt", jtInt32},
    {"$numberLong", jtInt64},
    {"$numberDouble", jtDouble},
    {"$numberDecimal", jtDecimal128},
    {"$date", jtDateTime},
    {"$timestamp", jtTimestamp},
    {"$binary", jtBinary},
    {"$regex", jtRegex},
    {"$regularExpression", jtRegex},
    {"$code", jtJavaCode},
    {"$ref", jtDBPointer},
    {"$undefined", jtUndefined},
    {"$minKey", jtMinKey},
    {"$maxKey", jtMaxKey},
};

// What a character begins, unless it is a word or nothing.
constexpr std::array<TJSONTag, 256> kTagsByFirst = [] {
  constexpr std::pair<std::string_view, TJSONTag> kCharacters[] = {
      {"[", jtArray}, {"]", jtArrayEnd}, {"{", jtObject},  {"}", jtObjectEnd},
      {",", jtComma}, {":", jtColon},    {"\"", jtString}, {"+-0123456789", jtNumber},
  };
  // Entries not listed stay zero, the first tag in JSONTags.def. ReadTag needs that to be jtNone,
  // or words would not reach ReadWordTag.
  std::array<TJSONTag, 256> tags{};
  for (const auto& [characters, tag] : kCharacters)
    for (const char c : characters) tags[static_cast<std::size_t>(c)] = tag;
  return tags;
}();

void Check(bool condition, std::string_view message) {
  if (!condition) throw JSONException(message);
}

bool BeginsValue(TJSONTag tag) { return !TagInfo(tag).ClassName.empty(); }

template <class Integer>
bool ToInteger(std::string_view text, Integer& value, int base = 10) {
  const char* const end = text.data() + text.size();
  // from_chars takes no plus and no blanks in front, and stops at the first character that doesn't
  // fit, hence the comparison with the end. "12a" and an empty text fail, and so does "2147483648"
  // for 32 bits.
  const auto [stop, error] = std::from_chars(text.data(), end, value, base);
  return error == std::errc{} && stop == end;
}

// The number as JSON writes it, without a plus and without zeros in front.
std::string TrimNumber(std::string_view text) {
  const bool negative = text.starts_with('-');
  // "+-5" keeps its plus, since "-5" alone would pass as a number. "-007.5" loses its sign here,
  // then two zeros, and ends as "-7.5"; "0.5" keeps its zero because no digit follows it.
  if (negative || (text.starts_with('+') && !text.starts_with("+-"))) text.remove_prefix(1);
  while (text.size() > 1 && text[0] == '0' && IsDigit(text[1])) text.remove_prefix(1);
  std::string number(negative ? "-" : "");
  return number += text;
}

}  // namespace

void TJSONTextReader::Enter() {
  // 512 open levels pass, the 513th throws. Extended objects don't count, as their braces are
  // closed without TakeEnd.
  Check(++depth_ <= kMaxJSONDepth, "The values are nested too deeply");
}

TJSONTag TJSONTextReader::ReadTag() {
  tokenPosition_ = GetPosition();
  const char c = scanner_.Next();
  const TJSONTag tag = kTagsByFirst[static_cast<std::uint8_t>(c)];
  // A length left from an earlier number would make ReadNumber take the wrong part of the text.
  plainNumber_ = 0;
  if (IsDigit(c)) return ReadDigitTag();
  if (tag == jtString || tag == jtNumber) return tag;
  if (tag == jtNone) return ReadWordTag();
  scanner_.Take(c);
  if (tag == jtObject) return ReadObjectTag();
  if (tag == jtArray) Enter();
  return tag;
}

TJSONTag TJSONTextReader::ReadWordTag() {
  // A null has no value to fetch later, so it is taken here, while true and false are only looked
  // at and left for ReadBoolean.
  if (scanner_.TakeWord("null")) return jtNull;
  const std::string_view word = scanner_.PeekWord();
  if (SameTextAscii(word, "true") || SameTextAscii(word, "false")) return jtBoolean;
  return word.empty() ? jtNone : jtString;
}

TJSONTag TJSONTextReader::ReadDigitTag() {
  const std::string_view text = scanner_.PeekNumber();
  // "42" is plain, and its length 2 lets ReadNumber skip the check. "007" is a number only once
  // trimmed, so the length stays 0 and ReadNumber trims it again.
  if (NumberKindOf(text) != jtNone) plainNumber_ = text.size();
  if (plainNumber_ > 0 || NumberKindOf(TrimNumber(text)) != jtNone) return jtNumber;
  // Where another value or a comment follows without a blank, it is a number that is wrong.
  for (const char* const other : {"\"", "'", "[", "{", "//", "/*"})
    if (text.find(other) != text.npos) return jtNumber;
  return jtString;
}

bool TJSONTextReader::TakeEnd(char bracket) {
  if (scanner_.NextBehindCommas() != bracket) return false;
  scanner_.Take(bracket);
  --depth_;
  return true;
}

bool TJSONTextReader::ReadMember(std::string& name, TJSONTag& tag) {
  if (TakeEnd('}')) return false;
  Check(scanner_.TakeText(name) && scanner_.Take(':'), "Invalid Object");
  // The tag is read along with the name, so the caller must read the value before asking for the
  // next member.
  tag = ReadTag();
  Check(BeginsValue(tag), "Invalid value");
  return true;
}

bool TJSONTextReader::ReadElement(TJSONTag& tag) {
  if (TakeEnd(']')) return false;
  tag = ReadTag();
  Check(BeginsValue(tag), "Invalid Array");
  return true;
}

std::string TJSONTextReader::ReadString() {
  std::string text;
  // ReadDigitTag measured a text like 2024-01-31 with the scanner's number methods, so it is taken
  // the same way.
  if (IsDigit(scanner_.Next())) {
    text = scanner_.TakeNumber();
    MakeUtf8(text);
  } else {
    Check(scanner_.TakeText(text), "Invalid value");
  }
  return text;
}

std::string TJSONTextReader::ReadNumber() {
  if (plainNumber_ > 0) return std::string(scanner_.TakePeeked(plainNumber_));
  const std::string_view text = scanner_.TakeNumber();
  if (NumberKindOf(text) != jtNone) return std::string(text);
  // "+5" gets here without a known length, as ReadTag doesn't measure numbers with a sign, and is
  // returned as "5".
  std::string number = TrimNumber(text);
  Check(NumberKindOf(number) != jtNone, "Invalid Number");
  return number;
}

bool TJSONTextReader::ReadBoolean() {
  const bool value = scanner_.TakeWord("true");
  Check(value || scanner_.TakeWord("false"), "Invalid Boolean");
  return value;
}

TJSONTag TJSONTextReader::ReadObjectTag() {
  const TJSONTag tag = FindObjectTag();
  if (tag == jtObject) Enter();
  // These have nothing more to tell.
  if (tag == jtUndefined)
    Check(scanner_.Take(':') && scanner_.TakeWord("true") && scanner_.Take('}'),
          "Invalid Undefined");
  if (tag == jtMinKey || tag == jtMaxKey)
    Check(scanner_.Take(':') && scanner_.TakeWord("1") && scanner_.Take('}'), "Invalid Key");
  return tag;
}

TJSONTag TJSONTextReader::FindObjectTag() {
  // A look at the character behind the quote spares ordinary names the attempt below.
  const char next = scanner_.NextBehindCommas(), first = next == '"' ? scanner_.Second() : next;
  TJSONTag found = jtObject;
  if (first == '$' || first == '\\')  // the dollar may also be escaped
    scanner_.Try([&] {
      std::string name;
      if (!scanner_.TakeText(name)) return false;
      for (const auto& [key, tag] : kObjectTags)
        if (SameTextAscii(name, key) && (tag != jtDBPointer || TakeDBPointer())) found = tag;
      // False makes Try go back to before the name, so that ReadMember finds it again:
      // {"$ref":"#/a"} stays an ordinary object because TakeDBPointer fails on it.
      return found != jtObject;
    });
  return found;
}

std::string TJSONTextReader::ReadTagged(std::string_view message) {
  std::string text;
  // Starts at the colon, behind the name that FindObjectTag took. The value has to be quoted:
  // {"$numberInt":"5"} passes, a bare 5 doesn't.
  Check(scanner_.Take(':') && scanner_.TakeQuoted(text) && scanner_.Take('}'), message);
  return text;
}

TObjectIdBytes TJSONTextReader::ReadObjectId() {
  return TJSONConversions::ObjectIdFromString(ReadTagged("Invalid ObjectId"));
}

std::int32_t TJSONTextReader::ReadInt32() {
  std::int32_t value = 0;
  Check(ToInteger(ReadTagged("Invalid Integer"), value), "Invalid Integer");
  return value;
}

std::int64_t TJSONTextReader::ReadInt64() {
  std::int64_t value = 0;
  Check(ToInteger(ReadTagged("Invalid Int64"), value), "Invalid Int64");
  return value;
}

double TJSONTextReader::ReadDouble() {
  const std::string text = ReadTagged("Invalid Double");
  if (text == "NaN") return std::numeric_limits<double>::quiet_NaN();
  if (text == "Infinity") return std::numeric_limits<double>::infinity();
  if (text == "-Infinity") return -std::numeric_limits<double>::infinity();
  const auto value = TextToDouble(text);
  Check(value && NumberKindOf(text) != jtNone, "Invalid Double");
  return *value;
}

std::string TJSONTextReader::ReadDecimal128() {
  constexpr std::string_view kMessage = "Invalid Decimal128";
  std::string text;
  Check(scanner_.Take(':'), kMessage);
  if (!scanner_.TakeQuoted(text)) text = scanner_.TakeNumber();
  // The conversion serves as a test; the text itself is returned, so "1.50" keeps its last zero.
  Check(Decimal128FromString(text) && scanner_.Take('}'), kMessage);
  return text;
}

std::int64_t TJSONTextReader::ReadDateTime() {
  constexpr std::string_view kMessage = "Invalid DateTime";
  std::string text;
  Check(scanner_.Take(':'), kMessage);
  if (scanner_.Take('{')) {
    // The inner object, as in {"$date":{"$numberLong":"0"}}, is read like one that stands alone:
    // ReadInt64 takes its brace, and the outer one is left for the check after it.
    Check(ReadObjectTag() == jtInt64, kMessage);
    const std::int64_t value = ReadInt64();
    Check(scanner_.Take('}'), kMessage);
    return value;
  }
  Check(scanner_.TakeQuoted(text) && scanner_.Take('}'), kMessage);
  const auto value = TextToMilliseconds(text);
  Check(value.has_value(), kMessage);
  return *value;
}

TCustomJSONReader::TTimestamp TJSONTextReader::ReadTimestamp() {
  TTimestamp value;
  Check(scanner_.Take(':') && scanner_.Take('{') && scanner_.TakeName("t") &&
            ToInteger(scanner_.TakeNumber(), value.Time) && scanner_.Take(',') &&
            scanner_.TakeName("i") && ToInteger(scanner_.TakeNumber(), value.Increment) &&
            scanner_.Take('}') && scanner_.Take('}'),
        "Invalid TimeStamp");
  return value;
}

bool TJSONTextReader::TakeTexts(std::string_view firstName, std::string& first,
                                std::string_view secondName, std::string& second) {
  if (!scanner_.Take('{')) return false;
  std::string name;
  for (int i = 0; i < 2; ++i) {
    if (i == 1 && !scanner_.Take(',')) return false;
    if (!scanner_.TakeText(name) || !scanner_.Take(':') ||
        (name != firstName && name != secondName))
      return false;
    // The name just read decides where the text goes, so both orders work.
    if (!scanner_.TakeQuoted(name == firstName ? first : second)) return false;
  }
  return scanner_.Take('}');
}

TCustomJSONReader::TBinary TJSONTextReader::ReadBinary() {
  std::string bytes, subType;
  TBinary value;
  Check(scanner_.Take(':'), "Invalid Binary");
  // A brace behind the colon means the nested form, {"$binary":{"base64":"AQI=","subType":"80"}},
  // where subType is hexadecimal and "80" gives 128. Otherwise the bytes follow directly and
  // "$type" comes after them.
  const bool read =
      scanner_.Next() == '{'
          ? TakeTexts("base64", bytes, "subType", subType) && ToInteger(subType, value.SubType, 16)
          : scanner_.TakeQuoted(bytes) && scanner_.Take(',') && scanner_.TakeName("$type") &&
                scanner_.TakeQuoted(subType) && ToInteger(subType, value.SubType);
  Check(read && scanner_.Take('}'), "Invalid Binary");
  value.Bytes = TBase64::Decode(bytes);
  return value;
}

TCustomJSONReader::TRegex TJSONTextReader::ReadRegex() {
  TRegex value;
  Check(scanner_.Take(':'), "Invalid Regex");
  // The form goes by what follows the colon, not by the name, so "$regex" and "$regularExpression"
  // each take both. In the flat form "$options" must be there.
  const bool read = scanner_.Next() == '{'
                        ? TakeTexts("pattern", value.Pattern, "options", value.Options)
                        : scanner_.TakeQuoted(value.Pattern) && scanner_.Take(',') &&
                              scanner_.TakeName("$options") && scanner_.TakeQuoted(value.Options);
  Check(read && scanner_.Take('}'), "Invalid Regex");
  return value;
}

// "$ref" begins other objects too, which stay objects: the references within a schema, and those to
// documents, whose "$id" is a value of its own: {"$ref":"c","$id":{"$oid":"..."}}.
bool TJSONTextReader::TakeDBPointer() {
  // An attempt that fails may already have changed dbPointer_, so its content counts only after
  // ReadTag has returned jtDBPointer.
  std::string id;
  return scanner_.Take(':') && scanner_.TakeQuoted(dbPointer_.Ref) && scanner_.Take(',') &&
         scanner_.TakeName("$id") && scanner_.TakeQuoted(id) &&
         TJSONConversions::ReadObjectIdDigits(id, dbPointer_.Id) && scanner_.Take('}');
}

// Moves the pointer out, so it can be fetched once per tag.
TCustomJSONReader::TDBPointer TJSONTextReader::ReadDBPointer() { return std::move(dbPointer_); }

bool TJSONTextReader::ReadJavaCode(std::string& code) {
  constexpr std::string_view kMessage = "Invalid JavaScript";
  Check(scanner_.Take(':') && scanner_.TakeQuoted(code), kMessage);
  // Code alone ends here. With a scope, the method returns true with the scope's brace taken: the
  // caller reads members until ReadMember returns false, then calls ReadJavaCodeEnd for the outer
  // brace.
  if (scanner_.Take('}')) return false;
  Check(scanner_.Take(',') && scanner_.TakeName("$scope") && scanner_.Take('{'), kMessage);
  // Balances the TakeEnd that closes the scope.
  Enter();
  return true;
}

void TJSONTextReader::ReadJavaCodeEnd() { Check(scanner_.Take('}'), "Invalid JavaScript"); }

}  // namespace vornask
