// Sorts the records of a data set, and can give them back the order in which they came.
#pragma once

#include <functional>
#include <vector>

#include "memdata/ItemList.h"

namespace vornask {

class TLocalSort {
 public:
  // Below 0, 0 or above 0 as the first record comes before, equals or comes after the second.
  using TCompare = std::function<int(TItemHeader*, TItemHeader*)>;

  TLocalSort(TItemList& items, const TBlockManager& blocks) : items_(items), blocks_(blocks) {}

  bool IsSorted() const { return !order_.empty(); }
  void SetOrder(const std::vector<TItemHeader*>& items);  // of all records
  void Restore();                    // records that came after the first sort follow the others
  void Forget() { order_.clear(); }  // the records are gone

  // Puts a record that changed where it belongs in the sorted list.
  void Place(TItemHeader* item, const TCompare& compare);

 private:
  TItemList& items_;
  const TBlockManager& blocks_;
  std::vector<TItemId> order_;  // in which the records came, while they are sorted
};

}  // namespace vornask
