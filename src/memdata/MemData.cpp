#include "memdata/MemData.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "foundation/Exceptions.h"

namespace vornask {

TFetchBlock::TFetchBlock(TDataStore& store, std::int32_t count)
    : store_(store),
      generation_(store.StringHeap.Generation()),
      count_(count),
      block_(store.Blocks.AllocBlock(count)) {}

TFetchBlock::~TFetchBlock() {
  if (!block_) return;
  ReleaseFrom(0);
  TBlockManager::FreeBlock(block_);
}

void TFetchBlock::ReleaseFrom(std::int32_t index) {
  for (; index < Count(); ++index)
    store_.Layout->Release((*this)[index].Bytes(), store_.StringHeap, generation_);
}

TRecordBuffer::TRecordBuffer(std::shared_ptr<TDataStore> store)
    : store_(std::move(store)),
      layout_(store_->Layout),
      generation_(store_->StringHeap.Generation()),
      bytes_(std::make_unique<std::byte[]>(layout_->RecordSize())) {}

TRecordBuffer::~TRecordBuffer() {
  if (bytes_) layout_->Release(bytes_.get(), store_->StringHeap, generation_);
}

void TRecordBuffer::CopyFrom(const std::byte* record) {
  layout_->AddRef(record);
  std::memcpy(bytes_.get(), record, layout_->RecordSize());
  // Texts are never changed in place, but blobs are.
  for (const auto& field : store_->Fields)
    if (const TBlob* shared = Record().FindBlob(*field)) {
      auto blob = MakeRef<TBlob>();
      blob->CopyFrom(*shared);
      blob->EnableRollback();
      Record().SetBlob(*field, blob);
    }
}

void TRecordBuffer::MoveTo(std::byte* record) {
  Assert(layout_ == store_->Layout && generation_ == store_->StringHeap.Generation(),
         "The record belongs to a result that was closed");
  for (const auto& field : store_->Fields)
    if (TBlob* blob = Record().FindBlob(*field)) blob->Commit();
  layout_->Release(record, store_->StringHeap);
  std::memcpy(record, bytes_.get(), layout_->RecordSize());
  bytes_.reset();
}

// ---- Position

void TMemData::InitData() {
  currentItem_ = nullptr;
  bof_ = eof_ = true;
}

void TMemData::SetCurrentItem(TItemHeader* item) {
  currentItem_ = item;
  bof_ = eof_ = false;
}

TRecord TMemData::CurrentRecord() {
  if (currentItem_ && IsItemOmitted(currentItem_)) GetNextRecord();
  Assert(currentItem_ != nullptr, "There is no current record");
  return Store().RecordOf(currentItem_);
}

void TMemData::SetToBegin() {
  currentItem_ = nullptr;
  bof_ = true;
  eof_ = !Store().FirstItem;
}

void TMemData::SetToEnd() {
  currentItem_ = nullptr;
  eof_ = true;
  bof_ = !Store().FirstItem;
}

TItemHeader* TMemData::NextVisible(TItemHeader* item) {
  while (item && IsItemOmitted(item)) item = item->Next;
  return item;
}

TItemHeader* TMemData::PriorVisible(TItemHeader* item) {
  while (item && IsItemOmitted(item)) item = item->Prev;
  return item;
}

void TMemData::GetNextRecord() {
  if (eof_ && !bof_) return;
  TItemHeader* item = NextVisible(currentItem_ ? currentItem_->Next : Store().FirstItem);
  while (!item && Fetch()) item = NextVisible(firstFetched_);
  item ? SetCurrentItem(item) : SetToEnd();
}

void TMemData::GetPriorRecord() {
  if (bof_) return;
  TItemHeader* item = PriorVisible(currentItem_ ? currentItem_->Prev : Store().LastItem);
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
  tryNearer(PriorVisible(currentItem_));
  while (item && NumberOf(item) != number)
    item = NumberOf(item) < number ? NextVisible(item->Next) : PriorVisible(item->Prev);
  if (item) SetCurrentItem(item);
}

std::int32_t TMemData::GetRecordNo() const {
  return currentItem_ && !IsItemOmitted(currentItem_) ? NumberOf(currentItem_) : 0;
}

TRecBookmark TMemData::GetBookmark() const {
  if (!currentItem_) return {};
  return {Store().Blocks.IdOf(currentItem_), GetRecordNo()};
}

void TMemData::SetToBookmark(const TRecBookmark& bookmark) {
  if (TItemHeader* item = Store().Blocks.Find(bookmark.Item))
    SetCurrentItem(item);
  else
    SetRecordNo(bookmark.Order);
}

bool TMemData::BookmarkValid(const TRecBookmark& bookmark) const {
  if (const TItemHeader* item = Store().Blocks.Find(bookmark.Item)) return !IsItemOmitted(item);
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

void TMemData::LinkItem(TItemHeader* item, TItemHeader* before) {
  TDataStore& store = Store();
  item->Next = before;
  item->Prev = before ? before->Prev : store.LastItem;
  (item->Prev ? item->Prev->Next : store.FirstItem) = item;
  (before ? before->Prev : store.LastItem) = item;
}

void TMemData::UnlinkItem(TItemHeader* item) {
  (item->Prev ? item->Prev->Next : Store().FirstItem) = item->Next;
  (item->Next ? item->Next->Prev : Store().LastItem) = item->Prev;
}

void TMemData::ItemChanged(TItemHeader* item) {
  const TRecord record = Store().RecordOf(item);
  if (CalcFieldsHook) CalcFieldsHook(record);
  const bool isVisible = !FilterRecordHook || FilterRecordHook(record);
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

void TMemData::FilterUpdated() {
  Store().RecordCount = Store().RecNoOffset = 0;
  for (TItemHeader* item = Store().FirstItem; item; item = item->Next) {
    item->IsVisible = !FilterRecordHook || FilterRecordHook(Store().RecordOf(item));
    if (item->IsVisible) item->RecNo = ++Store().RecordCount;
  }
}

void TMemData::LinkFetchedBlock(TFetchBlock& block, std::int32_t count, bool fetchBack) {
  if (count == 0) return;
  TBlockManager& blocks = Store().Blocks;
  block.ReleaseFrom(count);
  blocks.TakeItems(block.block_, count);
  TBlockHeader* const taken = std::exchange(block.block_, nullptr);
  for (std::int32_t i = 0; i < count; ++i) {
    TItemHeader* item = blocks.ItemAt(taken, fetchBack ? count - 1 - i : i);
    LinkItem(item, fetchBack ? Store().FirstItem : nullptr);
    ItemChanged(item);
  }
  firstFetched_ = blocks.ItemAt(taken, 0);
  if (bof_) eof_ = false;
}

void TMemData::DropFetchedRecords() {
  const std::int32_t count = Store().RecordCount;
  Store().FreeRecords();
  Store().RecordCount = count;
  currentItem_ = nullptr;
}

// ---- Changes

TRecordBuffer TMemData::GetRecord() {
  TRecordBuffer buffer = NewRecord();
  buffer.CopyFrom(CurrentRecord().Bytes());
  return buffer;
}

void TMemData::InsertRecord(TRecordBuffer buffer) {
  if (InsertRecordHook) InsertRecordHook(buffer.Record());
  TItemHeader* item = Store().Blocks.AllocItem();
  buffer.MoveTo(item->Record());
  LinkItem(item, bof_ ? Store().FirstItem : currentItem_);
  ItemChanged(item);
  SetCurrentItem(item);
}

void TMemData::AppendRecord(TRecordBuffer buffer) {
  SetToEnd();
  InsertRecord(std::move(buffer));
}

void TMemData::UpdateRecord(TRecordBuffer buffer) {
  Assert(currentItem_ != nullptr, "There is no current record");
  if (UpdateRecordHook) UpdateRecordHook(buffer.Record());
  buffer.MoveTo(currentItem_->Record());
  ItemChanged(currentItem_);
}

void TMemData::DeleteRecord() {
  Assert(currentItem_ != nullptr, "There is no current record");
  if (!currentItem_->Next) Fetch();
  TItemHeader* item = currentItem_;
  if (DeleteRecordHook) DeleteRecordHook(Store().RecordOf(item));
  if (!IsItemOmitted(item)) UncountItem(item);
  UnlinkItem(item);
  Store().Layout->Release(item->Record(), Store().StringHeap);
  currentItem_ = item->Next ? item->Next : item->Prev;
  Store().Blocks.FreeItem(item);
  if (!currentItem_) InitData();
}

}  // namespace vornask
