// The changes of a data set's records that were made in memory and wait to be applied, in the order
// in which the records were first changed. A record has an entry from its first change until that
// is reverted or, once applied, committed.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <unordered_map>
#include <vector>

#include "memdata/RecordStore.h"

namespace vornask {

enum TItemStatus : unsigned {
  isUnmodified = 1,
  isUpdated = 2,
  isAppended = 4,
  isDeleted = 8,
};
using TItemStatuses = unsigned;

enum TUpdateRecAction : std::uint8_t {
  urNone,  // it wasn't applied yet
  urFail,
  urAbort,
  urSkip,
  urRetry,
  urApplied,
  urSuspended,  // what becomes of it is said with a later one
};

enum TUpdateRecKind : unsigned { ukUpdate = 1, ukInsert = 2, ukDelete = 4 };
using TUpdateRecKinds = unsigned;

struct TCacheItem {
  std::uint64_t Number;  // changes are applied by it
  TItemHeader* Item;
  TItemStatus Status;
  TUpdateRecAction UpdateResult = urNone;
  bool IsNew = false;  // inserted since the last commit
  // Of an updated record: its values before the first change, and, when that has been applied, the
  // ones before that.
  TItemHeader* Rollback = nullptr;
  TItemHeader* RestoreItem = nullptr;

  TUpdateRecKind Kind() const {
    return Status == isUpdated ? ukUpdate : Status == isAppended ? ukInsert : ukDelete;
  }
};

// The data set, as the cache tells it what becomes of its records.
class TCacheOwner {
 public:
  virtual void ItemChanged(TItemHeader* item) = 0;   // in its status: it may be hidden or shown now
  virtual void ItemReplaced(TItemHeader* item) = 0;  // in its values too: it may have to move
  virtual void RemoveItem(TItemHeader* item) = 0;    // drops it, which also forgets its change

 protected:
  ~TCacheOwner() = default;
};

class TUpdateCache {
 public:
  explicit TUpdateCache(TRecordStore& records) : records_(records) {}

  bool Enabled = false;
  TItemStatuses FilterItemTypes = isUnmodified | isUpdated | isAppended;  // the records shown

  bool IsShown(const TItemHeader* item) const {
    return !Enabled || (FilterItemTypes & StatusOf(item)) != 0;
  }
  TItemStatus StatusOf(const TItemHeader* item) const;
  TUpdateRecAction ResultOf(const TItemHeader* item) const;
  TItemHeader* OldValuesOf(TItemHeader* item) const;  // the item itself if there are no others
  bool HasPending(TItemStatuses statuses = isUpdated | isAppended | isDeleted) const;

  // Changes. An insertion is noted before the record has its values, an update before it gets new
  // ones. Deleting answers whether the record is still there, to be applied.
  void NoteInsert(TItemHeader* item) { Add(item, isAppended).IsNew = true; }
  void NoteUpdate(TItemHeader* item);
  bool Delete(TItemHeader* item, TCacheOwner& owner);

  // Taking back.
  TItemHeader* FirstChanged() const {
    return changes_.empty() ? nullptr : changes_.begin()->second.Item;
  }
  bool Revert(TItemHeader* item, TCacheOwner& owner);  // false for an unmodified one
  void RestoreApplied(TCacheOwner& owner);             // what was applied is pending again

  // Calls `apply` for each pending change of these kinds, which says what became of it; without a
  // function, and for those of other kinds, it failed.
  using TApplyChange = std::function<void(const TCacheItem&, TUpdateRecAction&)>;
  void Apply(TUpdateRecKinds kinds, const TApplyChange& apply);
  bool IsLastOfKind(const TCacheItem& change) const;
  bool Contains(std::uint64_t number) const { return changes_.contains(number); }
  void ForgetApplied(TCacheOwner& owner);

  void Forget(const TItemHeader* item);      // for a record that goes
  std::vector<TItemHeader*> Copies() const;  // old values, which aren't in the list of records
  void Clear();                              // the records are gone, and the copies with them

 private:
  const TCacheItem* Find(const TItemHeader* item) const;  // null for an unmodified one
  TCacheItem* Find(const TItemHeader* item) {
    return const_cast<TCacheItem*>(std::as_const(*this).Find(item));
  }
  TCacheItem* FindFrom(std::uint64_t number);  // the first one from there on
  TCacheItem& Add(TItemHeader* item, TItemStatus status);
  void SetState(TCacheItem& change, TItemStatus status, TUpdateRecAction result);
  void CountPending(const TCacheItem& change, int count);
  bool RestoreValues(TCacheItem& change);  // those from before; false if there are no others
  void SetResults(std::uint64_t first, std::uint64_t last, TUpdateRecAction action);

  TRecordStore& records_;
  std::map<std::uint64_t, TCacheItem> changes_;
  std::unordered_map<const TItemHeader*, std::uint64_t> numbers_;
  std::uint64_t lastNumber_ = 0;
  std::array<std::size_t, isDeleted + 1> pending_{};  // how many of each status aren't applied
  std::uint64_t firstPending_ = 0;                    // all changes before this one are applied
};

}  // namespace vornask
