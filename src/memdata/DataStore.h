// What a data set holds in memory: its records, and what decides on their order and visibility. It
// stands apart from the data set, so that clones look at the same records.
#pragma once

#include "memdata/Condition.h"
#include "memdata/ItemList.h"
#include "memdata/LocalSort.h"
#include "memdata/RecordStore.h"
#include "memdata/UpdateCache.h"

namespace vornask {

struct TDataStore : TRecordStore {
  TDataStore() = default;
  ~TDataStore() { FreeRecords(); }
  TDataStore(const TDataStore&) = delete;
  TDataStore& operator=(const TDataStore&) = delete;

  TItemList Items;

  TFilter Filter{Fields, {}};
  TLocalSort Sort{Items, *this};
  TUpdateCache Changes{*this};  // that wait to be applied

  // Drops all records. Unless they hold blobs or other objects they aren't visited for that.
  void FreeRecords();
};

}  // namespace vornask
