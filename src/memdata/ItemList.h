// The records of a data set in their order. The filter shows some of them, and those are numbered
// from 1. The list also knows who stands on which record, so that nobody is left on one that goes.
#pragma once

#include <cstdint>
#include <vector>

#include "memdata/Items.h"

namespace vornask {

// Where a data set stands: on a record, before the first or after the last one.
struct TPosition {
  TItemHeader* Item = nullptr;
  bool AtBegin = true;
  bool AtEnd = true;
};

class TItemList {
 public:
  TItemHeader* First() const { return ItemOf(items_.First()); }
  TItemHeader* Next(const TItemHeader* item) const { return ItemOf(items_.Next(item)); }
  TItemHeader* Prior(const TItemHeader* item) const { return ItemOf(items_.Prior(item)); }
  std::vector<TItemHeader*> All() const;

  // Of the records shown: the neighbours of any record or, for null, the first and the last.
  TItemHeader* NextVisible(const TItemHeader* item) const {
    return ItemOf(item ? items_.Next(item, true) : items_.First(true));
  }
  TItemHeader* PriorVisible(const TItemHeader* item) const {
    return ItemOf(item ? items_.Prior(item, true) : items_.Last(true));
  }
  std::int32_t Count() const { return dropped_ + items_.Count(); }
  std::int32_t NumberOf(const TItemHeader* item) const {
    return dropped_ + items_.CountBefore(item) + 1;
  }
  TItemHeader* Find(std::int32_t number) const {
    return ItemOf(items_.Find(number - dropped_ - 1));
  }

  // Puts an item in front of another one or, for null, at the end. Its Count has been set.
  void Insert(TItemHeader* item, TItemHeader* before) { items_.Insert(item, before); }
  void Remove(TItemHeader* item);  // everybody leaves it
  void Move(TItemHeader* item, TItemHeader* before);
  void Clear();
  // The records that follow are numbered as if this many were still there.
  void CountDropped(std::int32_t count) { dropped_ = count; }

  void SetVisible(TItemHeader* item, bool value) { items_.SetCount(item, value); }
  void SetOrder(const std::vector<TItemHeader*>& items);  // all of them

  // The first item that fulfils the condition, as all behind it do; or null.
  template <class F>
  TItemHeader* FindFirst(F isFulfilled) const {
    return ItemOf(items_.FindFirst([&](TTreeEntry* entry) { return isFulfilled(ItemOf(entry)); }));
  }

  // A position is known from Enter, which sets it before the first record, to Leave.
  void Enter(TPosition& position);
  void Leave(TPosition& position) { std::erase(positions_, &position); }
  // Who stands on this record gets to the next visible one, or else to the one before.
  void LeaveItem(const TItemHeader* item);
  // Records were fetched: who is before the first isn't at the end.
  void NoteFetch();

 private:
  static TItemHeader* ItemOf(TTreeEntry* entry) { return static_cast<TItemHeader*>(entry); }

  TCountedTree items_;
  std::int32_t dropped_ = 0;
  std::vector<TPosition*> positions_;
};

}  // namespace vornask
