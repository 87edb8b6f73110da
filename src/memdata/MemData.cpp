#include "memdata/MemData.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "foundation/Exceptions.h"

namespace vornask {

TMemData::TMemData() { Store().Positions.push_back(&position_); }

TMemData::~TMemData() {
  for (TMemData* clone : dependents_) clone->source_ = nullptr;  // it keeps the records
  if (source_) std::erase(source_->dependents_, this);
  std::erase(Store().Positions, &position_);
}

void TMemData::AfterOpen() {
  Store().Filter.Parse();
  if (Store().Filter.Root()) FilterUpdated();
  ParseIndexFieldNames();
  SortItems();
}

void TMemData::ClearFields() {
  Store().Filter.Clear();
  Store().SortColumns.clear();
  TData::ClearFields();
}

// ---- Position

TRecord TMemData::CurrentRecord() {
  if (position_.Item && !position_.Item->IsVisible) GetNextRecord();
  Assert(position_.Item != nullptr, "There is no current record");
  return Store().RecordOf(position_.Item);
}

void TMemData::SetToBegin() { position_ = {nullptr, true, !Store().FirstItem}; }

void TMemData::SetToEnd() { position_ = {nullptr, !Store().FirstItem, true}; }

void TMemData::GetNextRecord() {
  if (GetEOF() && !GetBOF()) return;
  TItemHeader* item = NextVisible(position_.Item ? position_.Item->Next : Store().FirstItem);
  while (!item && Fetch()) item = NextVisible(Store().FirstFetched);
  item ? SetCurrentItem(item) : SetToEnd();
}

void TMemData::GetPriorRecord() {
  if (GetBOF()) return;
  TItemHeader* item = PriorVisible(position_.Item ? position_.Item->Prev : Store().LastItem);
  item ? SetCurrentItem(item) : SetToBegin();
}

void TMemData::SetRecordNo(std::int32_t number) {
  if (number < 1) return;
  while (number > GetRecordCount() && Fetch()) {
  }
  if (number > GetRecordCount()) return;
  TItemHeader* item = NextVisible(Store().FirstItem);
  if (!item) return;
  const auto tryNearer = [&](TItemHeader* other) {
    if (other && std::abs(NumberOf(other) - number) < std::abs(NumberOf(item) - number))
      item = other;
  };
  tryNearer(PriorVisible(Store().LastItem));
  tryNearer(PriorVisible(position_.Item));
  while (item && NumberOf(item) != number)
    item = NumberOf(item) < number ? NextVisible(item->Next) : PriorVisible(item->Prev);
  if (item) SetCurrentItem(item);
}

std::int32_t TMemData::GetRecordNo() const {
  return position_.Item && position_.Item->IsVisible ? NumberOf(position_.Item) : 0;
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
  if (const TItemHeader* item = Store().Blocks.Find(bookmark.Item)) return item->IsVisible;
  return bookmark.Order >= 1 && bookmark.Order <= GetRecordCount();
}

int TMemData::CompareBookmarks(const TRecBookmark& a, const TRecBookmark& b) const {
  const TItemHeader* itemA = Store().Blocks.Find(a.Item);
  const TItemHeader* itemB = Store().Blocks.Find(b.Item);
  // As unsigned numbers, no position comes after all others.
  const auto orderA = static_cast<std::uint32_t>(itemA && itemB ? NumberOf(itemA) : a.Order);
  const auto orderB = static_cast<std::uint32_t>(itemA && itemB ? NumberOf(itemB) : b.Order);
  return (orderA > orderB) - (orderA < orderB);
}

// ---- The list of records and their numbers

void TMemData::ItemChanged(TItemHeader* item) {
  CalculateFields(item);
  const bool isVisible = IsShown(item);
  if (isVisible != item->IsVisible) isVisible ? CountItem(item) : UncountItem(item);
}

void TMemData::CountItem(TItemHeader* item) {
  const TItemHeader* next = NextVisible(item->Next);
  item->RecNo = next ? next->RecNo : Store().RecordCount + 1 - Store().RecNoOffset;
  item->IsVisible = true;
  ShiftNumbersAfter(item, 1);
  ++Store().RecordCount;
}

void TMemData::UncountItem(TItemHeader* item) {
  ShiftNumbersAfter(item, -1);
  item->IsVisible = false;
  --Store().RecordCount;
}

// Renumbers the shorter side of the list; for the records in front of the place the offset makes up
// for it.
void TMemData::ShiftNumbersAfter(TItemHeader* item, std::int32_t delta) {
  if (NumberOf(item) > Store().RecordCount / 2) {
    for (item = item->Next; item; item = item->Next) item->RecNo += delta;
  } else {
    for (; item; item = item->Prev) item->RecNo -= delta;
    Store().RecNoOffset += delta;
  }
}

void TMemData::NumberItems() {
  Store().RecordCount = Store().RecNoOffset = 0;
  for (TItemHeader* item = Store().FirstItem; item; item = item->Next)
    if (item->IsVisible) item->RecNo = ++Store().RecordCount;
}

void TMemData::LinkFetchedBlock(TFetchBlock& block, std::int32_t count, bool fetchBack) {
  if (count == 0) return;
  TDataStore& store = Store();
  const bool isExamined = CalcFieldsHook || IsRecordFilterNeeded();
  // First of all, since hooks and the filter may throw: the block is dropped then.
  for (std::int32_t i = 0; isExamined && i < count; ++i) {
    TItemHeader* item = store.Blocks.ItemAt(block.block_, i);
    CalculateFields(item);
    item->IsVisible = IsShown(item);
  }
  block.ReleaseFrom(count);
  store.Blocks.TakeItems(block.block_, count);
  TBlockHeader* const taken = std::exchange(block.block_, nullptr);
  for (std::int32_t i = 0; i < count; ++i) {
    TItemHeader* item = store.Blocks.ItemAt(taken, fetchBack ? count - 1 - i : i);
    store.LinkItem(item, fetchBack ? store.FirstItem : nullptr);
    if (!isExamined || item->IsVisible) CountItem(item);
  }
  store.FirstFetched = store.Blocks.ItemAt(taken, 0);
  for (TPosition* position : store.Positions)
    if (position->AtBegin) position->AtEnd = false;
}

void TMemData::DropFetchedRecords() {
  const std::int32_t count = Store().RecordCount;
  Store().FreeRecords();
  Store().RecordCount = count;
}

// ---- Filter

bool TMemData::IsRecordFilterNeeded() const {
  return FilterRecordHook || Store().Filter.Root() || GetCachedUpdates();
}

void TMemData::CalculateFields(TItemHeader* item) {
  if (const auto& calculate = Owner().CalcFieldsHook) calculate(Store().RecordOf(item));
}

bool TMemData::IsShown(TItemHeader* item) {
  TMemData& owner = Owner();
  if (!owner.IsRecordFilterNeeded()) return true;
  const TRecord record = Store().RecordOf(item);
  return Store().Changes.IsShown(item) &&
         (!owner.FilterRecordHook || owner.FilterRecordHook(record)) &&
         owner.IsFulfilled(Store().Filter, record);
}

void TMemData::SetFilterText(std::string_view text) {
  if (source_) return;
  Store().Filter.Text = text;
  if (GetActive()) Store().Filter.Parse();
}

void TMemData::FilterUpdated() {
  std::vector<bool> isShown;  // all answers first, since one may be an exception
  for (TItemHeader* item = Store().FirstItem; item; item = item->Next)
    isShown.push_back(IsShown(item));
  auto answer = isShown.begin();
  for (TItemHeader* item = Store().FirstItem; item; item = item->Next) item->IsVisible = *answer++;
  NumberItems();
}

// ---- Changes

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
  if (!GetCachedUpdates() && InsertRecordHook) InsertRecordHook(buffer.Record());
  buffer.CheckIsCurrent();
  TItemHeader* item = Store().Blocks.AllocItem();
  Store().LinkItem(item, GetBOF() ? Store().FirstItem : position_.Item);
  if (KeepsChanges()) Store().Changes.Add(item, isAppended).IsNew = true;
  ReplaceRecord(item, std::move(buffer));
  SetCurrentItem(item);
}

void TMemData::AppendRecord(TRecordBuffer buffer) {
  SetToEnd();
  InsertRecord(std::move(buffer));
}

void TMemData::UpdateRecord(TRecordBuffer buffer) {
  Assert(HasCurrentRecord(), "There is no current record");
  if (!GetCachedUpdates() && UpdateRecordHook) UpdateRecordHook(buffer.Record());
  buffer.CheckIsCurrent();
  if (KeepsChanges()) KeepOldValues(position_.Item);
  ReplaceRecord(position_.Item, std::move(buffer));
}

void TMemData::ReplaceRecord(TItemHeader* item, TRecordBuffer buffer) {
  buffer.MoveTo(item->Record());
  ItemChanged(item);
  MoveToSortedPosition(item);
}

void TMemData::DeleteRecord() {
  Assert(HasCurrentRecord(), "There is no current record");
  if (!position_.Item->Next) Fetch();
  TItemHeader* item = position_.Item;
  if (KeepsChanges()) return DeleteCached(item);
  if (!GetCachedUpdates() && DeleteRecordHook) DeleteRecordHook(Store().RecordOf(item));
  RemoveItem(item);
}

void TMemData::RemoveItem(TItemHeader* item) {
  if (item->IsVisible) UncountItem(item);
  if (TCacheItem* change = Store().Changes.Find(item)) ForgetChange(*change);
  Store().RemoveItem(item);
}

}  // namespace vornask
