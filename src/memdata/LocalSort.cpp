#include "memdata/LocalSort.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

namespace vornask {
namespace {

// A merge sort that keeps the order of equal records. The library's may not be used: times that
// differ by less than a millisecond are equal, but the first and the last of a row of such may not
// be.
void MergeSort(std::vector<TItemHeader*>& items, const TLocalSort::TCompare& compare) {
  std::vector<TItemHeader*> merged(items.size());
  for (std::size_t width = 1; width < items.size(); width *= 2) {
    auto target = merged.begin();
    for (std::size_t start = 0; start < items.size(); start += 2 * width) {
      const std::size_t middle = std::min(start + width, items.size());
      const std::size_t end = std::min(middle + width, items.size());
      std::size_t left = start, right = middle;
      while (left < middle && right < end)
        *target++ = compare(items[right], items[left]) < 0 ? items[right++] : items[left++];
      while (left < middle) *target++ = items[left++];
      while (right < end) *target++ = items[right++];
    }
    std::swap(items, merged);
  }
}

}  // namespace

void TLocalSort::Sort(const TCompare& compare) {
  std::vector<TItemHeader*> items;
  for (TItemHeader* item = items_.First(); item; item = item->Next) items.push_back(item);
  if (order_.empty())
    for (TItemHeader* item : items) order_.push_back(blocks_.IdOf(item));
  MergeSort(items, compare);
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
