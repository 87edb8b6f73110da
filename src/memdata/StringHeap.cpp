/*
 * Hands out counted buffers for texts and bytes. Small ones are carved from blocks and, once
 * freed, wait in a list for their capacity; large ones are allocated singly and linked together so
 * that Clear can find them. Each buffer has a Header right in front of its bytes, and a null
 * buffer stands for an empty text. NewUtf8 also shares equal texts through a table of recent ones.
 * Clear ends all buffers at once and raises the generation, by which holders of old references can
 * tell.
 */
#include "memdata/StringHeap.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "memdata/Messages.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
// Without the sanitizer these do nothing but use their arguments.
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace vornask {

// A free buffer has room for an address.
std::size_t TStringHeap::CapacityFor(std::size_t size) {
  return std::max((size + kGranule - 1) / kGranule * kGranule, sizeof(std::byte*));
}

std::byte* TStringHeap::NewBuf(std::size_t size) {
  if (size == 0) return nullptr;
  if (size > kMaxPooledSize) return NewLargeBuf(size);
  const std::size_t capacity = CapacityFor(size);
  // All sizes of one capacity share a list, so a freed buffer fits whatever request reaches it
  // here. `free` refers to the list's head itself.
  std::byte*& free = freeBuffers_[capacity / kGranule];
  if (!free) {
    ProvideRoom(capacity);
    return Carve(size);
  }
  std::byte* buffer = free;
  ASAN_UNPOISON_MEMORY_REGION(buffer, sizeof(free));
  // A free buffer holds the address of the next one, which becomes the head.
  std::memcpy(&free, buffer, sizeof(free));
  ASAN_POISON_MEMORY_REGION(buffer, sizeof(free));
  // Only the bytes asked for are opened, so that the sanitizer reports access to the padding
  // behind them.
  ASAN_UNPOISON_MEMORY_REGION(buffer, size);
  HeaderOf(buffer) = {static_cast<std::uint16_t>(size), 1};
  return buffer;
}

// A short text is converted where the next new buffer will be, and mostly stays there. It moves to
// a freed buffer if there is one of its size, or gives way to an equal text.
std::byte* TStringHeap::NewUtf8(std::u16string_view text) {
  if (text.empty()) return nullptr;
  constexpr std::size_t kMostBytes = 3;  // of a unit
  // Longer texts might exceed the pooled size in the worst case, so they are measured first and
  // converted straight into their own buffer.
  if (text.size() > kMaxPooledSize / kMostBytes) {
    std::byte* buffer = NewBuf(Utf8Length(text));
    WriteUtf8(text, reinterpret_cast<char*>(buffer));
    return buffer;
  }
  const std::size_t room = CapacityFor(text.size() * kMostBytes);
  // Room for the worst case also means that NewBuf below starts no new block, so a buffer it
  // carves is the very place where the text was converted.
  ProvideRoom(room);
  ASAN_UNPOISON_MEMORY_REGION(unused_ + sizeof(Header), room);
  std::byte* start = unused_ + sizeof(Header);
  std::memset(start, 0, sizeof(std::uint64_t));  // RecentText reads so much of any text
  char* out = reinterpret_cast<char*>(start);
  const auto size = static_cast<std::size_t>(WriteUtf8(text, out) - out);
  std::byte* none = nullptr;
  // The table exists only once a second block was needed; until then `none` takes its place and
  // nothing is shared.
  std::byte*& recent = recentTexts_.empty() ? none : RecentText(start, size);
  // The table holds no counts, so its buffer may have been freed or reused since. A count of 0
  // rules out the first, the comparison of size and bytes the second.
  const bool isEqual = recent && HeaderOf(recent).Count > 0 && HeaderOf(recent).Size == size &&
                       std::memcmp(recent, start, size) == 0;
  if (isEqual) {
    AddRefStr(recent);
  } else {
    recent = NewBuf(size);
    // NewBuf took a freed buffer instead of carving, so the text has to move there.
    if (recent != start) std::memcpy(recent, start, size);
  }
  ASAN_POISON_MEMORY_REGION(unused_, unusedSize_);
  return recent;
}

// The last text with the same hash.
std::byte*& TStringHeap::RecentText(const std::byte* text, std::size_t size) {
  std::uint64_t head, tail;
  std::memcpy(&head, text, sizeof head);
  // The last 8 bytes, or the first 8 again for a shorter text: size 12 reads from offset 4, size 5
  // from offset 0.
  std::memcpy(&tail, text + std::max(size, sizeof tail) - sizeof tail, sizeof tail);
  const std::uint64_t hash = (head ^ std::rotl(tail, 7) ^ size) * 0x9E3779B97F4A7C15;
  // The top kRecentTextBits bits are an index within the table. Texts that meet in one slot
  // replace each other, which costs only a missed chance to share.
  return recentTexts_[hash >> (64 - kRecentTextBits)];
}

// Makes sure that a buffer of this capacity can be carved.
void TStringHeap::ProvideRoom(std::size_t capacity) {
  if (unusedSize_ >= sizeof(Header) + capacity) return;
  if (!blocks_.empty()) recentTexts_.resize(1 << kRecentTextBits);
  // What is left of the old block stays unused: 2 KiB of 16 at the very worst.
  blocks_.push_back(std::make_unique_for_overwrite<std::byte[]>(kBlockSize));
  UseBlock();
}

// Carves from the newest block.
void TStringHeap::UseBlock() {
  unused_ = blocks_.back().get();
  unusedSize_ = kBlockSize;
  ASAN_POISON_MEMORY_REGION(unused_, kBlockSize);
}

// ProvideRoom must have been called for this capacity. The header keeps the exact size, from which
// DisposeBuf works out the same capacity again.
std::byte* TStringHeap::Carve(std::size_t size) {
  ASAN_UNPOISON_MEMORY_REGION(unused_, sizeof(Header) + size);
  std::byte* buffer = unused_ + sizeof(Header);
  HeaderOf(buffer) = {static_cast<std::uint16_t>(size), 1};
  const std::size_t taken = sizeof(Header) + CapacityFor(size);
  unused_ += taken;
  unusedSize_ -= taken;
  return buffer;
}

std::byte* TStringHeap::NewLargeBuf(std::size_t size) {
  auto* memory =
      static_cast<std::byte*>(::operator new(sizeof(LargeHeader) + sizeof(Header) + size));
  auto* large = new (memory) LargeHeader{nullptr, largeBuffers_, size};
  if (large->Next) large->Next->Prev = large;
  largeBuffers_ = large;
  // The ordinary header lies directly before the bytes here too, so counting works alike for both
  // kinds; kLarge in place of a size tells DisposeBuf which one it has.
  auto* header = new (large + 1) Header{kLarge, 1};
  return reinterpret_cast<std::byte*>(header + 1);
}

void TStringHeap::FreeLargeBuf(std::byte* buffer) {
  // A buffer without a predecessor is the head of the list, so the head moves on instead.
  LargeHeader& large = LargeHeaderOf(buffer);
  (large.Prev ? large.Prev->Next : largeBuffers_) = large.Next;
  if (large.Next) large.Next->Prev = large.Prev;
  ::operator delete(&large);
}

void TStringHeap::AddRefStr(std::byte* buffer) {
  if (!buffer) return;
  Header& header = HeaderOf(buffer);
  Assert(header.Count > 0, daconsts::sAddRefFailed);
  // A count that has reached kUncounted stays there: DisposeBuf no longer lowers it, and the
  // buffer lasts until Clear.
  if (header.Count != kUncounted) ++header.Count;
}

void TStringHeap::DisposeBuf(std::byte* buffer) {
  if (!buffer) return;
  Header& header = HeaderOf(buffer);
  Assert(header.Count > 0, daconsts::sDisposeFailed);
  if (header.Count == kUncounted || --header.Count > 0) return;
  if (header.Size == kLarge) return FreeLargeBuf(buffer);
  const std::size_t capacity = CapacityFor(header.Size);
  std::byte*& free = freeBuffers_[capacity / kGranule];
  ASAN_UNPOISON_MEMORY_REGION(buffer, sizeof(free));
  // The old head goes into the buffer before the buffer becomes the head; the other way round the
  // rest of the list would be lost.
  std::memcpy(buffer, &free, sizeof(free));
  free = buffer;
  hasFreeBuffers_ = true;
  ASAN_POISON_MEMORY_REGION(buffer, capacity);
}

void TStringHeap::Clear() {
  // Raised even if there is nothing to free. Records that noted the old generation then release
  // only their shared objects.
  ++generation_;
  hasObjects_ = false;
  if (Empty()) return;
  while (largeBuffers_) ::operator delete(std::exchange(largeBuffers_, largeBuffers_->Next));
  for (auto& block : blocks_) ASAN_UNPOISON_MEMORY_REGION(block.get(), kBlockSize);
  if (!blocks_.empty()) {
    // The first block is kept for reuse, and carving starts over in it.
    blocks_.resize(1);
    UseBlock();
  }
  // The free lists and the recent texts point into memory that is now gone or about to be carved
  // anew, so neither may survive.
  if (std::exchange(hasFreeBuffers_, false)) freeBuffers_.fill(nullptr);
  recentTexts_.clear();
}

}  // namespace vornask
