/*
 * Empties a store: texts, objects, change copies, sort, items and blocks.
 */
#include "memdata/DataStore.h"

namespace vornask {

void TDataStore::FreeRecords() {
  const bool hasObjects = StringHeap.HasObjects();
  const std::uint64_t generation = StringHeap.Generation();
  StringHeap.Clear();
  if (hasObjects) {
    // Copies kept for changes are released along with the current items, before their blocks are
    // freed.
    std::vector<TItemHeader*> items = Changes.Copies();
    for (TItemHeader* item : Items.All()) items.push_back(item);
    for (TItemHeader* item : items) Layout->Release(item->Record(), StringHeap, generation);
  }
  Changes.Clear();
  Sort.Forget();
  Items.Clear();
  Blocks.FreeAllBlocks();
}

}  // namespace vornask
