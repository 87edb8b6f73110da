// Where the values of a record lie: a bit for each field, which says whether there is a value, and
// then the values, in the order of the field list and without gaps. Texts, byte strings and large
// objects take a reference of 8 bytes, whatever their length; a record is therefore small and its
// size doesn't depend on what the columns allow. A record of zero bytes is a record whose fields
// are all null.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "memdata/FieldDesc.h"
#include "memdata/StringHeap.h"

namespace vornask {

class TRecordLayout {
 public:
  // Gives each field its place.
  void InitFields(const TFieldDescs& fields);
  // Adds room of the caller's own, such as a record set's change marks; answers its offset.
  std::uint32_t Reserve(std::uint32_t size) {
    return std::exchange(recordSize_, recordSize_ + size);
  }

  std::uint32_t RecordSize() const { return recordSize_; }

  // Ends a record: releases what it refers to and leaves it without references. When the heap was
  // cleared since `generation`, only the record's shared objects are still there to be released.
  void Release(std::byte* record, TStringHeap& heap, std::uint64_t generation) const;
  void Release(std::byte* record, TStringHeap& heap) const {
    Release(record, heap, heap.Generation());
  }
  // For a record whose bytes were copied: both refer to the same texts and objects now.
  void AddRef(const std::byte* record) const;

 private:
  std::uint32_t recordSize_ = 0;
  std::vector<std::uint32_t> references_;  // offsets
};

}  // namespace vornask
