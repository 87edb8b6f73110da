#include "memdata/LocalSort.h"

#include <unordered_set>
#include <utility>

namespace vornask {
void TLocalSort::SetOrder(const std::vector<TItemHeader*>& items) {
  if (order_.empty())
    for (TItemHeader* item = items_.First(); item; item = item->Next)
      order_.push_back(blocks_.IdOf(item));
  items_.SetOrder(items);
}

void TLocalSort::Restore() {
  std::vector<TItemHeader*> items;
  for (const TItemId& id : std::exchange(order_, {}))
    if (TItemHeader* item = blocks_.Find(id)) items.push_back(item);
  const std::unordered_set<TItemHeader*> known(items.begin(), items.end());
  for (TItemHeader* item = items_.First(); item; item = item->Next)
    if (!known.contains(item)) items.push_back(item);
  items_.SetOrder(items);
}

void TLocalSort::Place(TItemHeader* item, const TCompare& compare) {
  TItemHeader* next = item->Next;
  while (next && compare(item, next) > 0) next = next->Next;
  if (next == item->Next) {
    next = item;
    while (next->Prev && compare(item, next->Prev) < 0) next = next->Prev;
    if (next == item) return;
  }
  items_.Move(item, next);
}

}  // namespace vornask
