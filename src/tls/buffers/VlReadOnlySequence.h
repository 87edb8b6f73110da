// Bytes of a pipe, seen as one sequence though they lie in several blocks. Nothing is copied: a
// sequence, its slices and its streams are valid until the reader advances past them.
#pragma once

#include <cstdint>
#include <optional>

#include "foundation/Bytes.h"
#include "foundation/Stream.h"
#include "tls/buffers/VlMemoryPool.h"

namespace vornask {

// One block of a chain. While it is the last one, only the writer may look at its length.
struct TVlBufferSegment {
  TVlBufferSegment(TVlMemoryPiece memory, std::int64_t runningIndex)
      : Memory(std::move(memory)), RunningIndex(runningIndex) {}
  ~TVlBufferSegment() { TVlMemoryPool::Global().Return(std::move(Memory)); }
  TVlBufferSegment(const TVlBufferSegment&) = delete;
  TVlBufferSegment& operator=(const TVlBufferSegment&) = delete;

  std::int64_t End() const { return RunningIndex + static_cast<std::int64_t>(Length); }
  std::span<std::uint8_t> Writable() const {
    return {Memory.Block.get() + Length, Memory.Size - Length};
  }

  TVlMemoryPiece Memory;
  std::size_t Length = 0;
  std::int64_t RunningIndex;  // of its first byte, in the chain's stream of bytes
  TVlBufferSegment* Next = nullptr;
};

// A place in a chain. The segment is where to start looking for it.
struct TVlSequencePosition {
  const TVlBufferSegment* Segment = nullptr;
  std::int64_t Index = 0;

  auto operator<=>(const TVlSequencePosition& other) const { return Index <=> other.Index; }
  bool operator==(const TVlSequencePosition& other) const { return Index == other.Index; }
};

// What lies outside throws ArgumentException.
class TVlReadOnlySequence {
 public:
  TVlReadOnlySequence() = default;
  // The segment of `end` is the last one that the sequence may enter.
  TVlReadOnlySequence(TVlSequencePosition start, TVlSequencePosition end)
      : start_(start), end_(end) {}

  TVlSequencePosition GetStart() const { return start_; }
  TVlSequencePosition GetEnd() const { return end_; }
  std::int64_t GetLength() const { return end_.Index - start_.Index; }
  bool GetIsEmpty() const { return GetLength() == 0; }
  bool GetIsSingleSegment() const { return std::ssize(GetFirst()) == GetLength(); }

  // The next bytes that lie in one piece, and moves the position behind them. False at the end.
  bool TryGet(TVlSequencePosition& position, TByteView& memory) const;
  TByteView GetFirst() const;
  TBytes ToArray() const;

  TVlSequencePosition GetPosition(std::int64_t offset) const { return GetPosition(offset, start_); }
  TVlSequencePosition GetPosition(std::int64_t offset, TVlSequencePosition origin) const;
  std::optional<TVlSequencePosition> PositionOf(std::uint8_t value) const;

  TVlReadOnlySequence SliceBetween(TVlSequencePosition start, TVlSequencePosition end) const;
  TVlReadOnlySequence SliceAtPosition(TVlSequencePosition start, std::int64_t count) const {
    return SliceBetween(start, GetPosition(count, start));
  }
  TVlReadOnlySequence SliceFromPosition(TVlSequencePosition start) const {
    return SliceBetween(start, end_);
  }
  TVlReadOnlySequence Slice(std::int64_t start, std::int64_t count) const {
    return SliceAtPosition(GetPosition(start), count);
  }
  TVlReadOnlySequence SliceTo(std::int64_t start, TVlSequencePosition end) const {
    return SliceBetween(GetPosition(start), end);
  }
  TVlReadOnlySequence SliceFrom(std::int64_t start) const {
    return SliceFromPosition(GetPosition(start));
  }

 private:
  TVlSequencePosition start_, end_;
};

class TVlReadOnlyStream : public TStream {
 public:
  explicit TVlReadOnlyStream(const TVlReadOnlySequence& sequence)
      : sequence_(sequence), position_(sequence.GetStart()) {}

  std::size_t Read(std::span<std::uint8_t> target) override;
  std::size_t Write(std::span<const std::uint8_t> source) override;  // always throws, like SetSize
  // EVlError for a position behind the end.
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;
  void SetSize(std::int64_t size) override;
  std::int64_t GetSize() override { return sequence_.GetLength(); }

 private:
  const TVlReadOnlySequence sequence_;
  TVlSequencePosition position_;
};

}  // namespace vornask
