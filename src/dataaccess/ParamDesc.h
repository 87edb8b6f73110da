// One parameter of a command: name, kind, direction and value, or an array of values for a command
// that runs once for each.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/Variant.h"
#include "memdata/Blob.h"
#include "typemap/DataTypes.h"

namespace vornask {

enum class TParamDirection : std::uint8_t { pdUnknown, pdInput, pdOutput, pdInputOutput, pdResult };

class TParamDesc {
 public:
  TParamDesc() : values_(1) {}
  virtual ~TParamDesc() = default;

  void Assign(const TParamDesc& source);           // all but its values
  void Clear() { values_.assign(1, TVariant()); }  // one value again, and none

  const std::string& GetName() const { return name_; }
  void SetName(std::string_view name) { name_ = name; }
  TDataType GetDataType() const { return dataType_; }
  // A change drops arrays and blobs, which are laid out for their kind; a single value stays.
  void SetDataType(TDataType type);
  TDataType GetSubDataType() const { return subDataType_; }
  void SetSubDataType(TDataType type) { subDataType_ = type; }
  TParamDirection GetParamType() const { return paramType_; }
  void SetParamType(TParamDirection type) { paramType_ = type; }
  std::int32_t GetSize() const { return size_; }
  void SetSize(std::int32_t size) { size_ = size; }

  // A single value, or the first of an array. Setting an array of variants sets all values.
  const TVariant& GetValue() const { return values_.front(); }
  void SetValue(TVariant value);
  void SetText(std::string_view text) { values_.front().SetText(text); }
  bool GetNull() const { return IsNull(GetValue()); }  // no value, or the database's NULL
  void SetNull(bool value) { values_.front() = value ? TVariant(TVariant::Null{}) : TVariant(); }

  // Values by index, for a command that runs once for each of them. ERangeError outside the array.
  std::int32_t GetArraySize() const { return static_cast<std::int32_t>(values_.size()); }
  void SetArraySize(std::int32_t count);  // drops the values when the count changes
  const TVariant& GetItemValue(std::int32_t index) const { return values_[Checked(index)]; }
  void SetItemValue(std::int32_t index, TVariant value) {
    values_[Checked(index)] = std::move(value);
  }
  bool GetItemNull(std::int32_t index) const { return IsNull(GetItemValue(index)); }
  void SetItemNull(std::int32_t index) { SetItemValue(index, TVariant::Null{}); }

  // The blob of a large-object parameter's value; made on first use.
  TBlob& GetItemBlob(std::int32_t index);

 private:
  static bool IsNull(const TVariant& value) {
    return value.IsEmptyOrNull() || (value.Is<TVariant::Object>() && IsNullBlob(value));
  }
  static bool IsNullBlob(const TVariant& value);
  std::size_t Checked(std::int32_t index) const;

  std::string name_;
  TDataType dataType_ = dkUnknown;
  TDataType subDataType_ = dkUnknown;
  TParamDirection paramType_ = TParamDirection::pdUnknown;
  std::int32_t size_ = 0;
  std::vector<TVariant> values_;
};

class TParamDescs {
 public:
  TParamDesc& Add(std::unique_ptr<TParamDesc> param);
  void Clear() { params_.clear(); }
  int Count() const { return static_cast<int>(params_.size()); }
  TParamDesc& operator[](int index) const { return *params_[static_cast<std::size_t>(index)]; }
  auto begin() const { return params_.begin(); }
  auto end() const { return params_.end(); }

  int IndexOfName(std::string_view name) const;  // without regard to case; -1 when absent
  TParamDesc* FindParam(std::string_view name) const;

 private:
  std::vector<std::unique_ptr<TParamDesc>> params_;
};

}  // namespace vornask
