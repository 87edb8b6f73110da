// Variants as JSON, and back as the type that the receiver expects.
#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/QXTimeStamp.h"
#include "json/JSONDate.h"
#include "json/SerializedProperty.h"

namespace vornask {
namespace {

using enum TVarType;

// The kind of JSON value that stands for a type.
TJSONTag ExpectedTag(TVarType type) {
  // ReadAs chooses its reader by this tag, and the error message names the expected class by it,
  // so a change here affects both. Types that aren't listed count as text.
  switch (type) {
    case varNull:
      return TJSONTag::jtNull;
    case varSmallint:
    case varInteger:
    case varShortInt:
    case varByte:
    case varWord:
    case varUInt32:
      return TJSONTag::jtInt32;
    case varInt64:
    case varUInt64:
      return TJSONTag::jtInt64;
    case varSingle:
    case varDouble:
    case varCurrency:
      return TJSONTag::jtDouble;
    case varDate:
      return TJSONTag::jtDateTime;
    case varBoolean:
      return TJSONTag::jtBoolean;
    case varObject:
      return TJSONTag::jtObject;
    default:
      return TJSONTag::jtString;
  }
}

// Each of these answers an empty variant for a value that doesn't fit.
template <class T>
TVariant Read(const TJSONValue& value) {
  T result{};
  // A mismatch is answered with an empty variant, which is something other than Null:
  // JSONValueToVariant turns it into the exception.
  return ReadProperty(value, result) ? TVariant(std::move(result)) : TVariant();
}

TVariant ReadDate(const TJSONValue& value) {
  // A date from BSON needs no parsing, but outside the years 1 to 9999 GetValue throws instead of
  // giving an empty variant.
  if (const auto* moment = dynamic_cast<const TJSONDateTime*>(&value)) return moment->GetValue();
  const auto* text = dynamic_cast<const TJSONString*>(&value);
  if (!text) return {};
  // The JSON form goes first; a text that isn't in it gets a second chance with the general
  // parser.
  if (const auto moment = JSONTextToDateTime(text->GetValue())) return *moment;
  TDateTime general;
  return TryStrToDateTime(text->GetValue(), general) ? TVariant(general) : TVariant();
}

TVariant ReadText(const TJSONValue& value) {
  // The cast lets numbers and decimals through as well, since they derive from TJSONString: the
  // number 12 becomes the text "12".
  return dynamic_cast<const TJSONString*>(&value) ? TVariant(value.AsString()) : TVariant();
}

TVariant ReadObject(const TJSONValue& value, const TObjectClass* objectClass) {
  if (value.GetTag() != TJSONTag::jtObject) return {};
  // Reached for objects only, so a call without a class fails here just when there is an object to
  // read; other kinds have already been answered as a mismatch.
  if (!objectClass) throw ArgumentException("Can not deserialize the nil class");
  return TVariant::Object(DeserializeValue(value, *objectClass));
}

TVariant ReadAs(const TJSONValue& value, TVarType type, const TObjectClass* objectClass) {
  // Handled before the switch, where the tag of this type leads to a signed read: 3000000000 would
  // become -1294967296 there and be refused.
  if (type == varUInt32) return Read<std::uint32_t>(value);
  // A string takes a value of whatever kind, objects and arrays as their JSON text, whereas
  // ReadText accepts only what is held as text.
  if (type == varString) return value.AsString();
  switch (ExpectedTag(type)) {
    case TJSONTag::jtNull:
      // JSONValueToVariant has dealt with nulls before, so a value that gets here isn't one and
      // counts as a mismatch.
      return {};
    case TJSONTag::jtInt32:
      return Read<std::int32_t>(value);
    case TJSONTag::jtInt64:
      return Read<std::int64_t>(value);
    case TJSONTag::jtDouble:
      return Read<double>(value);
    case TJSONTag::jtDateTime:
      return ReadDate(value);
    case TJSONTag::jtBoolean:
      return Read<bool>(value);
    case TJSONTag::jtObject:
      return ReadObject(value, objectClass);
    default:
      return ReadText(value);
  }
}

}  // namespace

TVariant JSONValueToVariant(const TJSONValue& value, TVarType type,
                            const TObjectClass* objectClass) {
  // Undefined, MinKey and MaxKey pass this cast too, as their classes derive from TJSONNull. It
  // must come before ReadAs, which would give the text of the null for varString and a mismatch
  // for a number.
  if (dynamic_cast<const TJSONNull*>(&value)) return TVariant::Null();
  TVariant result = ReadAs(value, type, objectClass);
  // Only the outermost value is judged here. A member that doesn't fit its property has already
  // thrown JSONException from within DeserializeValue.
  if (result.IsEmpty())
    throw InvalidDataException(Format("Unexpected JSON token type '%s'. Expected a %s type",
                                      TagInfo(value.GetTag()).ClassName,
                                      TagInfo(ExpectedTag(type)).ClassName));
  return result;
}

void WriteVariant(TCustomJSONWriter& writer, const TVariant& value) {
  switch (value.VarType()) {
    case varEmpty:
    case varNull:
      return writer.WriteNull();
    case varSmallint:
    case varInteger:
    case varShortInt:
    case varByte:
    case varWord:
    case varUInt32:
    case varInt64:
      return WriteInteger(writer, value.ToInt64());
    case varUInt64:
      // Values above 9223372036854775807 have no signed 64-bit form, so this type goes out as
      // digits.
      return writer.WriteNumber(std::to_string(value.ToUInt64()));
    case varSingle:
    case varDouble:
      return writer.WriteDouble(value.ToDouble());
    case varCurrency:
      // Written from its text, because a double can't hold a fraction like 0.1 exactly.
      return writer.WriteNumber(value.ToText());
    case varDate:
      return WriteProperty(writer, value.ToDateTime());
    case varBoolean:
      return writer.WriteBoolean(value.ToBool());
    case varObject:
      // The cast gives null for an object of another class and for a missing one, and WriteObject
      // makes {} of that.
      return WriteObject(
          writer, dynamic_cast<const TSerializedObject*>(value.GetIf<TVariant::Object>()->get()));
    default:
      return writer.WriteString(value.ToText());
  }
}

}  // namespace vornask
