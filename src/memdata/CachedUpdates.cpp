// Changes that stay in memory until they are applied. A record has an entry in the list of changes
// from its first change until that is reverted or, once applied, committed.
#include <algorithm>
#include <utility>

#include "memdata/MemData.h"

namespace vornask {
namespace {

TUpdateRecKind KindOf(const TCacheItem& change) {
  return change.Status == isUpdated ? ukUpdate : change.Status == isAppended ? ukInsert : ukDelete;
}

}  // namespace

void TMemData::SetCachedUpdates(bool value) {
  if (value == GetCachedUpdates()) return;
  if (!value) CancelUpdates();
  Store().Changes.Enabled = value;
  SetFilterItemTypes(isUnmodified | isUpdated | isAppended);
}

void TMemData::SetFilterItemTypes(TItemStatuses types) {
  if (types == Store().Changes.FilterItemTypes) return;
  Store().Changes.FilterItemTypes = types;
  if (GetActive()) FilterUpdated();
}

TItemStatus TMemData::GetUpdateStatus() const { return Store().Changes.StatusOf(position_.Item); }

TUpdateRecAction TMemData::GetUpdateResult() const {
  const TCacheItem* change = Store().Changes.Find(position_.Item);
  return change ? change->UpdateResult : urNone;
}

TRecordBuffer TMemData::GetOldRecord() {
  CurrentRecord();  // which may move on
  const TCacheItem* change = Store().Changes.Find(position_.Item);
  return CopyOf(change && change->Rollback ? change->Rollback : position_.Item);
}

bool TMemData::GetUpdatesPending() const {
  return std::ranges::any_of(Store().Changes.Items(), [](const auto& entry) {
    return entry.second.UpdateResult != urApplied;
  });
}

bool TMemData::HasPendingModifications() const {
  return std::ranges::any_of(Store().Changes.Items(), [](const auto& entry) {
    return entry.second.UpdateResult != urApplied && entry.second.Status != isAppended;
  });
}

// ---- Changing

void TMemData::KeepOldValues(TItemHeader* item) {
  TCacheItem* change = Store().Changes.Find(item);
  if (!change) change = &Store().Changes.Add(item, isUpdated);
  if (change->Status != isAppended || change->UpdateResult == urApplied) {
    change->Status = isUpdated;
    if (!change->Rollback) change->Rollback = Store().CopyItem(item);
  }
  change->UpdateResult = urNone;
}

void TMemData::DeleteCached(TItemHeader* item) {
  TCacheItem* change = Store().Changes.Find(item);
  if (change && change->Status == isDeleted) return;
  if (!change) change = &Store().Changes.Add(item, isDeleted);
  if (change->Status == isAppended && change->UpdateResult != urApplied) return RemoveItem(item);
  if (change->Rollback) RestoreFromRollback(*change);
  change->Status = isDeleted;
  change->UpdateResult = urNone;
  ItemChanged(item);
  if (!item->IsVisible) Store().LeaveItem(item);
}

// ---- Taking back

void TMemData::RestoreFromRollback(TCacheItem& change) {
  Store().MoveItem(std::exchange(change.Rollback, nullptr), change.Item);
  ItemChanged(change.Item);
  MoveToSortedPosition(change.Item);
}

void TMemData::ForgetChange(const TCacheItem& change) {
  Store().FreeItem(change.Rollback);
  Store().FreeItem(change.RestoreItem);
  Store().Changes.Delete(change);
}

void TMemData::RevertChange(TCacheItem& change) {
  TItemHeader* item = change.Item;
  if (change.Status == isAppended) {
    RemoveItem(item);
  } else {
    if (change.Rollback) RestoreFromRollback(change);
    ForgetChange(change);
    ItemChanged(item);
  }
  if (AfterRevertRecordHook) AfterRevertRecordHook();
}

void TMemData::RevertRecord() {
  if (TCacheItem* change = Store().Changes.Find(position_.Item)) RevertChange(*change);
}

void TMemData::CancelUpdates() {
  if (Store().Changes.Items().empty()) return;
  if (BeforeCancelUpdatesHook) BeforeCancelUpdatesHook();
  while (TCacheItem* change = Store().Changes.FindFrom(0)) RevertChange(*change);
}

void TMemData::RestoreUpdates() {
  std::uint64_t next = 0;
  while (TCacheItem* change = Store().Changes.FindFrom(next)) {
    next = change->Number + 1;
    if (change->IsNew && change->Status == isDeleted) {
      RemoveItem(change->Item);
      continue;
    }
    if (change->RestoreItem) {
      Store().FreeItem(change->Rollback);
      change->Rollback = std::exchange(change->RestoreItem, nullptr);
    }
    change->UpdateResult = urNone;
    if (change->IsNew) {
      Store().FreeItem(std::exchange(change->Rollback, nullptr));
      change->Status = isAppended;
    } else if (change->Status == isDeleted && change->Rollback) {
      RestoreFromRollback(*change);
    }
  }
}

// ---- Applying

void TMemData::ApplyUpdates(TUpdateRecKinds kinds) {
  if (!GetCachedUpdates()) return;
  const TPosition place = position_;
  const TItemId placeId = GetBookmark().Item;
  const auto finish = [&] {
    inCacheProcessing_ = false;
    if (!place.Item || Store().Blocks.Find(placeId)) position_ = place;
  };
  inCacheProcessing_ = true;
  try {
    ApplyChanges(kinds);
    if (AfterApplyRecordsHook) AfterApplyRecordsHook();
  } catch (...) {
    finish();
    throw;
  }
  finish();
  if (AfterApplyUpdatesHook) AfterApplyUpdatesHook();
}

void TMemData::ApplyChanges(TUpdateRecKinds kinds) {
  TUpdateCache& changes = Store().Changes;
  std::uint64_t next = 0;
  std::uint64_t batch = 0;  // the first of some changes whose result is still to be said; or 0
  while (TCacheItem* change = changes.FindFrom(next)) {
    const std::uint64_t number = change->Number;
    next = number + 1;
    if (change->UpdateResult == urApplied) continue;
    if (!(kinds & KindOf(*change)) || !ApplyRecordHook) {
      change->UpdateResult = urFail;
      continue;
    }
    TUpdateRecAction action = urFail;
    try {
      ApplyChange(*change, action);
    } catch (...) {
      SetUpdateResults(batch ? batch : number, number, action);
      throw;
    }
    SetUpdateResults(batch ? batch : number, number, action);
    if (action == urSuspended) {
      if (!batch) batch = number;
    } else if (action == urRetry) {
      next = batch ? batch : number;
    } else {
      batch = 0;
    }
  }
}

void TMemData::ApplyChange(const TCacheItem& change, TUpdateRecAction& action) {
  const TUpdateRecKind kind = KindOf(change);
  const std::uint64_t number = change.Number;
  TItemHeader* item = change.Item;
  SetCurrentItem(item);
  TRecordBuffer newValues = CopyOf(item);
  const TRecordBuffer oldValues = CopyOf(kind == ukUpdate ? change.Rollback : item);
  TRecordChange applied{kind, newValues.Record(), oldValues.Record(), IsLastOfKind(change), action};
  ApplyRecordHook(applied);
  const TCacheItem* left = Store().Changes.FindFrom(number);
  if (!left || left->Number != number) return;  // the hook took the change back
  if (kind == ukInsert || (kind == ukUpdate && action != urSkip))
    ReplaceRecord(item, std::move(newValues));
}

bool TMemData::IsLastOfKind(const TCacheItem& change) const {
  const TCacheItem* next = &change;
  while ((next = Store().Changes.FindFrom(next->Number + 1)))
    if (next->Status == change.Status && next->UpdateResult != urApplied) return false;
  return true;
}

// Those between that were put off get the result of the last one.
void TMemData::SetUpdateResults(std::uint64_t first, std::uint64_t last, TUpdateRecAction action) {
  TUpdateCache& changes = Store().Changes;
  TCacheItem* change = changes.FindFrom(first);
  for (; change && change->Number <= last; change = changes.FindFrom(change->Number + 1)) {
    const bool wasPutOff = change->UpdateResult == urSuspended && action != urSuspended;
    if (change->Number != last && !wasPutOff) continue;
    change->UpdateResult = action;
    if (action != urApplied || change->Status != isUpdated) continue;
    // The next change starts from what the database has now.
    if (change->RestoreItem)
      Store().FreeItem(change->Rollback);
    else
      change->RestoreItem = change->Rollback;
    change->Rollback = Store().CopyItem(change->Item);
  }
}

void TMemData::CommitUpdates() {
  if (GetUpdatesPending()) ApplyUpdates();
  std::uint64_t next = 0;
  while (TCacheItem* change = Store().Changes.FindFrom(next)) {
    next = change->Number + 1;
    TItemHeader* item = change->Item;
    if (change->UpdateResult != urApplied) {
      // It stays, but what was applied of the record before is past.
      Store().FreeItem(std::exchange(change->RestoreItem, nullptr));
      change->IsNew = change->Status == isAppended;
    } else if (change->Status == isDeleted) {
      RemoveItem(item);
    } else {
      ForgetChange(*change);
      ItemChanged(item);
    }
  }
}

}  // namespace vornask
