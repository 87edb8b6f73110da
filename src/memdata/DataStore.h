// What a data set holds in memory: its columns, the texts of its records, the records, and what
// decides on their order and visibility. It stands apart from the data set, so that clones look at
// the same records.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "memdata/Condition.h"
#include "memdata/FieldDesc.h"
#include "memdata/Items.h"
#include "memdata/RecordLayout.h"
#include "memdata/SortColumns.h"
#include "memdata/StringHeap.h"
#include "memdata/UpdateCache.h"

namespace vornask {

// Where a data set stands: on a record, before the first or after the last one.
struct TPosition {
  TItemHeader* Item = nullptr;
  bool AtBegin = true;
  bool AtEnd = true;
};

struct TDataStore {
  TDataStore() = default;
  ~TDataStore() { FreeRecords(); }
  TDataStore(const TDataStore&) = delete;
  TDataStore& operator=(const TDataStore&) = delete;

  TFieldDescs Fields;
  std::shared_ptr<TRecordLayout> Layout = std::make_shared<TRecordLayout>();
  TStringHeap StringHeap;
  TBlockManager Blocks;

  TItemHeader* FirstItem = nullptr;
  TItemHeader* LastItem = nullptr;
  TItemHeader* FirstFetched = nullptr;  // of the last fetch
  std::int32_t RecordCount = 0;         // visible records
  std::int32_t RecNoOffset = 0;         // added to each item's RecNo

  TFilter Filter{Fields, {}};
  std::string IndexFieldNames;
  std::vector<TSortColumn> SortColumns;
  std::vector<TItemId> UnsortedOrder;  // of the records before the first sort
  TUpdateCache Changes;                // that wait to be applied

  std::vector<TPosition*> Positions;  // of all data sets that look at the records

  TRecord RecordOf(TItemHeader* item) { return {item->Record(), StringHeap}; }

  // Puts an item into the list, at the end or before another one, and takes it out.
  void LinkItem(TItemHeader* item, TItemHeader* before) {
    item->Next = before;
    item->Prev = before ? before->Prev : LastItem;
    (item->Prev ? item->Prev->Next : FirstItem) = item;
    (before ? before->Prev : LastItem) = item;
  }
  void UnlinkItem(TItemHeader* item);

  // Copies values into a record without any. Texts are shared, since nobody changes them in place.
  void CopyRecord(const std::byte* source, std::byte* target);
  // An item with the same values that isn't in the list; one like it is freed here. Null is
  // ignored.
  TItemHeader* CopyItem(TItemHeader* item);
  void FreeItem(TItemHeader* item);
  // Gives the target's place to the values of an item that isn't in the list, which is freed.
  void MoveItem(TItemHeader* source, TItemHeader* target);
  // Who stands on this record gets to the next visible one, or else to the one before.
  void LeaveItem(TItemHeader* item);
  void RemoveItem(TItemHeader* item);  // drops a record, which everybody leaves
  // Drops all records. Unless they hold blobs or other objects they aren't visited for that.
  void FreeRecords();
};

}  // namespace vornask
