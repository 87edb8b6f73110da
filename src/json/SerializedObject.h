// Each class lists once what it writes and reads.
#pragma once

#include "foundation/SharedObject.h"
#include "foundation/Variant.h"
#include "json/VlJson.h"

namespace vornask {

struct TObjectClass;  // name, base class, how to make one, properties in their order
class TSerializedObject : public TSharedObject {
 public:
  virtual const TObjectClass& GetClass() const = 0;
};
// InvalidDataException when the value doesn't fit; the class is for objects only.
TVariant JSONValueToVariant(const TJSONValue& value, TVarType type,
                            const TObjectClass* objectClass = nullptr);

}  // namespace vornask
