// One record as it lies in memory, seen through field descriptors. This is the only place that
// knows how a value is stored; the driver writes through it while it fetches, and readers read
// through it. A TRecord is a view: small, passed by value, valid as long as the record and its data
// set.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

#include "foundation/Variant.h"
#include "memdata/Blob.h"
#include "memdata/FieldDesc.h"
#include "memdata/Messages.h"
#include "memdata/StringHeap.h"

namespace vornask {

// The place of a value that lies outside the record: in a buffer of the string heap, or in a shared
// object of which the record holds one reference.
class TValueRef {
 public:
  TValueRef() = default;  // an empty text
  explicit TValueRef(std::byte* buffer) : bits_(reinterpret_cast<std::uintptr_t>(buffer)) {}
  explicit TValueRef(TSharedObject* object)
      : bits_(reinterpret_cast<std::uintptr_t>(object) | kObject) {}

  bool IsObject() const { return (bits_ & kObject) != 0; }
  TSharedObject* Object() const { return reinterpret_cast<TSharedObject*>(bits_ & ~kObject); }
  std::byte* Buffer() const { return reinterpret_cast<std::byte*>(bits_); }

  void AddRef() const { IsObject() ? Object()->AddRef() : TStringHeap::AddRefStr(Buffer()); }
  void Release(TStringHeap& heap) const {
    IsObject() ? Object()->Release() : heap.DisposeBuf(Buffer());
  }

  static TValueRef Load(const std::byte* place) {
    TValueRef value;
    std::memcpy(&value, place, sizeof(value));
    return value;
  }
  void Store(std::byte* place) const { std::memcpy(place, this, sizeof(*this)); }

 private:
  static constexpr std::uintptr_t kObject = 1;  // no address is odd

  std::uintptr_t bits_ = 0;
};

// Whether values of this type lie in the record itself.
template <class T>
inline constexpr bool kIsInRecord = std::is_trivially_copyable_v<T>;

class TRecord {
 public:
  TRecord(std::byte* bytes, TStringHeap& heap) : bytes_(bytes), heap_(&heap) {}

  std::byte* Bytes() const { return bytes_; }

  // A new record is all null. Setting a value makes its field not null; making it null drops the
  // value.
  bool IsNull(const TFieldDesc& field) const {
    return (bytes_[field.NullOffset] & field.NullBit) == std::byte{0};
  }
  void SetNull(const TFieldDesc& field) {
    bytes_[field.NullOffset] &= ~field.NullBit;
    if (field.StoredType == &StoredTypeOf<TValueRef>) SetRef(field, {});
  }
  void SetNull(const TFieldDesc& field, bool value) {
    if (value)
      SetNull(field);
    else
      bytes_[field.NullOffset] |= field.NullBit;
  }

  // Values of a fixed size: numbers, booleans, TBcd, TDateTime, the time stamps. T is the type that
  // DataTypes.def names for the field's kind; EAssertionFailed for another.
  template <class T>
  T Get(const TFieldDesc& field) const {
    static_assert(kIsInRecord<T>);
    T value;
    std::memcpy(&value, PlaceOf<T>(field), sizeof(T));
    return value;
  }
  template <class T>
  void Set(const TFieldDesc& field, const T& value) {
    static_assert(kIsInRecord<T>);
    std::memcpy(PlaceOf<T>(field), &value, sizeof(T));
    SetNull(field, false);
  }

  // Texts and bytes of every kind, large objects included, whole whatever length the field is said
  // to have. A view is valid until the value changes or the record is released; null gives an empty
  // one.
  std::string_view GetText(const TFieldDesc& field) const;
  std::u16string_view GetWideText(const TFieldDesc& field) const;
  std::span<const std::uint8_t> GetBytes(const TFieldDesc& field) const;
  void SetText(const TFieldDesc& field, std::string_view text);
  void SetText(const TFieldDesc& field, std::u16string_view text);  // as UTF-8
  void SetWideText(const TFieldDesc& field, std::u16string_view text);
  void SetBytes(const TFieldDesc& field, std::span<const std::uint8_t> bytes);

  // The value of a large-object field as an object that can be changed in parts, made on first use;
  // null while the field is null. Whoever only reads the value takes the views above.
  TBlob* GetBlob(const TFieldDesc& field) const;
  void SetBlob(const TFieldDesc& field, Ref<TBlob> blob);

  TBlob* FindBlob(const TFieldDesc& field) const;  // only an object made earlier

  // A value of any kind, as the type that DataTypes.def names for its kind. Setting another
  // type throws EConvertError.
  TVariant GetValue(const TFieldDesc& field) const;
  void SetValue(const TFieldDesc& field, const TVariant& value);

  // The value of a structured field (TDBObject); null while there is none.
  TSharedObject* GetObject(const TFieldDesc& field) const;
  void SetObject(const TFieldDesc& field, Ref<TSharedObject> object);

  // The value of a dkVariant field.
  const TVariant& GetVariant(const TFieldDesc& field) const;
  void SetVariant(const TFieldDesc& field, const TVariant& value);

 private:
  template <class T>
  std::byte* PlaceOf(const TFieldDesc& field) const {
    Assert(field.StoredType == &StoredTypeOf<T>, daconsts::sOtherValueType);
    return bytes_ + field.DataOffset;
  }
  TValueRef GetRef(const TFieldDesc& field) const {
    return TValueRef::Load(PlaceOf<TValueRef>(field));
  }
  void SetRef(const TFieldDesc& field, const TValueRef& value) const;  // releases the old one
  void StoreBytes(const TFieldDesc& field, const void* bytes, std::size_t size);
  void StoreBuffer(const TFieldDesc& field, std::byte* buffer);
  void StoreObject(const TFieldDesc& field, Ref<TSharedObject> object) const;

  std::byte* bytes_;
  TStringHeap* heap_;
};

}  // namespace vornask
