// Structured columns: a field whose kind is an object, array, table or reference has an object type
// that lists its attributes, and the data set shows each attribute as a child field. The value of
// such a field is a TDBObject of the provider, which is asked for its attributes by path.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/SharedObject.h"
#include "foundation/Variant.h"
#include "typemap/DataTypes.h"

namespace vornask {

class TObjectType;

struct TAttribute {
  std::string Name;
  TDataType DataType = dkUnknown;
  std::uint16_t Length = 0;
  std::int32_t Size = 0;
  bool Fixed = false;
  Ref<TObjectType> ObjectType;  // of an attribute that is structured itself
};

// One step of a path such as ADDRESS.LINES[2]: an attribute, or an element of a collection.
struct TAttributeStep {
  const TAttribute* Attribute;
  std::int32_t Index = -1;  // of an element
};

// The path that these steps make.
std::string AttributeChainAsString(std::span<const TAttributeStep> steps);

class TObjectType : public TSharedObject {
 public:
  TDataType DataType = dkObject;
  std::int32_t Size = 0;  // elements of a collection
  std::vector<std::unique_ptr<TAttribute>> Attributes;

  // The steps of a path, compared without regard to case; none when it leads nowhere.
  std::vector<TAttributeStep> FindAttributeChain(std::string_view path) const;
  std::vector<TAttributeStep> AttributeChainByName(std::string_view path) const;  // throws as below
  const TAttribute* FindAttribute(std::string_view path) const;
  const TAttribute& AttributeByName(std::string_view path) const;  // "Attribute %s not found"
};

// What a record holds for a structured field. A provider derives its own; this one has no values.
class TDBObject : public TSharedObject {
 public:
  Ref<TObjectType> ObjectType;

  virtual TVariant GetAttributeValue(std::string_view /*path*/) const { return TVariant::Null(); }
  virtual void SetAttributeValue(std::string_view /*path*/, const TVariant& /*value*/) {}
  virtual bool GetAttrIsNull(std::string_view /*path*/) const { return true; }
};

}  // namespace vornask
