/*
 * Keeps the registered positions valid while records are removed, cleared or fetched. The
 * positions belong to their data sets; the list holds only pointers to them, so each has to leave
 * before it is destroyed.
 */
#include "memdata/ItemList.h"

namespace vornask {

std::vector<TItemHeader*> TItemList::All() const {
  std::vector<TItemHeader*> items;
  for (TItemHeader* item = First(); item; item = Next(item)) items.push_back(item);
  return items;
}

void TItemList::Remove(TItemHeader* item) {
  // Has to come before the removal, because the neighbours are found through the item's place in
  // the tree.
  LeaveItem(item);
  items_.Remove(item);
  if (First()) return;
  for (TPosition* position : positions_) *position = {};
}

void TItemList::Move(TItemHeader* item, TItemHeader* before) {
  items_.Remove(item);
  items_.Insert(item, before);
}

void TItemList::Clear() {
  items_.Clear();
  dropped_ = 0;
  for (TPosition* position : positions_) *position = {};
}

void TItemList::SetOrder(const std::vector<TItemHeader*>& items) {
  items_.Clear();
  for (TItemHeader* item : items) items_.Insert(item, nullptr);
}

// ---- Positions

void TItemList::Enter(TPosition& position) {
  position = {nullptr, true, !First()};
  positions_.push_back(&position);
}

// Without a visible neighbour on either side, the position is both before the first record and
// after the last.
void TItemList::LeaveItem(const TItemHeader* item) {
  TItemHeader* neighbour = NextVisible(item);
  if (!neighbour) neighbour = PriorVisible(item);
  for (TPosition* position : positions_)
    if (position->Item == item) *position = {neighbour, !neighbour, !neighbour};
}

void TItemList::NoteFetch() {
  for (TPosition* position : positions_)
    if (position->AtBegin) position->AtEnd = false;
}

}  // namespace vornask
