#include "memdata/DataStore.h"

namespace vornask {

void TDataStore::FreeRecords() {
  const bool hasObjects = StringHeap.HasObjects();
  const std::uint64_t generation = StringHeap.Generation();
  StringHeap.Clear();
  for (TItemHeader* item = hasObjects ? FirstItem : nullptr; item; item = item->Next)
    Layout->Release(item->Record(), StringHeap, generation);
  Blocks.FreeAllBlocks();
  FirstItem = LastItem = nullptr;
  RecordCount = RecNoOffset = 0;
}

}  // namespace vornask
