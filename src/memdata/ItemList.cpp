#include "memdata/ItemList.h"

#include <cstdlib>

namespace vornask {

TItemHeader* TItemList::Find(std::int32_t number, TItemHeader* hint) const {
  TItemHeader* item = NextVisible(first_);
  if (!item) return nullptr;
  for (TItemHeader* other : {PriorVisible(last_), PriorVisible(hint)})
    if (other && std::abs(NumberOf(other) - number) < std::abs(NumberOf(item) - number))
      item = other;
  while (item && NumberOf(item) != number)
    item = NumberOf(item) < number ? NextVisible(item->Next) : PriorVisible(item->Prev);
  return item;
}

// ---- Items

void TItemList::Link(TItemHeader* item, TItemHeader* before) {
  item->Next = before;
  item->Prev = before ? before->Prev : last_;
  (item->Prev ? item->Prev->Next : first_) = item;
  (before ? before->Prev : last_) = item;
}

void TItemList::Unlink(TItemHeader* item) {
  (item->Prev ? item->Prev->Next : first_) = item->Next;
  (item->Next ? item->Next->Prev : last_) = item->Prev;
}

void TItemList::Insert(TItemHeader* item, TItemHeader* before) {
  Link(item, before);
  if (item->IsVisible) Number(item);
}

void TItemList::Remove(TItemHeader* item) {
  SetVisible(item, false);
  LeaveItem(item);
  Unlink(item);
  if (first_) return;
  for (TPosition* position : positions_) *position = {};
}

void TItemList::Move(TItemHeader* item, TItemHeader* before) {
  const bool isVisible = item->IsVisible;
  SetVisible(item, false);
  Unlink(item);
  Link(item, before);
  SetVisible(item, isVisible);
}

void TItemList::Clear() {
  first_ = last_ = nullptr;
  count_ = offset_ = 0;
  for (TPosition* position : positions_) *position = {};
}

void TItemList::SetOrder(const std::vector<TItemHeader*>& items) {
  first_ = last_ = nullptr;
  for (TItemHeader* item : items) Link(item, nullptr);
  NumberAll();
}

// ---- Numbers

void TItemList::SetVisible(TItemHeader* item, bool value) {
  if (value == item->IsVisible) return;
  item->IsVisible = value;
  if (value) return Number(item);
  ShiftNumbersAfter(item, -1);
  --count_;
}

void TItemList::SetVisible(const std::vector<bool>& values) {
  auto value = values.begin();
  for (TItemHeader* item = first_; item; item = item->Next) item->IsVisible = *value++;
  NumberAll();
}

void TItemList::Number(TItemHeader* item) {
  const TItemHeader* next = NextVisible(item->Next);
  item->RecNo = next ? next->RecNo : count_ + 1 - offset_;
  ShiftNumbersAfter(item, 1);
  ++count_;
}

// Renumbers the shorter side of the list; for the records in front of the place the offset makes up
// for it.
void TItemList::ShiftNumbersAfter(TItemHeader* item, std::int32_t delta) {
  if (NumberOf(item) > count_ / 2) {
    for (item = item->Next; item; item = item->Next) item->RecNo += delta;
  } else {
    for (; item; item = item->Prev) item->RecNo -= delta;
    offset_ += delta;
  }
}

void TItemList::NumberAll() {
  count_ = offset_ = 0;
  for (TItemHeader* item = first_; item; item = item->Next)
    if (item->IsVisible) item->RecNo = ++count_;
}

// ---- Positions

void TItemList::Enter(TPosition& position) {
  position = {nullptr, true, !first_};
  positions_.push_back(&position);
}

void TItemList::LeaveItem(const TItemHeader* item) {
  TItemHeader* neighbour = NextVisible(item->Next);
  if (!neighbour) neighbour = PriorVisible(item->Prev);
  for (TPosition* position : positions_)
    if (position->Item == item) *position = {neighbour, !neighbour, !neighbour};
}

void TItemList::NoteFetch() {
  for (TPosition* position : positions_)
    if (position->AtBegin) position->AtEnd = false;
}

}  // namespace vornask
