/*
 * Manages the lifetime of records that lie outside the data set's list. Both classes note the
 * string heap's generation when they are made and pass it on when they release, so that buffers of
 * a heap cleared meanwhile aren't touched. An edit buffer is filled by CopyFrom and ends either in
 * MoveTo, which gives its values away, or in the destructor, which drops them.
 */
#include "memdata/RecordBuffer.h"

#include <cstring>
#include <utility>

#include "foundation/Exceptions.h"
#include "memdata/Messages.h"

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
  // The bytes are gone after MoveTo or a move of the whole object; the references then belong to
  // someone else.
  if (bytes_) layout_->Release(bytes_.get(), store_->StringHeap, generation_);
}

void TRecordBuffer::CopyFrom(const std::byte* record) {
  store_->CopyRecord(record, bytes_.get());
  // FindBlob rather than GetBlob, so that values still lying in plain buffers aren't turned into
  // objects.
  for (const auto& field : store_->Fields)
    if (TBlob* blob = Record().FindBlob(*field)) blob->EnableRollback();
}

void TRecordBuffer::CheckIsOf(const TDataStore& store) const {
  Assert(store_.get() == &store && layout_ == store_->Layout &&
             generation_ == store_->StringHeap.Generation(),
         daconsts::sRecordOfClosedResult);
}

void TRecordBuffer::MoveTo(std::byte* record) {
  for (const auto& field : store_->Fields)
    if (TBlob* blob = Record().FindBlob(*field)) blob->Commit();
  // The target's references must be released before the copy overwrites them. A text that both
  // records share survives, since the buffer holds a count of its own.
  layout_->Release(record, store_->StringHeap);
  std::memcpy(record, bytes_.get(), layout_->RecordSize());
  // The references moved without a change of their counts; the destructor must not release them
  // again.
  bytes_.reset();
}

}  // namespace vornask
