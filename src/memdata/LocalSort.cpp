/*
 * Sorts the list of records by columns and remembers, by id, how they stood before the first sort,
 * so that clearing the columns can bring that back. Sort orders the whole list; Place then moves
 * one changed record and needs the others to be in order already.
 */
#include "memdata/LocalSort.h"

#include <unordered_set>

#include "memdata/ItemSort.h"

namespace vornask {

void TLocalSort::Sort(const TData& data) {
  if (Columns.empty()) {
    items_.SetOrder(OrderOfArrival());
    return Forget();
  }
  std::vector<TItemHeader*> items = items_.All();
  // Ids, not pointers, since a record may be freed before the order is wanted again. A second sort
  // finds them here and leaves them.
  if (order_.empty())
    for (TItemHeader* item : items) order_.push_back(records_.Blocks.IdOf(item));
  TItemSort(data, records_.StringHeap, Columns).Sort(items);
  items_.SetOrder(items);
}

std::vector<TItemHeader*> TLocalSort::OrderOfArrival() const {
  std::vector<TItemHeader*> items;
  for (const TItemId& id : order_)
    if (TItemHeader* item = records_.Blocks.Find(id)) items.push_back(item);
  const std::vector<TItemHeader*> all = items_.All();
  if (items.size() == all.size()) return items;
  const std::unordered_set<TItemHeader*> known(items.begin(), items.end());
  for (TItemHeader* item : all)
    if (!known.contains(item)) items.push_back(item);
  return items;
}

void TLocalSort::Place(TItemHeader* item, const TData& data) {
  if (Columns.empty()) return;
  const TItemSort sort(data, records_.StringHeap, Columns);
  TItemHeader *prior = items_.Prior(item), *next = items_.Next(item);
  const bool movesBack = prior && sort.Compare(item, prior) < 0;
  if (!movesBack && !(next && sort.Compare(item, next) > 0)) return;
  // Among equal records it becomes the last one when it moves back, and the first one otherwise.
  items_.Move(item, items_.FindFirst([&](TItemHeader* other) {
    // Answers must run from false to true along the list, the item's own included. With 10, 20,
    // 20, 30, a 30 that becomes 10 lands after the 10; a 10 that becomes 25 lands before the 30.
    return other == item ? movesBack : sort.Compare(item, other) < !movesBack;
  }));
}

}  // namespace vornask
