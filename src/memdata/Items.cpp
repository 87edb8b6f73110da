#include "memdata/Items.h"

#include <cstdlib>
#include <limits>
#include <new>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "memdata/Messages.h"

namespace vornask {

void TBlockManager::SetRecordSize(std::uint32_t size) {
  if (size == recordSize_) return;
  Assert(blocks_.size() == freeIds_.size(), daconsts::sRecordSizeFixed);
  recordSize_ = size;
}

std::size_t TBlockManager::ItemSize() const {
  constexpr std::size_t kAlignment = alignof(TItemHeader);
  return sizeof(TItemHeader) + (recordSize_ + kAlignment - 1) / kAlignment * kAlignment;
}

TItemHeader* TBlockManager::ItemAt(TBlockHeader* block, std::int32_t index) const {
  auto* items = reinterpret_cast<std::byte*>(block + 1);
  return reinterpret_cast<TItemHeader*>(items + static_cast<std::size_t>(index) * ItemSize());
}

TBlockHeader* TBlockManager::AllocBlock(std::int32_t itemCount) {
  const std::uint64_t size =
      sizeof(TBlockHeader) + static_cast<std::uint64_t>(itemCount) * ItemSize();
  if (itemCount < 0 || size > std::numeric_limits<std::int32_t>::max())
    throw Exception(Format(daconsts::sCannotAllocRows, itemCount, recordSize_));
  void* memory = std::calloc(1, size);  // a header of zero bytes is a new one
  if (!memory) throw std::bad_alloc();
  auto* block = static_cast<TBlockHeader*>(memory);
  block->ItemCount = itemCount;
  for (std::int32_t i = 0; i < itemCount; ++i) ItemAt(block, i)->Block = block;
  return block;
}

void TBlockManager::FreeBlock(TBlockHeader* block) { std::free(block); }

void TBlockManager::FreeAllBlocks() {
  for (TBlockHeader* block : blocks_) std::free(block);
  blocks_.clear();
  freeIds_.clear();
  freeItems_ = nullptr;
}

void TBlockManager::TakeItems(TBlockHeader* block, std::int32_t used) {
  if (freeIds_.empty()) {
    freeIds_.push_back(static_cast<std::uint32_t>(blocks_.size()));
    blocks_.push_back(nullptr);
  }
  block->Id = freeIds_.back();
  freeIds_.pop_back();
  blocks_[block->Id] = block;
  block->UsedItems = used;
  for (std::int32_t i = 0; i < used; ++i) ItemAt(block, i)->Serial = ++lastSerial_;
  for (std::int32_t i = block->ItemCount; i-- > used;) LinkFree(ItemAt(block, i));
}

TItemHeader* TBlockManager::AllocItem() {
  if (!freeItems_) TakeItems(AllocBlock(kDefaultItemCount), 0);
  TItemHeader* item = freeItems_;
  UnlinkFree(item);
  TBlockHeader* block = item->Block;
  std::memset(static_cast<void*>(item), 0, ItemSize());
  item->Block = block;
  item->Serial = ++lastSerial_;
  ++block->UsedItems;
  return item;
}

void TBlockManager::FreeItem(TItemHeader* item) {
  Assert(item->Serial != 0, daconsts::sItemFreedTwice);
  TBlockHeader* block = item->Block;
  item->Serial = 0;
  LinkFree(item);
  if (--block->UsedItems > 0) return;
  for (std::int32_t i = 0; i < block->ItemCount; ++i) UnlinkFree(ItemAt(block, i));
  blocks_[block->Id] = nullptr;
  freeIds_.push_back(block->Id);
  FreeBlock(block);
}

void TBlockManager::LinkFree(TItemHeader* item) {
  item->Prev = nullptr;
  item->Next = freeItems_;
  if (freeItems_) freeItems_->Prev = item;
  freeItems_ = item;
}

void TBlockManager::UnlinkFree(TItemHeader* item) {
  (item->Prev ? item->Prev->Next : freeItems_) = item->Next;
  if (item->Next) item->Next->Prev = item->Prev;
}

TItemId TBlockManager::IdOf(TItemHeader* item) const {
  const auto offset =
      reinterpret_cast<std::byte*>(item) - reinterpret_cast<std::byte*>(ItemAt(item->Block, 0));
  return {item->Serial, item->Block->Id,
          static_cast<std::int32_t>(static_cast<std::size_t>(offset) / ItemSize())};
}

TItemHeader* TBlockManager::Find(const TItemId& id) const {
  TBlockHeader* block = id.Block < blocks_.size() ? blocks_[id.Block] : nullptr;
  if (id.Serial == 0 || !block || id.Index >= block->ItemCount) return nullptr;
  TItemHeader* item = ItemAt(block, id.Index);
  return item->Serial == id.Serial ? item : nullptr;
}

}  // namespace vornask
