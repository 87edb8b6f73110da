// Where records lie in memory: their columns and layout, their texts, and the items that hold them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "memdata/FieldDesc.h"
#include "memdata/Items.h"
#include "memdata/RecordLayout.h"
#include "memdata/StringHeap.h"

namespace vornask {

struct TRecordStore {
  TFieldDescs Fields;
  std::shared_ptr<TRecordLayout> Layout = std::make_shared<TRecordLayout>();
  TStringHeap StringHeap;
  TBlockManager Blocks;

  TRecord RecordOf(TItemHeader* item) { return {item->Record(), StringHeap}; }

  // Copies values into a record without any. Texts are shared, since nobody changes them in place.
  void CopyRecord(const std::byte* source, std::byte* target);
  // An item of its own with the same values; freed here like every other one. Null is ignored.
  TItemHeader* CopyItem(TItemHeader* item);
  void FreeItem(TItemHeader* item);
  // Gives the values of an item to another one and frees it.
  void MoveItem(TItemHeader* source, TItemHeader* target);
};

}  // namespace vornask
