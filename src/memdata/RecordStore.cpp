/*
 * Copies, moves and frees whole records while keeping the counts of their texts and objects right.
 * A copy raises the counts and a move leaves them as they are.
 */
#include "memdata/RecordStore.h"

#include <cstring>

namespace vornask {

void TRecordStore::CopyRecord(const std::byte* source, std::byte* target) {
  Layout->AddRef(source);
  std::memcpy(target, source, Layout->RecordSize());
  TRecord record(target, StringHeap);
  for (const auto& field : Fields)
    if (const TBlob* shared = record.FindBlob(*field)) {
      // Blobs can be changed in place, so the copy gets its own. SetBlob releases the count on the
      // shared one that AddRef took above.
      auto blob = MakeRef<TBlob>();
      blob->CopyFrom(*shared);
      record.SetBlob(*field, blob);
    }
}

TItemHeader* TRecordStore::CopyItem(TItemHeader* item) {
  TItemHeader* copy = Blocks.AllocItem();
  CopyRecord(item->Record(), copy->Record());
  return copy;
}

void TRecordStore::FreeItem(TItemHeader* item) {
  if (!item) return;
  Layout->Release(item->Record(), StringHeap);
  Blocks.FreeItem(item);
}

void TRecordStore::MoveItem(TItemHeader* source, TItemHeader* target) {
  Layout->Release(target->Record(), StringHeap);
  std::memcpy(target->Record(), source->Record(), Layout->RecordSize());
  // Only the item goes: its references now belong to the target.
  Blocks.FreeItem(source);
}

}  // namespace vornask
