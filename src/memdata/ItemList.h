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
  TItemHeader* First() const { return first_; }
  TItemHeader* Last() const { return last_; }

  // Of the records shown.
  std::int32_t Count() const { return count_; }
  std::int32_t NumberOf(const TItemHeader* item) const { return item->RecNo + offset_; }
  // The one with this number, or null. The search starts at the nearest of the list's ends and
  // `hint`, which may be null.
  TItemHeader* Find(std::int32_t number, TItemHeader* hint) const;

  // Puts an item in front of another one or, for null, at the end. IsVisible says whether it
  // counts.
  void Insert(TItemHeader* item, TItemHeader* before);
  void Remove(TItemHeader* item);  // everybody leaves it
  void Move(TItemHeader* item, TItemHeader* before);
  void Clear();
  // The records that follow are numbered as if this many were still there.
  void CountDropped(std::int32_t count) { count_ = count; }

  void SetVisible(TItemHeader* item, bool value);
  void SetVisible(const std::vector<bool>& values);       // of all items
  void SetOrder(const std::vector<TItemHeader*>& items);  // all of them

  // A position is known from Enter, which sets it before the first record, to Leave.
  void Enter(TPosition& position);
  void Leave(TPosition& position) { std::erase(positions_, &position); }
  // Who stands on this record gets to the next visible one, or else to the one before.
  void LeaveItem(const TItemHeader* item);
  // Records were fetched: who is before the first isn't at the end.
  void NoteFetch();

 private:
  void Link(TItemHeader* item, TItemHeader* before);
  void Unlink(TItemHeader* item);
  void Number(TItemHeader* item);
  void ShiftNumbersAfter(TItemHeader* item, std::int32_t delta);
  void NumberAll();

  TItemHeader* first_ = nullptr;
  TItemHeader* last_ = nullptr;
  std::int32_t count_ = 0;
  std::int32_t offset_ = 0;  // added to each item's RecNo
  std::vector<TPosition*> positions_;
};

}  // namespace vornask
