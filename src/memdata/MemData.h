// The data set that keeps its records in memory and walks over them. It stands before the first
// record (BOF), on a record, or after the last one (EOF). Records come from a driver, a block at a
// time, or are inserted one by one; each knows its number among the visible ones.
//
// A clone is a second data set over the same records. It has a position, hooks and options of its
// own; filter, order and cached changes are its source's.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/Handler.h"
#include "memdata/Data.h"
#include "memdata/RecordBuffer.h"

namespace vornask {

// A position that can be returned to. When its record is gone, the record number counts.
struct TRecBookmark {
  TItemId Item;
  std::int32_t Order = -1;  // the record number; -1 for none
};

// A cached change as it is applied. New values may be completed; the data set takes them over.
struct TRecordChange {
  TUpdateRecKind Kind;
  TRecord NewValues;
  TRecord OldValues;         // before an update; otherwise the same as the new ones
  bool IsLast;               // of its kind: a hook that collects changes can send them now
  TUpdateRecAction& Action;  // the answer; urFail without one
};

class TMemData : public TData, private TCacheOwner {
 public:
  TMemData();
  ~TMemData() override;

  // Position. Moving skips hidden records and asks Fetch for more at the end of the list.
  bool GetBOF() const { return position_.AtBegin; }
  bool GetEOF() const { return position_.AtEnd; }
  bool HasCurrentRecord() const { return position_.Item != nullptr; }
  // Only to be read: GetRecord gives a copy to edit. A hidden one is left for the next.
  // EAssertionFailed without one.
  TRecord CurrentRecord();
  virtual void GetNextRecord();
  virtual void GetPriorRecord();
  virtual void SetToBegin();
  virtual void SetToEnd();

  // Numbers from 1; 0 without a current record. A number that no record has moves nothing.
  std::int32_t GetRecordCount() const { return Store().Items.Count(); }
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
  // The current record as the database has it now: no hook is called and no change is kept. The
  // second one also forgets the change that was.
  void PutRecord(TRecordBuffer buffer);
  void PutRecordUnmodified(TRecordBuffer buffer);

  // A record is shown when the filter expression (Condition.h has the language) and the hook say
  // so. They are asked when a record comes or changes, and by FilterUpdated for all records: until
  // then, an open data set with a new text still shows, and deletes, those that it showed before.
  void SetFilterText(std::string_view text);
  const std::string& GetFilterText() const { return Store().Filter.Text; }
  const TExpressionNode* GetFilterRoot() const { return Store().Filter.Root(); }  // null: none
  std::function<bool(TRecord)> FilterRecordHook;  // called for each: it may not replace itself
  virtual void FilterUpdated();
  // Computes the calculated fields of a record that is new or changed.
  THandler<void(TRecord)> CalcFieldsHook;

  // Orders the records by columns (SortColumns.h has the language) and keeps them in this order;
  // an empty text brings back the one in which they came. All records are fetched for it.
  void SetIndexFieldNames(std::string_view text);
  const std::string& GetIndexFieldNames() const { return Store().Sort.IndexFieldNames; }
  const std::vector<TSortColumn>& GetSortColumns() const { return Store().Sort.Columns; }
  // Below 0, 0 or above 0 as the first record comes before, equals or comes after the second.
  int CompareRecords(TRecord first, TRecord second) const;

  // Cached updates: while switched on, changes stay in memory, without a call of the hooks of
  // TData, until they are applied or cancelled. Switching off cancels them.
  void SetCachedUpdates(bool value);
  bool GetCachedUpdates() const { return Store().Changes.Enabled; }
  bool LocalUpdate = false;  // changes aren't even kept for that: the records are just so
  void SetFilterItemTypes(TItemStatuses types);  // which ones are shown; at first all but deleted

  // Of the current record.
  TItemStatus GetUpdateStatus() const { return Store().Changes.StatusOf(position_.Item); }
  TUpdateRecAction GetUpdateResult() const { return Store().Changes.ResultOf(position_.Item); }
  TRecordBuffer GetOldRecord();  // its values before the change
  // Whether some change isn't applied, or some other than an inserted record.
  bool GetUpdatesPending() const { return Store().Changes.HasPending(); }
  bool HasPendingModifications() const { return Store().Changes.HasPending(isUpdated | isDeleted); }
  bool GetInCacheProcessing() const { return inCacheProcessing_; }

  // Calls the hook for each pending change of these kinds.
  void ApplyUpdates(TUpdateRecKinds kinds = ukUpdate | ukInsert | ukDelete);
  THandler<void(TRecordChange&)> ApplyRecordHook;
  // Applies what is pending and forgets what was applied. GetUpdatesPending tells of what wasn't.
  void CommitUpdates();
  void RestoreUpdates();  // the database took it back: what was applied is pending again
  void CancelUpdates();   // every record becomes what it was
  void RevertRecord();    // the current one does
  THandler<void()> AfterApplyRecordsHook, AfterApplyUpdatesHook, AfterRevertRecordHook,
      BeforeCancelUpdatesHook;

  // Makes this a clone of an open data set, until it is closed; the source closes it at the latest,
  // or calls its hook instead. Only the source can be reopened.
  void AssignSourceData(TMemData& source);
  void Reopen() override;
  bool HasSourceData() const { return source_ != nullptr; }
  THandler<void()> SourceClosedHook;
  void HandOverData(TMemData& target);  // which isn't a clone then: this data set is empty

  // More records from the driver, after the last one; false when there are none.
  virtual bool Fetch() { return source_ && source_->Fetch(); }

 protected:
  // For a driver's Fetch: fill a TFetchBlock over Store(), then link its first `count` records
  // after the last record. One that a hook or the filter can't judge stays hidden, and their
  // exception goes on.
  void LinkFetchedBlock(TFetchBlock& block, std::int32_t count);
  // For one that keeps only the last block, before it makes a new one: drops the records, but their
  // numbers go on.
  void DropFetchedRecords();

  // Whether a fetch drops the records that were there.
  virtual bool KeepsOneBlock() const { return false; }

  void AfterOpen() override;
  void BeforeClose() override;
  void ClearFields() override;
  void FieldsChanged() override;  // for its clones too

  virtual void CheckIndexFieldNames() const {}  // throws if records can't be sorted
  virtual void InitSortColumn(TSortColumn& /*column*/) const {}  // defaults of a column
  virtual TCompareOptions GetSortOptions(const TSortColumn& column) const;

 private:
  void SetCurrentItem(TItemHeader* item) { position_ = {item, false, false}; }

  // Whose hooks decide on the records: the data set that isn't a clone.
  TMemData& Owner() { return source_ ? source_->Owner() : *this; }
  bool IsRecordFilterNeeded() const;
  void CalculateFields(TRecord record);
  bool PassesFilter(TRecord record);
  bool IsShown(TItemHeader* item);

  class TReturn;

  // What the hooks and the filter say of new values.
  struct TVerdict {
    bool PassesFilter = false;
    std::exception_ptr Failure = nullptr;
  };
  // Computes their calculated fields too. A failure refuses values that are only in memory; those
  // that the database has are kept, hidden, and ReplaceRecord ends in the failure.
  TVerdict Examine(const TRecordBuffer& buffer, bool isInDatabase);
  // Calls the hook unless changes are cached; answers whether it did.
  bool Send(TRecord record, const THandler<void(TRecord)>& hook);
  // Of a record that hooks may have deleted meanwhile: EAssertionFailed then.
  TItemHeader* FindExisting(const TItemId& id) const;

  TRecordBuffer CopyOf(TItemHeader* item) const;
  void ReplaceRecord(TItemHeader* item, TRecordBuffer buffer, const TVerdict& verdict);
  void ItemChanged(TItemHeader* item) override;
  void ItemReplaced(TItemHeader* item) override;
  void RemoveItem(TItemHeader* item) override;

  void ParseIndexFieldNames();
  void SortItems();

  bool KeepsChanges() const { return GetCachedUpdates() && !LocalUpdate; }
  void RevertItem(TItemHeader* item);
  void ApplyChange(const TCacheItem& change, TUpdateRecAction& action);

  template <class F>
  void ForEachClone(F visit);  // the last one first
  void SetStore(std::shared_ptr<TDataStore> store);
  void ReleaseSourceData();

  TPosition position_;
  TMemData* source_ = nullptr;
  std::vector<TMemData*> dependents_;  // clones, in the order of their making
  bool inCacheProcessing_ = false;
};

}  // namespace vornask
