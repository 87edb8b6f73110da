// The changes of a data set's records that were made in memory and wait to be applied, in the order
// in which the records were first changed.
#pragma once

#include <cstdint>
#include <map>
#include <unordered_map>

#include "memdata/Items.h"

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
};

class TUpdateCache {
 public:
  bool Enabled = false;
  TItemStatuses FilterItemTypes = isUnmodified | isUpdated | isAppended;  // the records shown

  const std::map<std::uint64_t, TCacheItem>& Items() const { return items_; }

  TCacheItem* Find(const TItemHeader* item);   // null for an unmodified one
  TCacheItem* FindFrom(std::uint64_t number);  // the first one from there on
  TCacheItem& Add(TItemHeader* item, TItemStatus status);
  void Delete(const TCacheItem& change);  // its copies are the caller's
  void Clear();

  TItemStatus StatusOf(const TItemHeader* item);
  bool IsShown(const TItemHeader* item) {
    return !Enabled || (FilterItemTypes & StatusOf(item)) != 0;
  }

 private:
  std::map<std::uint64_t, TCacheItem> items_;
  std::unordered_map<const TItemHeader*, std::uint64_t> numbers_;
  std::uint64_t lastNumber_ = 0;
};

}  // namespace vornask
