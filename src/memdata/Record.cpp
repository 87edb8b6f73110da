/*
 * Stores and reads the values that a record only refers to: texts and bytes in heap buffers, and
 * blobs, variants and other shared objects. Writers make a buffer or an object that carries one
 * count and pass it down to SetRef, which puts it in the record and releases what was there.
 * Large-object fields may hold either form: they start as a plain buffer when written as bytes and
 * become a TBlob when GetBlob first asks for one.
 */
#include "memdata/Record.h"

#include "foundation/Exceptions.h"
#include "memdata/Messages.h"

namespace vornask {

// The record takes over the count that `value` carries; nothing is added here.
void TRecord::SetRef(const TFieldDesc& field, const TValueRef& value) const {
  const TValueRef old = GetRef(field);
  value.Store(bytes_ + field.DataOffset);
  old.Release(*heap_);
}

std::span<const std::uint8_t> TRecord::GetBytes(const TFieldDesc& field) const {
  const TValueRef value = GetRef(field);
  if (!value.IsObject()) {
    const auto content = TStringHeap::Content(value.Buffer());
    return {reinterpret_cast<const std::uint8_t*>(content.data()), content.size()};
  }
  // Variants and structured values are objects too, so the cast below holds only for the blob
  // kinds.
  Assert(IsBlobDataType(field.DataType), daconsts::sneedblobtype);
  return static_cast<const TBlob*>(value.Object())->Bytes();
}

std::string_view TRecord::GetText(const TFieldDesc& field) const { return AsText(GetBytes(field)); }

std::u16string_view TRecord::GetWideText(const TFieldDesc& field) const {
  const auto bytes = GetBytes(field);
  return {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / sizeof(char16_t)};
}

void TRecord::StoreBuffer(const TFieldDesc& field, std::byte* buffer) {
  SetRef(field, TValueRef(buffer));
  SetNull(field, false);
}

// The bytes are copied before StoreBuffer releases the old value, so they may be a view of this
// very field.
void TRecord::StoreBytes(const TFieldDesc& field, const void* bytes, std::size_t size) {
  std::byte* buffer = heap_->NewBuf(size);
  if (size > 0) std::memcpy(buffer, bytes, size);
  StoreBuffer(field, buffer);
}

void TRecord::SetText(const TFieldDesc& field, std::u16string_view text) {
  StoreBuffer(field, heap_->NewUtf8(text));
}

void TRecord::SetText(const TFieldDesc& field, std::string_view text) {
  StoreBytes(field, text.data(), text.size());
}

void TRecord::SetWideText(const TFieldDesc& field, std::u16string_view text) {
  StoreBytes(field, text.data(), text.size() * sizeof(char16_t));
}

void TRecord::SetBytes(const TFieldDesc& field, std::span<const std::uint8_t> bytes) {
  StoreBytes(field, bytes.data(), bytes.size());
}

// Leaves the null bit alone, which lets the const GetBlob swap the form of a value that is already
// there. Detach hands the caller's count to the record.
void TRecord::StoreObject(const TFieldDesc& field, Ref<TSharedObject> object) const {
  heap_->NoteObject();
  SetRef(field, TValueRef(object.Detach()));
}

TSharedObject* TRecord::GetObject(const TFieldDesc& field) const {
  const TValueRef value = GetRef(field);
  return value.IsObject() ? value.Object() : nullptr;
}

void TRecord::SetObject(const TFieldDesc& field, Ref<TSharedObject> object) {
  if (!object) return SetNull(field);
  StoreObject(field, std::move(object));
  SetNull(field, false);
}

TBlob* TRecord::FindBlob(const TFieldDesc& field) const {
  return IsBlobDataType(field.DataType) ? static_cast<TBlob*>(GetObject(field)) : nullptr;
}

TBlob* TRecord::GetBlob(const TFieldDesc& field) const {
  Assert(IsBlobDataType(field.DataType), daconsts::sneedblobtype);
  if (IsNull(field)) return nullptr;
  if (TBlob* blob = FindBlob(field)) return blob;
  auto blob = MakeRef<TBlob>(field.DataType == dkWideMemo);
  blob->SetAsBytes(GetBytes(field));
  // This releases the buffer that was just copied, so views of the field taken earlier can't be
  // relied on any more. The record's own reference keeps the blob alive when the local one ends.
  StoreObject(field, blob);
  return blob.get();
}

void TRecord::SetBlob(const TFieldDesc& field, Ref<TBlob> blob) {
  Assert(IsBlobDataType(field.DataType), daconsts::sneedblobtype);
  if (!blob || blob->IsNull()) return SetNull(field);
  // The memo kinds dictate whether the content is Unicode; a dkBlob field leaves the blob's own
  // setting as it is.
  if (field.DataType != dkBlob) blob->SetIsUnicode(field.DataType == dkWideMemo);
  SetObject(field, blob);
}

const TVariant& TRecord::GetVariant(const TFieldDesc& field) const {
  // Static, because the caller gets a reference that has to outlive this call.
  static const TVariant kEmpty;
  const auto* object = static_cast<const TVariantObject*>(GetObject(field));
  return object ? object->Value : kEmpty;
}

void TRecord::SetVariant(const TFieldDesc& field, const TVariant& value) {
  // Empty and Null both become a null field, so GetVariant can't tell them apart afterwards.
  if (value.IsEmptyOrNull()) return SetNull(field);
  auto object = MakeRef<TVariantObject>();
  object->Value = value;
  SetObject(field, object);
}

}  // namespace vornask
