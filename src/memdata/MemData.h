// The data set that keeps its records in memory and walks over them. It stands before the first
// record (BOF), on a record, or after the last one (EOF). Records come from a driver, a block at a
// time, or are inserted one by one; each knows its number among the visible ones.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "memdata/Data.h"
#include "memdata/Items.h"

namespace vornask {

// A block of fresh records, all null, for a provider to fill from the first on. What isn't linked
// into the data set goes with the block.
class TFetchBlock {
 public:
  TFetchBlock(TDataStore& store, std::int32_t count);
  ~TFetchBlock();
  TFetchBlock(const TFetchBlock&) = delete;
  TFetchBlock& operator=(const TFetchBlock&) = delete;

  std::int32_t Count() const { return count_; }
  TRecord operator[](std::int32_t index) const {
    return store_.RecordOf(store_.Blocks.ItemAt(block_, index));
  }

 private:
  friend class TMemData;
  void ReleaseFrom(std::int32_t index);

  TDataStore& store_;
  std::uint64_t generation_;
  std::int32_t count_;
  TBlockHeader* block_;
};

// A record of its own, outside the data set: to make a new one or to edit a copy. Nothing else sees
// its changes until it is given back to the data set, and dropping it cancels them. It is good
// until the data set drops its records.
class TRecordBuffer {
 public:
  explicit TRecordBuffer(std::shared_ptr<TDataStore> store);
  TRecordBuffer(TRecordBuffer&&) noexcept = default;
  ~TRecordBuffer();

  TRecord Record() const { return {bytes_.get(), store_->StringHeap}; }

 private:
  friend class TMemData;
  void CopyFrom(const std::byte* record);
  void MoveTo(std::byte* record);  // replaces that record's values

  std::shared_ptr<TDataStore> store_;
  std::shared_ptr<TRecordLayout> layout_;
  std::uint64_t generation_;
  std::unique_ptr<std::byte[]> bytes_;
};

// A position that can be returned to. When its record is gone, the record number counts.
struct TRecBookmark {
  TItemId Item;
  std::int32_t Order = -1;  // the record number; -1 for none
};

class TMemData : public TData {
 public:
  // Position. Moving skips hidden records and asks Fetch for more at the end of the list.
  bool GetBOF() const { return bof_; }
  bool GetEOF() const { return eof_; }
  bool HasCurrentRecord() const { return currentItem_ != nullptr; }
  TRecord CurrentRecord();  // a hidden one is left for the next; EAssertionFailed without one
  virtual void GetNextRecord();
  virtual void GetPriorRecord();
  virtual void SetToBegin();
  virtual void SetToEnd();

  // Numbers from 1; 0 without a current record. A number that no record has moves nothing.
  std::int32_t GetRecordCount() const { return Store().RecordCount; }
  std::int32_t GetRecordNo() const;
  void SetRecordNo(std::int32_t number);

  TRecBookmark GetBookmark() const;
  void SetToBookmark(const TRecBookmark& bookmark);
  bool BookmarkValid(const TRecBookmark& bookmark) const;
  int CompareBookmarks(const TRecBookmark& a, const TRecBookmark& b) const;  // -1, 0, 1

  // Changes. A buffer is filled first and then handed over to one of the operations.
  TRecordBuffer NewRecord() const { return TRecordBuffer(SharedStore()); }  // all null
  TRecordBuffer GetRecord();                // a copy of the current one
  void InsertRecord(TRecordBuffer buffer);  // before the current one, and current then
  void AppendRecord(TRecordBuffer buffer);
  void UpdateRecord(TRecordBuffer buffer);
  virtual void DeleteRecord();  // the next one becomes current, or else the one before

  // Answers whether a record is shown; FilterUpdated makes a change of its answers count.
  std::function<bool(TRecord)> FilterRecordHook;
  virtual void FilterUpdated();
  // Computes the calculated fields of a record that is new or changed.
  std::function<void(TRecord)> CalcFieldsHook;

  // More records from the driver, after the last or before the first; false when there are none.
  virtual bool Fetch(bool /*fetchBack*/ = false) { return false; }

 protected:
  void InitData() override;

  // For a driver's Fetch: fill a TFetchBlock over Store(), then link its first `count` records
  // after the last record or, fetching back, before the first one.
  void LinkFetchedBlock(TFetchBlock& block, std::int32_t count, bool fetchBack = false);
  // For one that keeps only the last block, before it makes a new one: drops the records, but their
  // numbers go on.
  void DropFetchedRecords();

 private:
  static bool IsItemOmitted(const TItemHeader* item) { return !item->IsVisible; }
  // From the item itself on; null at the end.
  static TItemHeader* NextVisible(TItemHeader* item);
  static TItemHeader* PriorVisible(TItemHeader* item);
  void SetCurrentItem(TItemHeader* item);

  void LinkItem(TItemHeader* item, TItemHeader* before);  // null: at the end
  void UnlinkItem(TItemHeader* item);
  void ItemChanged(TItemHeader* item);
  std::int32_t NumberOf(const TItemHeader* item) const { return item->RecNo + Store().RecNoOffset; }
  void CountItem(TItemHeader* item);
  void UncountItem(TItemHeader* item);
  void ShiftNumbersAfter(TItemHeader* item, std::int32_t delta);

  TItemHeader* firstFetched_ = nullptr;  // of the last fetch
  TItemHeader* currentItem_ = nullptr;
  bool bof_ = true;
  bool eof_ = true;
};

}  // namespace vornask
