/*
 * Assigns each field its null bit and, unless it is a child field, its place in the record, and
 * remembers the offsets of the references. AddRef and Release walk just those offsets, so they
 * need no field list.
 */
#include "memdata/RecordLayout.h"

#include "memdata/Record.h"

namespace vornask {
namespace {

const TStoredType* StoredTypeFor(TDataType type) {
  return WithValueType(type, []<class T>(std::type_identity<T>) -> const TStoredType* {
    if constexpr (kIsInRecord<T>)
      return &StoredTypeOf<T>;
    else
      return &StoredTypeOf<TValueRef>;
  });
}

}  // namespace

void TRecordLayout::InitFields(const TFieldDescs& fields) {
  recordSize_ = 0;
  references_.clear();
  constexpr std::uint32_t kBits = 8;
  std::uint32_t number = 0;
  for (const auto& field : fields) {
    // The null bits are reserved first and therefore start at offset 0. The tenth field has number
    // 9: byte 1, bit value 2.
    if (number % kBits == 0) Reserve(1);
    field->NullOffset = number / kBits;
    field->NullBit = std::byte{1} << number++ % kBits;
  }
  for (const auto& field : fields) {
    // A child field has a null bit but no storage; its value is part of the parent's object.
    if (field->ParentField) continue;
    field->StoredType = StoredTypeFor(field->DataType);
    field->DataOffset = Reserve(field->StoredType->Size);
    if (field->StoredType == &StoredTypeOf<TValueRef>) references_.push_back(field->DataOffset);
  }
}

void TRecordLayout::AddRef(const std::byte* record) const {
  for (const std::uint32_t offset : references_) TValueRef::Load(record + offset).AddRef();
}

void TRecordLayout::Release(std::byte* record, TStringHeap& heap, std::uint64_t generation) const {
  const bool buffersLive = generation == heap.Generation();
  for (const std::uint32_t offset : references_) {
    const TValueRef value = TValueRef::Load(record + offset);
    // Shared objects don't live in the heap's blocks, so they are released even after it was
    // cleared.
    if (buffersLive || value.IsObject()) value.Release(heap);
    // An empty reference makes a second Release of the same record harmless.
    TValueRef().Store(record + offset);
  }
}

}  // namespace vornask
