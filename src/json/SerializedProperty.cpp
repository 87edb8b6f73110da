/*
 * Converts the basic property types to and from JSON values; the templates in the header come down
 * to these functions for optionals, elements and enumerations. Reading goes by the tag of the
 * value and reports a kind that doesn't fit by its result, leaving the target as it was. Writing
 * picks the writer's call by the C++ type, with dates turned into text and whole numbers narrowed
 * where they can be.
 */
#include "json/SerializedProperty.h"

#include "json/JSONDate.h"
#include "json/JSONNumbers.h"

namespace vornask {
namespace {

using enum TJSONTag;

// The text of a string, but not of the kinds that are only held as text.
const std::string* TextOf(const TJSONValue& json) {
  // The tag is compared and not the class, because numbers and decimals derive from TJSONString
  // and would pass a dynamic_cast.
  return json.GetTag() == jtString ? &static_cast<const TJSONString&>(json).GetValue() : nullptr;
}

// The kinds that JSON itself has, except for strings, which a text property must accept.
bool IsPlain(TJSONTag tag) {
  return tag == jtObject || tag == jtArray || tag == jtNumber || tag == jtBoolean || tag == jtNull;
}

}  // namespace

void WriteProperty(TCustomJSONWriter& writer, bool value) { writer.WriteBoolean(value); }
void WriteProperty(TCustomJSONWriter& writer, double value) { writer.WriteDouble(value); }
void WriteProperty(TCustomJSONWriter& writer, const std::string& value) {
  writer.WriteString(value);
}
void WriteProperty(TCustomJSONWriter& writer, const std::u16string& value) {
  writer.WriteWideString(value);
}
void WriteProperty(TCustomJSONWriter& writer, TDateTime value) {
  writer.WriteString(DateTimeToJSONText(value));
}
void WriteProperty(TCustomJSONWriter& writer, const TIntArrNullable& value) {
  // No value and an empty array both become null, so an empty array reads back as no value.
  value && !value->empty() ? WriteProperty(writer, *value) : writer.WriteNull();
}
void WriteInteger(TCustomJSONWriter& writer, std::int64_t value) {
  // The way through 32 bits and back shows whether the value fits: 5 stays 5, but 2147483648 turns
  // into -2147483648 and is written with 64 bits.
  const auto narrow = static_cast<std::int32_t>(value);
  narrow == value ? writer.WriteInt32(narrow) : writer.WriteInt64(value);
}

bool ReadProperty(const TJSONValue& json, bool& value) {
  if (json.GetTag() != jtBoolean) return false;
  value = static_cast<const TJSONBoolean&>(json).Value;
  return true;
}

bool ReadProperty(const TJSONValue& json, double& value) {
  std::optional<double> number;
  if (json.GetTag() == jtDouble) number = static_cast<const TJSONDouble&>(json).Value;
  if (json.GetTag() == jtNumber || json.GetTag() == jtDecimal128)
    number = TextToDouble(json.AsString());
  if (number) value = *number;
  return number.has_value();
}

// What only BSON knows comes as its JSON text.
bool ReadProperty(const TJSONValue& json, std::string& value) {
  if (IsPlain(json.GetTag())) return false;
  value = json.AsString();
  return true;
}

bool ReadProperty(const TJSONValue& json, std::u16string& value) {
  std::string text;
  // Read as UTF-8 first, so that the same kinds fit as for std::string.
  if (!ReadProperty(json, text)) return false;
  value = Utf8ToUtf16(text);
  return true;
}

bool ReadProperty(const TJSONValue& json, TDateTime& value) {
  const std::string* const text = TextOf(json);
  const auto moment = text ? JSONTextToDateTime(*text) : std::nullopt;
  if (moment) value = *moment;
  return moment.has_value();
}

// The range of the property's own type is checked by the template that calls this: 300 for a
// std::uint8_t is cast to 44, which differs, and so is refused.
std::optional<std::int64_t> ReadInteger(const TJSONValue& json) {
  switch (json.GetTag()) {
    case jtInt32:
      return static_cast<const TJSONInt32&>(json).Value;
    case jtInt64:
      return static_cast<const TJSONInt64&>(json).Value;
    case jtNumber:
    case jtDecimal128:
      return TextToInteger(json.AsString());
    // A TJSONDouble doesn't fit, even when its value is whole.
    default:
      return std::nullopt;
  }
}

}  // namespace vornask
