// What a data set holds in memory: its columns, the texts of its records and the records. It stands
// apart from the data set, so that several can look at the same records.
#pragma once

#include <cstdint>
#include <memory>

#include "memdata/FieldDesc.h"
#include "memdata/Items.h"
#include "memdata/RecordLayout.h"
#include "memdata/StringHeap.h"

namespace vornask {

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
  std::int32_t RecordCount = 0;  // visible records
  std::int32_t RecNoOffset = 0;  // added to each item's RecNo

  TRecord RecordOf(TItemHeader* item) { return {item->Record(), StringHeap}; }

  // Drops all records. Unless they hold blobs or other objects they aren't visited for that.
  void FreeRecords();
};

}  // namespace vornask
