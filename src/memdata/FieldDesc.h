// The description of one column of a data set: its names, its kind of value, and where that value
// lies in a record. Descriptors belong to their data set's field list and live until it describes
// its fields again.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "memdata/ObjectTypes.h"
#include "typemap/DataTypes.h"

namespace vornask {

class TFieldConstraint;

// What a record holds for a field: the value itself or a reference to it. There is one object for
// each C++ type, and its address names that type.
struct TStoredType {
  std::uint32_t Size;
};
template <class T>
inline constexpr TStoredType StoredTypeOf{sizeof(T)};

enum class TFieldDescKind : std::uint8_t { fdkData, fdkCached, fdkCalculated, fdkInternalCalc };

class TFieldDesc {
 public:
  virtual ~TFieldDesc() = default;

  std::string Name;        // unique within its data set
  std::string ActualName;  // as the driver reports the column
  TDataType DataType = dkUnknown;
  TDataType SubDataType = dkUnknown;  // the driver's refinement of the kind
  std::uint16_t Length = 0;           // characters, bytes or digits
  std::uint16_t Scale = 0;
  std::int32_t FieldNo = 0;         // position in the list, from 1
  std::int32_t ActualFieldNo = -1;  // position in the driver's result, from 1
  std::int32_t Size = 0;            // GetDataTypeSize of kind and length, as reported to users
  bool Required = false;
  bool ReadOnly = false;
  bool IsKey = false;
  bool Fixed = false;
  bool Hidden = false;
  bool IsAutoIncrement = false;
  bool Updatable = true;
  TFieldDescKind FieldDescKind = TFieldDescKind::fdkData;

  // Checked before a value is put into the field.
  std::shared_ptr<TFieldConstraint> FieldConstraint;

  // Of an attribute of a structured field; it has no place of its own in the record.
  TFieldDesc* ParentField = nullptr;
  Ref<TObjectType> ObjectType;  // of a structured field

  // Where the value lies in a record buffer; set by the record layout, read by TRecord.
  std::uint32_t DataOffset = 0;
  std::uint32_t NullOffset = 0;  // of the byte with the bit that says whether there is a value
  std::byte NullBit{0};
  const TStoredType* StoredType = nullptr;

  // Length and kind as a mapping rule makes them; without one, the field's own.
  virtual std::int32_t GetMapLength() const { return Length; }
  virtual TDataType GetMapDataType() const { return DataType; }
};

class TFieldDescs {
 public:
  TFieldDesc& Add(std::unique_ptr<TFieldDesc> field);  // numbers it by its position
  void Clear() { fields_.clear(); }

  int Count() const { return static_cast<int>(fields_.size()); }
  TFieldDesc& operator[](int index) const { return *fields_[static_cast<std::size_t>(index)]; }
  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }

  // By name, else by an attribute's name or by actual name, without regard to case; null when there
  // is none.
  TFieldDesc* FindField(std::string_view name) const;
  TFieldDesc& FieldByName(std::string_view name) const;  // Exception "Field %s not found"

 private:
  std::vector<std::unique_ptr<TFieldDesc>> fields_;
};

}  // namespace vornask
