#include "memdata/RecordLayout.h"

#include <cstring>

#include "foundation/Bcd.h"
#include "foundation/DateTime.h"
#include "foundation/QXTimeStamp.h"
#include "memdata/Record.h"

namespace vornask {
namespace {

struct TPlace {
  std::uint32_t size, alignment;
  bool isReference = false;
};

template <class T>
constexpr TPlace PlaceOf{sizeof(T), alignof(T)};

// How a value lies in the record; every kind that isn't named is held by reference.
TPlace StoredPlace(TDataType type) {
  switch (type) {
    case dkInt8:
    case dkUInt8:
      return PlaceOf<std::int8_t>;
    case dkInt16:
    case dkUInt16:
    case dkBoolean:
      return PlaceOf<std::int16_t>;
    case dkInt32:
    case dkUInt32:
      return PlaceOf<std::int32_t>;
    case dkInt64:
    case dkUInt64:
    case dkBCD:
      return PlaceOf<std::int64_t>;
    case dkSingle:
      return PlaceOf<float>;
    case dkDouble:
    case dkCurrency:
      return PlaceOf<double>;
    case dkExtended:
      return {sizeof(long double), 8};  // a record is aligned to 8 bytes
    case dkFmtBCD:
      return PlaceOf<TBcd>;
    case dkDate:
    case dkTime:
    case dkDateTime:
      return PlaceOf<TDateTime>;
    case dkSQLTimeStamp:
    case dkPythonTime:
    case dkPythonTimeStamp:
      return PlaceOf<TSQLTimeStamp>;
    case dkSQLTimeStampOffset:
      return PlaceOf<TSQLTimeStampOffset>;
    default:
      return {sizeof(TValueRef), alignof(TValueRef), true};
  }
}

}  // namespace

std::int32_t GetDataTypeSize(TDataType type, std::uint16_t length) {
  switch (type) {
    case dkString:
      return length + 3;
    case dkWideString:
      return 2 * length + 4;
    case dkBytes:
    case dkVarBytes:
      return length + 2;
    case dkHeapString:
    case dkHeapWideString:
    case dkHeapVarBytes:
    case dkExtended:
      return 10;
    case dkInt8:
    case dkInt16:
    case dkUInt8:
    case dkUInt16:
    case dkBoolean:
      return 2;
    case dkInt32:
    case dkUInt32:
    case dkSingle:
      return 4;
    case dkFmtBCD:
      return 34;
    case dkSQLTimeStamp:
    case dkPythonTimeStamp:
      return 16;
    case dkSQLTimeStampOffset:
      return 20;
    case dkGuid:
      return 41;
    case dkPythonTime:
      return 12;
    default:
      return 8;
  }
}

void TRecordLayout::InitFields(const TFieldDescs& fields) {
  recordSize_ = 0;
  references_.clear();
  for (const auto& field : fields) field->NullOffset = Reserve(1);
  for (const auto& field : fields) {
    if (field->ParentField) continue;
    const TPlace place = StoredPlace(field->DataType);
    field->DataOffset = Reserve(place.size, place.alignment);
    field->Room = place.size;
    field->IsReference = place.isReference;
    if (field->IsReference) references_.push_back(field->DataOffset);
  }
}

std::uint32_t TRecordLayout::Reserve(std::uint32_t size, std::uint32_t alignment) {
  const std::uint32_t offset = (recordSize_ + alignment - 1) / alignment * alignment;
  recordSize_ = offset + size;
  return offset;
}

void TRecordLayout::AddRef(const std::byte* record) const {
  for (const std::uint32_t offset : references_) TValueRef::Load(record + offset).AddRef();
}

void TRecordLayout::Release(std::byte* record, TStringHeap& heap, std::uint64_t generation) const {
  const bool buffersLive = generation == heap.Generation();
  for (const std::uint32_t offset : references_) {
    const TValueRef value = TValueRef::Load(record + offset);
    if (buffersLive || value.IsObject()) value.Release(heap);
    TValueRef().Store(record + offset);
  }
}

}  // namespace vornask
