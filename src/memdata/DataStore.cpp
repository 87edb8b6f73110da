#include "memdata/DataStore.h"

#include <cstring>

namespace vornask {

void TDataStore::UnlinkItem(TItemHeader* item) {
  (item->Prev ? item->Prev->Next : FirstItem) = item->Next;
  (item->Next ? item->Next->Prev : LastItem) = item->Prev;
}

void TDataStore::CopyRecord(const std::byte* source, std::byte* target) {
  Layout->AddRef(source);
  std::memcpy(target, source, Layout->RecordSize());
  TRecord record(target, StringHeap);
  for (const auto& field : Fields)
    if (const TBlob* shared = record.FindBlob(*field)) {
      auto blob = MakeRef<TBlob>();
      blob->CopyFrom(*shared);
      record.SetBlob(*field, blob);
    }
}

TItemHeader* TDataStore::CopyItem(TItemHeader* item) {
  TItemHeader* copy = Blocks.AllocItem();
  CopyRecord(item->Record(), copy->Record());
  return copy;
}

void TDataStore::FreeItem(TItemHeader* item) {
  if (!item) return;
  Layout->Release(item->Record(), StringHeap);
  Blocks.FreeItem(item);
}

void TDataStore::MoveItem(TItemHeader* source, TItemHeader* target) {
  Layout->Release(target->Record(), StringHeap);
  std::memcpy(target->Record(), source->Record(), Layout->RecordSize());
  Blocks.FreeItem(source);
}

void TDataStore::LeaveItem(TItemHeader* item) {
  TItemHeader* neighbour = NextVisible(item->Next);
  if (!neighbour) neighbour = PriorVisible(item->Prev);
  for (TPosition* position : Positions)
    if (position->Item == item) *position = {neighbour, !neighbour, !neighbour};
}

void TDataStore::RemoveItem(TItemHeader* item) {
  LeaveItem(item);
  UnlinkItem(item);
  FreeItem(item);
  if (FirstItem) return;
  for (TPosition* position : Positions) *position = {};
}

void TDataStore::FreeRecords() {
  const bool hasObjects = StringHeap.HasObjects();
  const std::uint64_t generation = StringHeap.Generation();
  StringHeap.Clear();
  if (hasObjects) {
    const auto release = [&](TItemHeader* item) {
      if (item) Layout->Release(item->Record(), StringHeap, generation);
    };
    for (TItemHeader* item = FirstItem; item; item = item->Next) release(item);
    for (const auto& [number, change] : Changes.Items()) {
      release(change.Rollback);
      release(change.RestoreItem);
    }
  }
  Changes.Clear();
  UnsortedOrder.clear();
  Blocks.FreeAllBlocks();
  FirstItem = LastItem = FirstFetched = nullptr;
  RecordCount = RecNoOffset = 0;
  for (TPosition* position : Positions) *position = {};
}

}  // namespace vornask
