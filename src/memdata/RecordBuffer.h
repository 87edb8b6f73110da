// Records outside the list of a data set: a block that a provider fills, and single ones that a
// user edits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "memdata/DataStore.h"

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
  // EAssertionFailed for a buffer of other records, or when they were dropped.
  void CheckIsOf(const TDataStore& store) const;
  void MoveTo(std::byte* record);  // replaces that record's values

  std::shared_ptr<TDataStore> store_;
  std::shared_ptr<TRecordLayout> layout_;
  std::uint64_t generation_;
  std::unique_ptr<std::byte[]> bytes_;
};

}  // namespace vornask
