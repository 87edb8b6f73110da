/*
 * Turns objects into JSON and back by walking the property list of their class. Writing ends in
 * WriteObject, which calls the Write function of each property on the writer it is given. Reading
 * parses the text into a tree first, lets the class create an object and then hands it the members
 * in the order of the text. The class passed in must describe what its Create makes, for the
 * property functions cast the object without a check.
 */
#include "json/SerializedObject.h"

#include <algorithm>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONTextWriter.h"

namespace vornask {
namespace {

constexpr std::string_view sNotObject = "JSON is not an object declaration";
constexpr std::string_view sNotList = "JSON is not an object array declaration";
constexpr std::string_view sDataMismatch = "Data mismatch for property %s.%s";

template <class Properties>
auto FindProperty(Properties& properties, std::string_view name) {
  return std::ranges::find_if(
      properties, [&](const TObjectProperty& own) { return SameTextAscii(own.Name, name); });
}

void ReadMember(TSerializedObject& object, const TObjectClass& objectClass, const TJSONPair& pair) {
  const auto property = FindProperty(objectClass.Properties, pair.Name);
  // The test for end() has to come first, as there is no property to read from then. A member that
  // occurs twice is read twice, and the later one stays.
  if (property == objectClass.Properties.end() || property->Read(object, *pair.Value)) return;
  throw JSONException(Format(sDataMismatch, objectClass.Name, property->Name));
}

}  // namespace

std::vector<TObjectProperty> TObjectClass::Join(const TObjectClass* base,
                                                std::initializer_list<TObjectProperty> properties) {
  std::vector<TObjectProperty> all;
  if (base) all = base->Properties;
  for (const TObjectProperty& property : properties) {
    // An override keeps the place of the base's entry: A and B from the base, joined with B and C,
    // give A, B, C, with B taken from the new list.
    const auto same = FindProperty(all, property.Name);
    same == all.end() ? all.push_back(property) : void(*same = property);
  }
  return all;
}

std::string SerializeObject(const TSerializedObject* object) {
  TJSONTextWriter writer;
  WriteObject(writer, object);
  return writer.GetAsString();
}

std::string SerializeList(const std::vector<const TSerializedObject*>& objects) {
  TJSONTextWriter writer;
  writer.WriteArrayBegin();
  // A null entry becomes {}, so the list keeps its length, but it reads back as an object with its
  // defaults and not as null.
  for (const TSerializedObject* object : objects) WriteObject(writer, object);
  writer.WriteArrayEnd();
  return writer.GetAsString();
}

void WriteObject(TCustomJSONWriter& writer, const TSerializedObject* object) {
  writer.WriteObjectBegin();
  if (object) {
    // GetClass is virtual, so an object held through a pointer to its base writes the list of its
    // own class.
    for (const TObjectProperty& property : object->GetClass().Properties) {
      writer.WriteName(property.Name);
      property.Write(*object, writer);
    }
  }
  writer.WriteObjectEnd();
}

Ref<TSerializedObject> DeserializeValue(const TJSONValue& value, const TObjectClass& objectClass) {
  const auto* json = dynamic_cast<const TJSONObject*>(&value);
  if (!json) throw JSONException(sNotObject);
  Ref<TSerializedObject> object = objectClass.Create();
  for (const TJSONPair& pair : json->GetPairs()) ReadMember(*object, objectClass, pair);
  return object;
}

Ref<TSerializedObject> DeserializeObject(std::string_view text, const TObjectClass& objectClass) {
  return DeserializeValue(*DeserializeText(text), objectClass);
}

std::vector<Ref<TSerializedObject>> DeserializeList(std::string_view text,
                                                    const TObjectClass& itemClass) {
  const TJSONValuePtr json = DeserializeText(text);
  if (json->GetTag() != TJSONTag::jtArray) throw JSONException(sNotList);
  std::vector<Ref<TSerializedObject>> items;
  for (std::size_t i = 0; i < json->GetCount(); ++i) {
    // DeserializeValue would refuse such an element too, but this way the error speaks of the
    // array. A null element is refused as well.
    if (json->GetItem(i).GetTag() != TJSONTag::jtObject) throw JSONException(sNotList);
    items.push_back(DeserializeValue(json->GetItem(i), itemClass));
  }
  return items;
}

}  // namespace vornask
