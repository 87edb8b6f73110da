/*
 * Hands out items from blocks and frees a block as soon as its last used item is given back. A
 * block's slot in blocks_ is reused through freeIds_, but its serial is new each time, so an id
 * made by IdOf stops matching once its block is gone. Items find their block by address, from
 * their index and the item size, which is why the record size is fixed while blocks exist.
 */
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
  // Equal sizes mean that every slot is free.
  Assert(blocks_.size() == freeIds_.size(), daconsts::sRecordSizeFixed);
  recordSize_ = size;
}

std::size_t TBlockManager::ItemSize() const {
  constexpr std::size_t kAlignment = alignof(TItemHeader);
  // Rounds the record up so that the next header is aligned: at an alignment of 8, 13 bytes would
  // take 16.
  return sizeof(TItemHeader) + (recordSize_ + kAlignment - 1) / kAlignment * kAlignment;
}

TItemHeader* TBlockManager::ItemAt(TBlockHeader* block, std::int32_t index) const {
  auto* items = reinterpret_cast<std::byte*>(block + 1);
  return reinterpret_cast<TItemHeader*>(items + static_cast<std::size_t>(index) * ItemSize());
}

TBlockHeader* TBlockManager::AllocBlock(std::int32_t itemCount) {
  const std::uint64_t size =
      sizeof(TBlockHeader) + static_cast<std::uint64_t>(itemCount) * ItemSize();
  constexpr std::int32_t kMaxItemCount = std::numeric_limits<std::uint16_t>::max() + 1;
  // The count is limited because an item's Index has 16 bits, so 65535 is the last one.
  if (itemCount < 0 || itemCount > kMaxItemCount || size > std::numeric_limits<std::int32_t>::max())
    throw Exception(Format(daconsts::sCannotAllocRows, itemCount, recordSize_));
  void* memory = std::calloc(1, size);  // a header of zero bytes is a new one
  if (!memory) throw std::bad_alloc();
  auto* block = static_cast<TBlockHeader*>(memory);
  block->ItemCount = itemCount;
  return block;
}

void TBlockManager::FreeBlock(TBlockHeader* block) { std::free(block); }

void TBlockManager::FreeAllBlocks() {
  for (TBlockHeader* block : blocks_) std::free(block);
  blocks_.clear();
  freeIds_.clear();
  open_ = nullptr;
}

void TBlockManager::TakeItems(TBlockHeader* block, std::int32_t used) {
  if (freeIds_.empty()) {
    freeIds_.push_back(static_cast<std::uint32_t>(blocks_.size()));
    blocks_.push_back(nullptr);
  }
  block->Id = freeIds_.back();
  freeIds_.pop_back();
  blocks_[block->Id] = block;
  block->Serial = ++lastSerial_;
  block->GivenItems = block->UsedItems = used;
  for (std::int32_t i = 0; i < used; ++i) {
    TItemHeader* item = ItemAt(block, i);
    item->Index = static_cast<std::uint16_t>(i);
    item->IsUsed = true;
  }
  if (used < block->ItemCount) open_ = block;
}

TItemHeader* TBlockManager::AllocItem() {
  if (!open_) TakeItems(AllocBlock(kDefaultItemCount), 0);
  TBlockHeader* block = open_;
  TItemHeader* item = ItemAt(block, block->GivenItems);
  // Whoever filled the block may have written to this place as well.
  std::memset(static_cast<void*>(item), 0, ItemSize());
  item->Index = static_cast<std::uint16_t>(block->GivenItems);
  item->IsUsed = true;
  ++block->UsedItems;
  if (++block->GivenItems == block->ItemCount) open_ = nullptr;
  return item;
}

void TBlockManager::FreeItem(TItemHeader* item) {
  Assert(item->IsUsed, daconsts::sItemFreedTwice);
  item->IsUsed = false;
  TBlockHeader* block = BlockOf(item);
  if (--block->UsedItems > 0) return;
  blocks_[block->Id] = nullptr;
  freeIds_.push_back(block->Id);
  // A block can go while it still has places to give out; AllocItem would then write to freed
  // memory.
  if (open_ == block) open_ = nullptr;
  FreeBlock(block);
}

TBlockHeader* TBlockManager::BlockOf(TItemHeader* item) const {
  std::byte* first = reinterpret_cast<std::byte*>(item) - item->Index * ItemSize();
  return reinterpret_cast<TBlockHeader*>(first) - 1;
}

TItemId TBlockManager::IdOf(TItemHeader* item) const {
  const TBlockHeader* block = BlockOf(item);
  return {block->Serial, block->Id, item->Index};
}

// The serial tells a new block in a reused slot from the one that the id meant. Serials start at
// 1, so a default TItemId finds nothing. The index is taken as it stands, so ids have to come from
// IdOf.
TItemHeader* TBlockManager::Find(const TItemId& id) const {
  TBlockHeader* block = id.Block < blocks_.size() ? blocks_[id.Block] : nullptr;
  if (!block || block->Serial != id.Serial) return nullptr;
  TItemHeader* item = ItemAt(block, id.Index);
  return item->IsUsed ? item : nullptr;
}

}  // namespace vornask
