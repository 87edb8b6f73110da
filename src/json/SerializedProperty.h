// What a property of a serialized object may be, and how it looks in JSON:
//
//   integers, enumerations      numbers, which must be in range
//   bool, double                true and false, numbers
//   std::string, u16string      texts
//   TDateTime                   a text like 2024-01-31T12:34:56.000
//   std::optional               null, or as above: IntegerNullable and its kin
//   std::vector                 arrays of any of these; null empties it
//   Ref to a serialized object  an object or null
//
// Anything else doesn't compile.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "json/SerializedObject.h"

namespace vornask {

using IntegerNullable = std::optional<std::int64_t>;
using DoubleNullable = std::optional<double>;
using BooleanNullable = std::optional<bool>;
using StringNullable = std::optional<std::string>;
using DateTimeNullable = std::optional<TDateTime>;
using TIntArrNullable = std::optional<std::vector<std::int32_t>>;  // written as null when empty
template <class Item>
using TSerializedList = std::vector<Ref<Item>>;

void WriteProperty(TCustomJSONWriter& writer, bool value);
void WriteProperty(TCustomJSONWriter& writer, double value);
void WriteProperty(TCustomJSONWriter& writer, const std::string& value);
void WriteProperty(TCustomJSONWriter& writer, const std::u16string& value);
void WriteProperty(TCustomJSONWriter& writer, TDateTime value);
void WriteProperty(TCustomJSONWriter& writer, const TIntArrNullable& value);
void WriteInteger(TCustomJSONWriter& writer, std::int64_t value);

// False when the JSON value doesn't fit.
bool ReadProperty(const TJSONValue& json, bool& value);
bool ReadProperty(const TJSONValue& json, double& value);
bool ReadProperty(const TJSONValue& json, std::string& value);
bool ReadProperty(const TJSONValue& json, std::u16string& value);
bool ReadProperty(const TJSONValue& json, TDateTime& value);
std::optional<std::int64_t> ReadInteger(const TJSONValue& json);

template <class T>
concept TWholeNumber = (std::is_integral_v<T> && !std::is_same_v<T, bool>) || std::is_enum_v<T>;

template <TWholeNumber T>
void WriteProperty(TCustomJSONWriter& writer, T value) {
  static_assert(sizeof(T) < 8 || std::is_signed_v<T> || std::is_enum_v<T>, "JSON has 63 bits");
  WriteInteger(writer, static_cast<std::int64_t>(value));
}
template <TWholeNumber T>
bool ReadProperty(const TJSONValue& json, T& value) {
  const auto number = ReadInteger(json);
  if (!number) return false;
  value = static_cast<T>(*number);
  return static_cast<std::int64_t>(value) == *number;
}

// Declared before any of them is defined, for they may lie within each other.
template <class T>
void WriteProperty(TCustomJSONWriter& writer, const std::optional<T>& value);
template <class T>
bool ReadProperty(const TJSONValue& json, std::optional<T>& value);
template <class T>
void WriteProperty(TCustomJSONWriter& writer, const std::vector<T>& values);
template <class T>
bool ReadProperty(const TJSONValue& json, std::vector<T>& values);
template <class T>
void WriteProperty(TCustomJSONWriter& writer, const Ref<T>& object);
template <class T>
bool ReadProperty(const TJSONValue& json, Ref<T>& object);

template <class T>
void WriteProperty(TCustomJSONWriter& writer, const std::optional<T>& value) {
  value ? WriteProperty(writer, *value) : writer.WriteNull();
}
template <class T>
bool ReadProperty(const TJSONValue& json, std::optional<T>& value) {
  value.reset();
  return json.GetTag() == TJSONTag::jtNull || ReadProperty(json, value.emplace());
}

template <class T>
void WriteProperty(TCustomJSONWriter& writer, const std::vector<T>& values) {
  writer.WriteArrayBegin();
  for (const T& value : values) WriteProperty(writer, value);
  writer.WriteArrayEnd();
}
template <class T>
bool ReadProperty(const TJSONValue& json, std::vector<T>& values) {
  values.clear();
  if (json.GetTag() == TJSONTag::jtNull) return true;
  if (json.GetTag() != TJSONTag::jtArray) return false;
  for (std::size_t i = 0; i < json.GetCount(); ++i) {
    const TJSONValue& element = json.GetItem(i);
    T value{};
    if (element.GetTag() == TJSONTag::jtNull || !ReadProperty(element, value)) return false;
    values.push_back(std::move(value));
  }
  return true;
}

template <class T>
void WriteProperty(TCustomJSONWriter& writer, const Ref<T>& object) {
  object ? WriteObject(writer, object.get()) : writer.WriteNull();
}
template <class T>
bool ReadProperty(const TJSONValue& json, Ref<T>& object) {
  object = {};
  if (json.GetTag() == TJSONTag::jtNull) return true;
  if (json.GetTag() != TJSONTag::jtObject) return false;
  object = Ref<T>(static_cast<T*>(DeserializeValue(json, T::Class()).get()));
  return true;
}

template <class Object, class Value>
Object OwnerOf(Value Object::*);

// An entry of the class's list: Property<&TPerson::Name>("Name").
template <auto Member>
TObjectProperty Property(std::string_view name) {
  using TObject = decltype(OwnerOf(Member));
  return {name,
          [](const TSerializedObject& object, TCustomJSONWriter& writer) {
            WriteProperty(writer, static_cast<const TObject&>(object).*Member);
          },
          [](TSerializedObject& object, const TJSONValue& value) {
            return ReadProperty(value, static_cast<TObject&>(object).*Member);
          }};
}

}  // namespace vornask
