/*
 * Walks over records in a store that clones share, and changes them there. New values take one
 * path: Send calls the driver's hook unless changes are cached, Examine computes calculated fields
 * and asks the filter, and ReplaceRecord moves the values into the item, shows or hides it and
 * puts it in its sorted place. Hooks may move, delete or close things meanwhile, so operations
 * hold a record by its id across such calls and look it up again afterwards. Calculated fields and
 * filters are always judged by the hooks of the data set that isn't a clone.
 */
#include "memdata/MemData.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "foundation/Exceptions.h"
#include "memdata/ItemSort.h"
#include "memdata/Messages.h"

namespace vornask {

TMemData::TMemData() { Store().Items.Enter(position_); }

TMemData::~TMemData() {
  for (TMemData* clone : dependents_) clone->source_ = nullptr;  // it keeps the records
  if (source_) std::erase(source_->dependents_, this);
  Store().Items.Leave(position_);
}

void TMemData::AfterOpen() {
  Store().Filter.Parse();
  if (Store().Filter.Root()) FilterUpdated();
  ParseIndexFieldNames();
  SortItems();
}

// Sort columns and the parsed filter depend on the fields, so they go first. IndexFieldNames keeps
// its text, from which AfterOpen reads the columns again.
void TMemData::ClearFields() {
  Store().Filter.Clear();
  Store().Sort.Columns.clear();
  TData::ClearFields();
}

// ---- Position

TRecord TMemData::CurrentRecord() {
  if (position_.Item && !position_.Item->IsVisible()) GetNextRecord();
  Assert(position_.Item != nullptr, daconsts::sRecordRequired);
  return Store().RecordOf(position_.Item);
}

// Both flags are set at once just when the list is empty.
void TMemData::SetToBegin() { position_ = {nullptr, true, !Store().Items.First()}; }

void TMemData::SetToEnd() { position_ = {nullptr, !Store().Items.First(), true}; }

void TMemData::GetNextRecord() {
  // With both flags set the list was empty, which doesn't mean that the driver has nothing: a
  // fetch is still tried then.
  if (GetEOF() && !GetBOF()) return;
  TItemHeader* item = Store().Items.NextVisible(position_.Item);
  while (!item && Fetch()) item = Store().Items.NextVisible(position_.Item);
  item ? SetCurrentItem(item) : SetToEnd();
}

void TMemData::GetPriorRecord() {
  if (GetBOF()) return;
  TItemHeader* item = Store().Items.PriorVisible(position_.Item);
  item ? SetCurrentItem(item) : SetToBegin();
}

void TMemData::SetRecordNo(std::int32_t number) {
  if (number < 1) return;
  // Hidden records don't count, so a block may add fewer than it holds. With 25 records there and
  // 25 visible ones in each block, number 60 takes two fetches.
  while (number > GetRecordCount() && Fetch()) {
  }
  if (number > GetRecordCount()) return;
  // Numbers of dropped records still count, so one within the count may have no record any more;
  // the position stays then.
  if (TItemHeader* item = Store().Items.Find(number)) SetCurrentItem(item);
}

std::int32_t TMemData::GetRecordNo() const {
  return position_.Item && position_.Item->IsVisible() ? Store().Items.NumberOf(position_.Item) : 0;
}

TRecBookmark TMemData::GetBookmark() const {
  if (!position_.Item) return {};
  return {Store().Blocks.IdOf(position_.Item), GetRecordNo()};
}

void TMemData::SetToBookmark(const TRecBookmark& bookmark) {
  if (TItemHeader* item = Store().Blocks.Find(bookmark.Item))
    SetCurrentItem(item);
  else
    SetRecordNo(bookmark.Order);
}

bool TMemData::BookmarkValid(const TRecBookmark& bookmark) const {
  if (const TItemHeader* item = Store().Blocks.Find(bookmark.Item)) return item->IsVisible();
  return bookmark.Order >= 1 && bookmark.Order <= GetRecordCount();
}

// Present numbers are used only when both records still exist. Otherwise both sides use the number
// kept in the bookmark, never one of each kind.
int TMemData::CompareBookmarks(const TRecBookmark& a, const TRecBookmark& b) const {
  const TItemHeader* itemA = Store().Blocks.Find(a.Item);
  const TItemHeader* itemB = Store().Blocks.Find(b.Item);
  // As unsigned numbers, no position comes after all others.
  const auto orderA =
      static_cast<std::uint32_t>(itemA && itemB ? Store().Items.NumberOf(itemA) : a.Order);
  // An Order of -1 becomes 4294967295 here: compared with 7 it gives 1, and with another -1 it
  // gives 0.
  const auto orderB =
      static_cast<std::uint32_t>(itemA && itemB ? Store().Items.NumberOf(itemB) : b.Order);
  return (orderA > orderB) - (orderA < orderB);
}

// ---- Fetching

void TMemData::LinkFetchedBlock(TFetchBlock& block, std::int32_t count) {
  if (count == 0) return;
  TDataStore& store = Store();
  const bool isExamined = CalcFieldsHook || IsRecordFilterNeeded();
  std::exception_ptr failure;  // of a record that stays hidden then, but doesn't cost the others
  // All records are judged before any is linked, so hooks don't meet a half-linked block. If the
  // third of ten fails, all ten are linked, the third is hidden, and its exception is thrown at
  // the end.
  for (std::int32_t i = 0; i < count; ++i) {
    TItemHeader* item = store.Blocks.ItemAt(block.block_, i);
    try {
      if (isExamined) CalculateFields(store.RecordOf(item));
      item->Count = !isExamined || IsShown(item);
    } catch (...) {
      if (!failure) failure = std::current_exception();
    }
    // A hook may have closed the data set, and the items would be gone with it. This stands
    // outside the try, so that it ends the loop at once instead of counting as the failure of one
    // record.
    Assert(block.generation_ == store.StringHeap.Generation(), daconsts::sRecordOfClosedResult);
  }
  block.ReleaseFrom(count);
  store.Blocks.TakeItems(block.block_, count);
  // The records belong to the store from here on, so the block must no longer refer to them.
  TBlockHeader* const taken = std::exchange(block.block_, nullptr);
  for (std::int32_t i = 0; i < count; ++i)
    store.Items.Insert(store.Blocks.ItemAt(taken, i), nullptr);
  store.Items.NoteFetch();
  if (failure) std::rethrow_exception(failure);
}

void TMemData::DropFetchedRecords() {
  // Read before the records are freed, as the count is taken from the list. After 25 visible
  // records the next block starts with number 26.
  const std::int32_t count = GetRecordCount();
  Store().FreeRecords();
  Store().Items.CountDropped(count);
}

// ---- Filter

bool TMemData::IsRecordFilterNeeded() const {
  // Cached updates count as a filter because FilterItemTypes may hide records by their status,
  // even unmodified ones.
  return FilterRecordHook || Store().Filter.Root() || GetCachedUpdates();
}

void TMemData::CalculateFields(TRecord record) { Owner().CalcFieldsHook(record); }

bool TMemData::PassesFilter(TRecord record) {
  TMemData& owner = Owner();
  // An empty std::function throws when called, hence the test. When the hook refuses a record, the
  // expression isn't evaluated.
  return (!owner.FilterRecordHook || owner.FilterRecordHook(record)) &&
         owner.IsFulfilled(Store().Filter, record);
}

bool TMemData::IsShown(TItemHeader* item) {
  return Store().Changes.IsShown(item) && PassesFilter(Store().RecordOf(item));
}

void TMemData::SetFilterText(std::string_view text) {
  if (source_) return;
  Store().Filter.Text = text;
  if (GetActive()) Store().Filter.Parse();
}

void TMemData::FilterUpdated() {
  const std::vector<TItemHeader*> items = Store().Items.All();
  std::vector<bool> isShown;  // all answers first, since one may be an exception
  for (TItemHeader* item : items) isShown.push_back(IsShown(item));
  for (std::size_t i = 0; i < items.size(); ++i) Store().Items.SetVisible(items[i], isShown[i]);
}

// ---- Order

TCompareOptions TMemData::GetSortOptions(const TSortColumn& column) const {
  switch (column.SortType) {
    case stCaseInsensitive:
      return coCaseInsensitive;
    case stBinary:
      return coOrdinalCompare;
    default:
      return 0;
  }
}

void TMemData::SetIndexFieldNames(std::string_view text) {
  if (text == GetIndexFieldNames()) return;
  Store().Sort.IndexFieldNames = text;
  if (GetActive() || GetPrepared()) ParseIndexFieldNames();
  if (GetActive()) SortItems();
}

int TMemData::CompareRecords(TRecord first, TRecord second) const {
  return TItemSort(*this, Store().StringHeap, GetSortColumns()).Compare(first, second);
}

void TMemData::ParseIndexFieldNames() {
  std::vector<TSortColumn>& columns = Store().Sort.Columns;
  // Cleared before anything can throw: a text that can't be read leaves no columns, not those of
  // the text before.
  columns.clear();
  if (GetIndexFieldNames().empty()) return;
  CheckIndexFieldNames();
  TSortColumn defaults;
  InitSortColumn(defaults);
  columns = ReadSortColumns(GetIndexFieldNames(), GetFields(), defaults);
  for (TSortColumn& column : columns) column.Options = GetSortOptions(column);
}

void TMemData::SortItems() {
  // Also true without columns while the order of arrival is still kept: Sort has to restore it
  // then.
  if (!Store().Sort.IsNeeded()) return;
  // Fetched blocks are linked at the end of the list, whatever their values, so all of them must
  // be there before the sort.
  while (Fetch()) {
  }
  Store().Sort.Sort(*this);
}

// ---- Changes

// Hooks may walk over the records. The data set comes back from them to where it stood, unless that
// record is gone.
class TMemData::TReturn {
 public:
  explicit TReturn(TMemData& data) : data_(data), place_(data.position_) {
    if (place_.Item) id_ = data.Store().Blocks.IdOf(place_.Item);
  }
  // Runs when a hook throws, too. A place without a record, before the first or after the last, is
  // restored as it was.
  ~TReturn() {
    if (!place_.Item || data_.Store().Blocks.Find(id_)) data_.position_ = place_;
  }
  TReturn(const TReturn&) = delete;
  TReturn& operator=(const TReturn&) = delete;

 private:
  TMemData& data_;
  const TPosition place_;
  TItemId id_;
};

TItemHeader* TMemData::FindExisting(const TItemId& id) const {
  TItemHeader* item = Store().Blocks.Find(id);
  Assert(item != nullptr, daconsts::sRecordRequired);
  return item;
}

TRecordBuffer TMemData::CopyOf(TItemHeader* item) const {
  TRecordBuffer buffer = NewRecord();
  buffer.CopyFrom(item->Record());
  return buffer;
}

TRecordBuffer TMemData::GetRecord() {
  CurrentRecord();  // which may move on
  return CopyOf(position_.Item);
}

void TMemData::InsertRecord(TRecordBuffer buffer) {
  // Whatever may refuse the record comes before AllocItem, so a refusal leaves the list as it was.
  const bool isInDatabase = Send(buffer.Record(), InsertRecordHook);
  const TVerdict verdict = Examine(buffer, isInDatabase);
  TItemHeader* item = Store().Blocks.AllocItem();
  // On a record, the new one goes before it; at BOF, before the first. At EOF and in an empty list
  // Item is null, which puts it at the end.
  Store().Items.Insert(item, GetEOF() || !GetBOF() ? position_.Item : Store().Items.First());
  if (KeepsChanges()) Store().Changes.NoteInsert(item);
  ReplaceRecord(item, std::move(buffer), verdict);
  SetCurrentItem(item);
}

void TMemData::AppendRecord(TRecordBuffer buffer) {
  SetToEnd();
  InsertRecord(std::move(buffer));
}

void TMemData::UpdateRecord(TRecordBuffer buffer) {
  // Unlike CurrentRecord this doesn't leave a hidden record, so the new values can't land on its
  // neighbour.
  Assert(HasCurrentRecord(), daconsts::sRecordRequired);
  const TItemId id = Store().Blocks.IdOf(position_.Item);
  const bool isInDatabase = Send(buffer.Record(), UpdateRecordHook);
  const TVerdict verdict = Examine(buffer, isInDatabase);
  TItemHeader* item = FindExisting(id);
  // Comes before ReplaceRecord, which overwrites the values that a revert needs and asks for the
  // status that is set here.
  if (KeepsChanges()) Store().Changes.NoteUpdate(item);
  ReplaceRecord(item, std::move(buffer), verdict);
}

void TMemData::DeleteRecord() {
  CurrentRecord();  // which may move on
  const TItemId id = Store().Blocks.IdOf(position_.Item);
  // Deleting the last record needs a successor to move to, so more are fetched first. Where a
  // fetch drops the records that are there, it would drop this one too; then it has to wait until
  // the record is deleted.
  const bool isLast = !Store().Items.Next(position_.Item);
  const bool keepsOneBlock = Owner().KeepsOneBlock();
  if (isLast && !keepsOneBlock) Fetch();
  TItemHeader* item = FindExisting(id);
  if (KeepsChanges()) {
    // The item is looked at only after Delete has answered true. It may stay visible, when
    // FilterItemTypes includes deleted records, and then the position stays on it.
    if (Store().Changes.Delete(item, *this) && !item->IsVisible()) Store().Items.LeaveItem(item);
  } else {
    Send(Store().RecordOf(item), DeleteRecordHook);
    // Looked up once more, since the hook may have deleted the record itself.
    RemoveItem(FindExisting(id));
  }
  if (isLast && keepsOneBlock) GetNextRecord();
}

// The answer tells Examine whether the database already has the values, and so whether a failure
// may still refuse them.
bool TMemData::Send(TRecord record, const THandler<void(TRecord)>& hook) {
  if (GetCachedUpdates() || !hook) return false;
  const TReturn place(*this);
  hook(record);
  return true;
}

TMemData::TVerdict TMemData::Examine(const TRecordBuffer& buffer, bool isInDatabase) {
  const TReturn place(*this);
  buffer.CheckIsOf(Store());
  TVerdict verdict;
  try {
    CalculateFields(buffer.Record());
    verdict.PassesFilter = PassesFilter(buffer.Record());
  } catch (...) {
    if (!isInDatabase) throw;
    verdict.Failure = std::current_exception();
  }
  // Checked again because the hooks may have closed the data set that the buffer was made for.
  buffer.CheckIsOf(Store());
  return verdict;
}

void TMemData::ReplaceRecord(TItemHeader* item, TRecordBuffer buffer, const TVerdict& verdict) {
  // The values must be in place before Sort.Place compares them. The failure is thrown last, when
  // the record is complete; PassesFilter is still false then, which hides it.
  buffer.MoveTo(item->Record());
  Store().Items.SetVisible(item, verdict.PassesFilter && Store().Changes.IsShown(item));
  Store().Sort.Place(item, *this);
  if (verdict.Failure) std::rethrow_exception(verdict.Failure);
}

void TMemData::PutRecord(TRecordBuffer buffer) {
  CurrentRecord();  // which may move on
  const TItemId id = Store().Blocks.IdOf(position_.Item);
  const TVerdict verdict = Examine(buffer, true);
  ReplaceRecord(FindExisting(id), std::move(buffer), verdict);
}

void TMemData::PutRecordUnmodified(TRecordBuffer buffer) {
  CurrentRecord();  // which may move on
  const TItemId id = Store().Blocks.IdOf(position_.Item);
  const TVerdict verdict = Examine(buffer, true);
  TItemHeader* item = FindExisting(id);
  // Forgotten first, so that ReplaceRecord decides on visibility by the status without the change.
  Store().Changes.Forget(item);
  ReplaceRecord(item, std::move(buffer), verdict);
}

void TMemData::ItemChanged(TItemHeader* item) { Store().Items.SetVisible(item, IsShown(item)); }

void TMemData::ItemReplaced(TItemHeader* item) {
  Store().Sort.Place(item, *this);
  ItemChanged(item);
}

void TMemData::RemoveItem(TItemHeader* item) {
  // The change and the list both refer to the item, so it is freed last.
  Store().Changes.Forget(item);
  Store().Items.Remove(item);
  Store().FreeItem(item);
}

// ---- Cached changes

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

TRecordBuffer TMemData::GetOldRecord() {
  CurrentRecord();  // which may move on
  return CopyOf(Store().Changes.OldValuesOf(position_.Item));
}

void TMemData::RevertItem(TItemHeader* item) {
  if (!Store().Changes.Revert(item, *this)) return;
  AfterRevertRecordHook();
}

void TMemData::RevertRecord() { RevertItem(position_.Item); }

void TMemData::CancelUpdates() {
  // Without changes the hook isn't called. The loop asks for the first change each time, since a
  // revert or its hook may remove others.
  if (!Store().Changes.FirstChanged()) return;
  BeforeCancelUpdatesHook();
  while (TItemHeader* item = Store().Changes.FirstChanged()) RevertItem(item);
}

void TMemData::RestoreUpdates() { Store().Changes.RestoreApplied(*this); }

void TMemData::ApplyUpdates(TUpdateRecKinds kinds) {
  if (!GetCachedUpdates()) return;
  TUpdateCache::TApplyChange apply;
  if (ApplyRecordHook)
    apply = [this](const TCacheItem& change, TUpdateRecAction& action) {
      ApplyChange(change, action);
    };
  {
    // This block ends before AfterApplyUpdatesHook, which therefore finds the old position and no
    // processing under way. AfterApplyRecordsHook still runs inside it.
    const TReturn place(*this);
    inCacheProcessing_ = true;
    try {
      Store().Changes.Apply(kinds, apply);
      AfterApplyRecordsHook();
    } catch (...) {
      inCacheProcessing_ = false;
      throw;
    }
    inCacheProcessing_ = false;
  }
  AfterApplyUpdatesHook();
}

void TMemData::ApplyChange(const TCacheItem& change, TUpdateRecAction& action) {
  const TUpdateRecKind kind = change.Kind();
  // Copied now, because the change may no longer exist after the hook, and its number is what
  // tells.
  const std::uint64_t number = change.Number;
  TItemHeader* item = change.Item;
  SetCurrentItem(item);
  TRecordBuffer newValues = CopyOf(item);
  const TRecordBuffer oldValues = CopyOf(kind == ukUpdate ? change.Rollback : item);
  // NewValues refers to the buffer, so what the hook fills in arrives in the record through
  // ReplaceRecord below.
  TRecordChange applied{kind, newValues.Record(), oldValues.Record(),
                        Store().Changes.IsLastOfKind(change), action};
  ApplyRecordHook(applied);
  if (!Store().Changes.Contains(number)) return;  // the hook took the change back
  // An insert takes over the values whatever the answer, an update unless it was skipped, a delete
  // never.
  if (kind == ukInsert || (kind == ukUpdate && action != urSkip)) {
    const TItemId id = Store().Blocks.IdOf(item);
    const TVerdict verdict = Examine(newValues, true);
    ReplaceRecord(FindExisting(id), std::move(newValues), verdict);
  }
}

void TMemData::CommitUpdates() {
  if (GetUpdatesPending()) ApplyUpdates();
  Store().Changes.ForgetApplied(*this);
}

// ---- Clones

void TMemData::SetStore(std::shared_ptr<TDataStore> store) {
  // Must come while Store() still gives the old store, whose list knows this position.
  Store().Items.Leave(position_);
  ShareStore(std::move(store));
  Store().Items.Enter(position_);
}

void TMemData::AssignSourceData(TMemData& source) {
  // Closing comes before the check, so a data set can't become its own clone: it is closed by then
  // and refused.
  Close();
  Assert(source.GetActive(), daconsts::sSourceClosed);
  SetStore(source.SharedStore());
  source_ = &source;
  source.dependents_.push_back(this);
  active_ = true;
}

void TMemData::Reopen() {
  if (!source_) TData::Reopen();
}

void TMemData::ReleaseSourceData() {
  std::erase(source_->dependents_, this);
  source_ = nullptr;
  SetStore(std::make_shared<TDataStore>());
}

template <class F>
void TMemData::ForEachClone(F visit) {
  // A copy, since a clone that closes erases itself from dependents_ during the loop.
  const std::vector<TMemData*> clones = dependents_;
  for (auto clone = clones.rbegin(); clone != clones.rend(); ++clone)
    // A hook may have closed others.
    if (std::ranges::find(dependents_, *clone) != dependents_.end()) visit(**clone);
}

void TMemData::FieldsChanged() {
  TData::FieldsChanged();
  ForEachClone([](TMemData& clone) { clone.FieldsChanged(); });
}

void TMemData::BeforeClose() {
  ForEachClone(
      [](TMemData& clone) { clone.SourceClosedHook ? clone.SourceClosedHook() : clone.Close(); });
  if (source_) ReleaseSourceData();
}

void TMemData::HandOverData(TMemData& target) {
  while (Fetch()) {  // the target can't
  }
  target.AssignSourceData(*this);
  // The target now shares the store; cutting the link makes it the owner. The other clones move
  // over to it before this data set gets an empty store, so their records stay.
  target.source_ = nullptr;
  std::erase(dependents_, &target);
  for (TMemData* clone : std::exchange(dependents_, {})) {
    clone->source_ = &target;
    target.dependents_.push_back(clone);
  }
  SetStore(std::make_shared<TDataStore>());
}

}  // namespace vornask
