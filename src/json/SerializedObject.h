// Objects that are exchanged as JSON. Each class lists once what it writes and reads:
//
//   class TPerson : public TSerializedObject {
//    public:
//     std::string Name;
//     IntegerNullable Age;
//     TSerializedList<TPerson> Children;
//
//     static const TObjectClass& Class() {
//       static const TObjectClass description = TObjectClass::Of<TPerson>(
//           "TPerson", nullptr,
//           {Property<&TPerson::Name>("Name"), Property<&TPerson::Age>("Age"),
//            Property<&TPerson::Children>("Children")});
//       return description;
//     }
//     const TObjectClass& GetClass() const override { return Class(); }
//   };
//
// SerializedProperty.h says what a property may be and how it looks in JSON.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/SharedObject.h"
#include "foundation/Variant.h"
#include "json/VlJson.h"

namespace vornask {

struct TObjectClass;

class TSerializedObject : public TSharedObject {
 public:
  virtual const TObjectClass& GetClass() const = 0;
};

struct TObjectProperty {
  std::string_view Name;
  void (*Write)(const TSerializedObject& object, TCustomJSONWriter& writer);
  bool (*Read)(TSerializedObject& object, const TJSONValue& value);  // false: it doesn't fit
};

struct TObjectClass {
  std::string_view Name;
  Ref<TSerializedObject> (*Create)();
  // Those of the base class first. One that is listed again takes the place of the base's.
  std::vector<TObjectProperty> Properties;

  template <class T>
  static TObjectClass Of(std::string_view name, const TObjectClass* base,
                         std::initializer_list<TObjectProperty> properties) {
    return {name, [] { return Ref<TSerializedObject>(MakeRef<T>()); }, Join(base, properties)};
  }

 private:
  static std::vector<TObjectProperty> Join(const TObjectClass* base,
                                           std::initializer_list<TObjectProperty> properties);
};

// Writing. A missing object is {}.
std::string SerializeObject(const TSerializedObject* object);
std::string SerializeList(const std::vector<const TSerializedObject*>& objects);
template <class T>
std::string SerializeList(const std::vector<Ref<T>>& objects) {
  std::vector<const TSerializedObject*> pointers;
  for (const Ref<T>& object : objects) pointers.push_back(object.get());
  return SerializeList(pointers);
}
void WriteObject(TCustomJSONWriter& writer, const TSerializedObject* object);
void WriteVariant(TCustomJSONWriter& writer, const TVariant& value);

// Reading. Members are matched in any case, and those that the class lacks are passed over. What
// isn't an object, or doesn't fit a property, throws JSONException.
Ref<TSerializedObject> DeserializeValue(const TJSONValue& value, const TObjectClass& objectClass);
Ref<TSerializedObject> DeserializeObject(std::string_view text, const TObjectClass& objectClass);
std::vector<Ref<TSerializedObject>> DeserializeList(std::string_view text,
                                                    const TObjectClass& itemClass);

// A JSON null is null whatever the type. InvalidDataException when the value doesn't fit; the class
// is for objects only.
TVariant JSONValueToVariant(const TJSONValue& value, TVarType type,
                            const TObjectClass* objectClass = nullptr);

}  // namespace vornask
