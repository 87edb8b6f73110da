#include "tls/buffers/VlReadOnlySequence.h"

#include <algorithm>

#include "foundation/OperationExceptions.h"
#include "foundation/VlErrors.h"

namespace vornask {

bool TVlReadOnlySequence::TryGet(TVlSequencePosition& position, TByteView& memory) const {
  memory = {};
  if (position >= end_) return false;
  position = GetPosition(0, position);
  const TVlBufferSegment& segment = *position.Segment;
  const std::int64_t end =
      &segment == end_.Segment ? end_.Index : std::min(end_.Index, segment.End());
  memory = {segment.Memory.Block.get() + (position.Index - segment.RunningIndex),
            static_cast<std::size_t>(end - position.Index)};
  position.Index = end;
  return true;
}

TByteView TVlReadOnlySequence::GetFirst() const {
  TVlSequencePosition position = start_;
  TByteView memory;
  TryGet(position, memory);
  return memory;
}

TBytes TVlReadOnlySequence::ToArray() const {
  TBytes bytes(static_cast<std::size_t>(GetLength()));
  TVlReadOnlyStream(*this).ReadBuffer(bytes);
  return bytes;
}

TVlSequencePosition TVlReadOnlySequence::GetPosition(std::int64_t offset,
                                                     TVlSequencePosition origin) const {
  if (offset < 0 || origin < start_ || origin > end_ || offset > end_.Index - origin.Index)
    throw ArgumentException("Offset");
  TVlSequencePosition position{origin.Segment, origin.Index + offset};
  while (position.Segment != end_.Segment && position.Index >= position.Segment->End())
    position.Segment = position.Segment->Next;
  return position;
}

std::optional<TVlSequencePosition> TVlReadOnlySequence::PositionOf(std::uint8_t value) const {
  TVlSequencePosition start = start_, next = start_;
  for (TByteView memory; TryGet(next, memory); start = next) {
    const auto found = std::find(memory.begin(), memory.end(), value);
    if (found != memory.end()) return GetPosition(found - memory.begin(), start);
  }
  return std::nullopt;
}

TVlReadOnlySequence TVlReadOnlySequence::SliceBetween(TVlSequencePosition start,
                                                      TVlSequencePosition end) const {
  if (start < start_ || start > end || end > end_) throw ArgumentException("Position out of range");
  return {start, {end_.Segment, end.Index}};
}

std::size_t TVlReadOnlyStream::Read(std::span<std::uint8_t> target) {
  const std::int64_t left = sequence_.GetEnd().Index - position_.Index;
  const auto wanted = sequence_.SliceAtPosition(
      position_, std::min(left, static_cast<std::int64_t>(target.size())));
  auto next = target.begin();
  for (TByteView memory; wanted.TryGet(position_, memory);)
    next = std::copy(memory.begin(), memory.end(), next);
  return static_cast<std::size_t>(next - target.begin());
}

std::size_t TVlReadOnlyStream::Write(std::span<const std::uint8_t>) {
  throw Exception("The stream is read-only");
}

void TVlReadOnlyStream::SetSize(std::int64_t) { throw Exception("The stream is read-only"); }

std::int64_t TVlReadOnlyStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  if (offset < 0) throw ArgumentException("Offset");
  std::int64_t base = 0;
  if (origin == TSeekOrigin::soCurrent) base = position_.Index - sequence_.GetStart().Index;
  if (origin == TSeekOrigin::soEnd) base = GetSize();
  if (offset > GetSize() - base) throw EVlError(TVlErrorCode::sePositionMoreSize);
  position_ = sequence_.GetPosition(base + offset);
  return base + offset;
}

}  // namespace vornask
