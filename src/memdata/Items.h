// Storage of a data set's records: items, each a small header with its record behind it, allocated
// in blocks.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "memdata/CountedTree.h"
#include "memdata/Record.h"
#include "memdata/RecordLayout.h"

namespace vornask {

struct TItemHeader : TTreeEntry {  // in the list of records
  bool IsUsed = false;             // it holds a record
  std::uint16_t Index = 0;         // in its block

  bool IsVisible() const { return Count != 0; }  // shown by the filter, and counted
  std::byte* Record() { return reinterpret_cast<std::byte*>(this + 1); }
};
static_assert(sizeof(TItemHeader) == 16, "there is one for each record");

struct alignas(TItemHeader) TBlockHeader {
  std::uint64_t Serial = 0;  // never given twice
  std::uint32_t Id = 0;      // its index in the block manager
  std::int32_t ItemCount = 0;
  std::int32_t GivenItems = 0;  // the first ones; those behind are still to be given out
  std::int32_t UsedItems = 0;
};

// Names an item without pointing at it: a freed one is recognised, not touched.
struct TItemId {
  std::uint64_t Serial = 0;  // of the block
  std::uint32_t Block = 0;
  std::int32_t Index = 0;
  bool operator==(const TItemId&) const = default;
};

// The place of a freed item isn't given out again, so that its id stays its own: the memory of a
// block goes with the last item in use.
class TBlockManager {
 public:
  static constexpr std::int32_t kDefaultItemCount = 25;  // items of a block added for single ones

  TBlockManager() = default;
  ~TBlockManager() { FreeAllBlocks(); }
  TBlockManager(const TBlockManager&) = delete;
  TBlockManager& operator=(const TBlockManager&) = delete;

  // Bytes of each record; only while there is no block.
  void SetRecordSize(std::uint32_t size);

  // An item in use, its record all zero.
  TItemHeader* AllocItem();
  // Gives an item back, its record released by the caller.
  void FreeItem(TItemHeader* item);

  // A block of zeroed items for somebody to fill, who frees it or lets its items be taken.
  // Exception "Memory can't be allocated for %s rows, size of %s each" beyond 2 GiB or 65536 rows.
  TBlockHeader* AllocBlock(std::int32_t itemCount);
  static void FreeBlock(TBlockHeader* block);
  // Puts the first `used` items to use, leaves the others for single records and owns the block.
  void TakeItems(TBlockHeader* block, std::int32_t used);
  void FreeAllBlocks();

  TItemHeader* ItemAt(TBlockHeader* block, std::int32_t index) const;
  TItemId IdOf(TItemHeader* item) const;
  TItemHeader* Find(const TItemId& id) const;  // null when it is gone

 private:
  std::size_t ItemSize() const;
  TBlockHeader* BlockOf(TItemHeader* item) const;

  std::uint32_t recordSize_ = 0;
  std::vector<TBlockHeader*> blocks_;   // by id
  std::vector<std::uint32_t> freeIds_;  // of blocks_
  TBlockHeader* open_ = nullptr;        // has items to give out
  std::uint64_t lastSerial_ = 0;
};

}  // namespace vornask
