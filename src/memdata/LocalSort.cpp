#include "memdata/LocalSort.h"

#include <unordered_set>
#include <utility>

namespace vornask {

void TLocalSort::SetOrder(const std::vector<TItemHeader*>& items) {
  if (order_.empty())
    for (TItemHeader* item : items_.All()) order_.push_back(blocks_.IdOf(item));
  items_.SetOrder(items);
}

void TLocalSort::Restore() {
  std::vector<TItemHeader*> items;
  for (const TItemId& id : std::exchange(order_, {}))
    if (TItemHeader* item = blocks_.Find(id)) items.push_back(item);
  const std::vector<TItemHeader*> all = items_.All();
  if (items.size() < all.size()) {
    const std::unordered_set<TItemHeader*> known(items.begin(), items.end());
    for (TItemHeader* item : all)
      if (!known.contains(item)) items.push_back(item);
  }
  items_.SetOrder(items);
}

void TLocalSort::Place(TItemHeader* item, const TCompare& compare) {
  TItemHeader *prior = items_.Prior(item), *next = items_.Next(item);
  const bool movesBack = prior && compare(item, prior) < 0;
  if (!movesBack && !(next && compare(item, next) > 0)) return;
  // Among equal records it becomes the last one when it moves back, and the first one otherwise.
  items_.Move(item, items_.FindFirst([&](TItemHeader* other) {
    return other == item ? movesBack : compare(item, other) < !movesBack;
  }));
}

}  // namespace vornask
