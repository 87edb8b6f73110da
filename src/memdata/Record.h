// One record as it lies in memory, seen through field descriptors. This is the only place that
// knows how a value is stored; the driver writes through it while it fetches, and readers read
// through it. A TRecord is a view: small, passed by value, valid as long as the record and its data
// set.
#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

#include "memdata/Blob.h"
#include "memdata/FieldDesc.h"
#include "memdata/StringHeap.h"

namespace vornask {

class TRecord {
 public:
  TRecord(std::byte* bytes, TStringHeap& heap) : bytes_(bytes), heap_(&heap) {}

  std::byte* Bytes() const { return bytes_; }

  bool IsNull(const TFieldDesc& field) const { return bytes_[field.NullOffset] != std::byte{0}; }
  void SetNull(const TFieldDesc& field, bool value) { bytes_[field.NullOffset] = std::byte{value}; }

  // Values of a fixed size: integers, floats, TBcd, TDateTime, the time stamps. T is the stored
  // form of the field's kind, which the caller chose once when the field was described.
  template <class T>
  T Get(const TFieldDesc& field) const {
    static_assert(std::is_trivially_copyable_v<T>);
    assert(sizeof(T) <= field.Room);
    T value;
    std::memcpy(&value, bytes_ + field.DataOffset, sizeof(T));
    return value;
  }
  template <class T>
  void Set(const TFieldDesc& field, const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    assert(sizeof(T) <= field.Room);
    std::memcpy(bytes_ + field.DataOffset, &value, sizeof(T));
  }
  bool GetBoolean(const TFieldDesc& field) const { return Get<std::uint16_t>(field) != 0; }
  void SetBoolean(const TFieldDesc& field, bool value) {
    Set<std::uint16_t>(field, value ? 0xFFFF : 0);
  }

  // Text and bytes, wherever their kind keeps them: in the record or in the string heap. What is
  // longer than its field is cut, texts between whole characters. A view is valid until the record
  // changes or is released.
  std::string_view GetText(const TFieldDesc& field) const;
  std::u16string_view GetWideText(const TFieldDesc& field) const;
  std::span<const std::uint8_t> GetBytes(const TFieldDesc& field) const;
  void SetText(const TFieldDesc& field, std::string_view text);
  void SetWideText(const TFieldDesc& field, std::u16string_view text);
  void SetBytes(const TFieldDesc& field, std::span<const std::uint8_t> bytes);

  // The blob of a large-object field; null while it has no value. The record holds one reference.
  TBlob* GetBlob(const TFieldDesc& field) const;
  void SetBlob(const TFieldDesc& field, Ref<TBlob> blob);

 private:
  std::byte* bytes_;
  TStringHeap* heap_;
};

}  // namespace vornask
