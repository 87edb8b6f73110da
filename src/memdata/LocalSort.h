// The order that a user gives the records of a data set. They keep it until the text that names its
// columns is cleared; then they get back the order in which they came.
#pragma once

#include <string>
#include <vector>

#include "memdata/ItemList.h"
#include "memdata/RecordStore.h"
#include "memdata/SortColumns.h"

namespace vornask {

class TData;

class TLocalSort {
 public:
  TLocalSort(TItemList& items, TRecordStore& records) : items_(items), records_(records) {}

  std::string IndexFieldNames;       // SortColumns.h has the language
  std::vector<TSortColumn> Columns;  // that it names, while the data set has its fields

  bool IsNeeded() const { return !Columns.empty() || !order_.empty(); }
  // Orders all records; equal ones keep their order. Those that came after the first sort are the
  // last ones when there are no columns any more.
  void Sort(const TData& data);
  // Puts a record that changed where it belongs in the sorted list.
  void Place(TItemHeader* item, const TData& data);
  void Forget() { order_.clear(); }  // the records are gone

 private:
  std::vector<TItemHeader*> OrderOfArrival() const;

  TItemList& items_;
  TRecordStore& records_;
  std::vector<TItemId> order_;  // in which the records came, while they are sorted
};

}  // namespace vornask
