/*
 * Keeps one entry per changed record in changes_, under a number that only grows, with numbers_
 * leading from the record to it. NoteUpdate and Delete merge later changes into that entry, Apply
 * hands the pending ones to a callback in order of number, and then ForgetApplied commits or
 * RestoreApplied makes them pending again. RemoveItem of the owner may erase entries on the way,
 * so the loops that call it go on by number through FindFrom and hold no iterator.
 */
#include "memdata/UpdateCache.h"

#include <algorithm>
#include <utility>

namespace vornask {
namespace {

constexpr TItemStatus kChanged[] = {isUpdated, isAppended, isDeleted};

}  // namespace

const TCacheItem* TUpdateCache::Find(const TItemHeader* item) const {
  const auto number = numbers_.find(item);
  return number == numbers_.end() ? nullptr : &changes_.at(number->second);
}

TCacheItem* TUpdateCache::FindFrom(std::uint64_t number) {
  const auto found = changes_.lower_bound(number);
  return found == changes_.end() ? nullptr : &found->second;
}

TCacheItem& TUpdateCache::Add(TItemHeader* item, TItemStatus status) {
  const std::uint64_t number = ++lastNumber_;
  numbers_[item] = number;
  TCacheItem& change = changes_.emplace(number, TCacheItem{number, item, status}).first->second;
  CountPending(change, 1);
  return change;
}

// Applied changes aren't in pending_, so SetState counts a change out with its old state and in
// with its new one. From urApplied to urNone the -1 is skipped and the 1 added, and firstPending_
// falls back to this number if it was past it.
void TUpdateCache::CountPending(const TCacheItem& change, int count) {
  if (change.UpdateResult == urApplied) return;
  pending_[change.Status] += count;
  firstPending_ = std::min(firstPending_, change.Number);
}

void TUpdateCache::SetState(TCacheItem& change, TItemStatus status, TUpdateRecAction result) {
  CountPending(change, -1);
  change.Status = status;
  change.UpdateResult = result;
  CountPending(change, 1);
}

void TUpdateCache::Forget(const TItemHeader* item) {
  const TCacheItem* change = Find(item);
  if (!change) return;
  CountPending(*change, -1);
  records_.FreeItem(change->Rollback);
  records_.FreeItem(change->RestoreItem);
  changes_.erase(change->Number);
  numbers_.erase(item);
}

std::vector<TItemHeader*> TUpdateCache::Copies() const {
  std::vector<TItemHeader*> copies;
  for (const auto& [number, change] : changes_)
    for (TItemHeader* copy : {change.Rollback, change.RestoreItem})
      if (copy) copies.push_back(copy);
  return copies;
}

// lastNumber_ and firstPending_ stay: later changes get higher numbers, so an old number never
// comes to mean another change.
void TUpdateCache::Clear() {
  numbers_.clear();
  changes_.clear();
  pending_ = {};
}

TItemStatus TUpdateCache::StatusOf(const TItemHeader* item) const {
  const TCacheItem* change = Find(item);
  return change ? change->Status : isUnmodified;
}

TUpdateRecAction TUpdateCache::ResultOf(const TItemHeader* item) const {
  const TCacheItem* change = Find(item);
  return change ? change->UpdateResult : urNone;
}

TItemHeader* TUpdateCache::OldValuesOf(TItemHeader* item) const {
  const TCacheItem* change = Find(item);
  return change && change->Rollback ? change->Rollback : item;
}

bool TUpdateCache::HasPending(TItemStatuses statuses) const {
  return std::ranges::any_of(kChanged, [&](TItemStatus status) {
    return (status & statuses) != 0 && pending_[status] > 0;
  });
}

// ---- Changing

void TUpdateCache::NoteUpdate(TItemHeader* item) {
  TCacheItem* change = Find(item);
  if (!change) change = &Add(item, isUpdated);
  // An insertion not yet applied stays one however often the record is edited, and needs no old
  // values. Once it is applied, the next edit makes it an update, with the inserted values in
  // Rollback.
  const bool staysNew = change->Status == isAppended && change->UpdateResult != urApplied;
  if (!staysNew && !change->Rollback) change->Rollback = records_.CopyItem(item);
  SetState(*change, staysNew ? isAppended : isUpdated, urNone);
}

bool TUpdateCache::Delete(TItemHeader* item, TCacheOwner& owner) {
  TCacheItem* change = Find(item);
  if (change && change->Status == isDeleted) return true;
  if (!change) change = &Add(item, isDeleted);
  if (change->Status == isAppended && change->UpdateResult != urApplied) {
    // RemoveItem erases the entry too, so change must not be used after it.
    owner.RemoveItem(item);
    return false;
  }
  // Edits are undone first, so that the deletion is applied with the values from before them.
  const bool isReplaced = RestoreValues(*change);
  SetState(*change, isDeleted, urNone);
  isReplaced ? owner.ItemReplaced(item) : owner.ItemChanged(item);
  return true;
}

// ---- Taking back

// The owner, whose filter may throw, is told when the change is in order again too.
bool TUpdateCache::RestoreValues(TCacheItem& change) {
  if (!change.Rollback) return false;
  records_.MoveItem(std::exchange(change.Rollback, nullptr), change.Item);
  return true;
}

bool TUpdateCache::Revert(TItemHeader* item, TCacheOwner& owner) {
  TCacheItem* change = Find(item);
  if (!change) return false;
  if (change->Status == isAppended) {
    owner.RemoveItem(item);
    return true;
  }
  const bool isReplaced = RestoreValues(*change);
  // Forgotten before the owner hears of it, so that StatusOf already answers isUnmodified.
  Forget(item);
  isReplaced ? owner.ItemReplaced(item) : owner.ItemChanged(item);
  return true;
}

void TUpdateCache::RestoreApplied(TCacheOwner& owner) {
  std::uint64_t next = 0;
  while (TCacheItem* change = FindFrom(next)) {
    next = change->Number + 1;
    if (change->IsNew && change->Status == isDeleted) {
      owner.RemoveItem(change->Item);
      continue;
    }
    // RestoreItem is set once an update was applied. After 1 was changed to 2 and applied, it
    // holds 1 and Rollback 2; a deletion then uses up Rollback. Here 1 becomes Rollback again, and
    // for the deleted record RestoreValues below moves it into the record.
    if (change->RestoreItem) {
      records_.FreeItem(change->Rollback);
      change->Rollback = std::exchange(change->RestoreItem, nullptr);
    }
    SetState(*change, change->IsNew ? isAppended : change->Status, urNone);
    if (change->IsNew) {
      records_.FreeItem(std::exchange(change->Rollback, nullptr));
    } else if (change->Status == isDeleted && RestoreValues(*change)) {
      owner.ItemReplaced(change->Item);
    }
  }
}

// ---- Applying

void TUpdateCache::Apply(TUpdateRecKinds kinds, const TApplyChange& apply) {
  // Passes the applied changes at the front for good, so that later calls needn't walk them again.
  while (const TCacheItem* change = FindFrom(firstPending_)) {
    if (change->UpdateResult != urApplied) break;
    firstPending_ = change->Number + 1;
  }
  std::uint64_t next = firstPending_;
  std::uint64_t batch = 0;  // the first of some changes whose result is still to be said; or 0
  while (TCacheItem* change = FindFrom(next)) {
    const std::uint64_t number = change->Number;
    next = number + 1;
    if (change->UpdateResult == urApplied) continue;
    if (!(kinds & change->Kind()) || !apply) {
      SetState(*change, change->Status, urFail);
      continue;
    }
    TUpdateRecAction action = urFail;
    // Only a result ends the wait of those before.
    const auto setResults = [&] {
      // Say 4 and 5 were suspended and 6 is applied: batch is 4, so 4 to 6 become urApplied. Had 6
      // answered urRetry, the loop would go back to 4. urAbort doesn't stop the loop; an exception
      // does, after the result is noted.
      SetResults(batch && action != urSuspended ? batch : number, number, action);
    };
    try {
      apply(*change, action);
    } catch (...) {
      setResults();
      throw;
    }
    setResults();
    if (action == urSuspended) {
      if (!batch) batch = number;
    } else if (action == urRetry) {
      next = batch ? batch : number;
    } else {
      batch = 0;
    }
  }
}

bool TUpdateCache::IsLastOfKind(const TCacheItem& change) const {
  return std::none_of(changes_.upper_bound(change.Number), changes_.end(), [&](const auto& entry) {
    return entry.second.Status == change.Status && entry.second.UpdateResult != urApplied;
  });
}

// Those between that were put off get the result of the last one.
void TUpdateCache::SetResults(std::uint64_t first, std::uint64_t last, TUpdateRecAction action) {
  TCacheItem* change = FindFrom(first);
  for (; change && change->Number <= last; change = FindFrom(change->Number + 1)) {
    // Changes in between that were applied earlier, or failed because of their kind, keep their
    // result.
    if (change->Number != last && change->UpdateResult != urSuspended) continue;
    SetState(*change, change->Status, action);
    // RestoreItem keeps the values from before the first applied update. When 1 becomes 2 and then
    // 3, each applied, it stays 1 while Rollback goes from 2 to 3.
    if (action != urApplied || change->Status != isUpdated) continue;
    // The next change starts from what the database has now.
    if (change->RestoreItem)
      records_.FreeItem(change->Rollback);
    else
      change->RestoreItem = change->Rollback;
    change->Rollback = records_.CopyItem(change->Item);
  }
}

void TUpdateCache::ForgetApplied(TCacheOwner& owner) {
  std::uint64_t next = 0;
  while (TCacheItem* change = FindFrom(next)) {
    next = change->Number + 1;
    TItemHeader* item = change->Item;
    if (change->UpdateResult != urApplied) {
      // It stays, but what was applied of the record before is past.
      records_.FreeItem(std::exchange(change->RestoreItem, nullptr));
      // An insertion that was applied and then edited again has the status isUpdated: the
      // insertion is committed now, and only the update remains.
      change->IsNew = change->Status == isAppended;
    } else if (change->Status == isDeleted) {
      owner.RemoveItem(item);
    } else {
      Forget(item);
      owner.ItemChanged(item);
    }
  }
}

}  // namespace vornask
