#include "memdata/StringHeap.h"

#include <new>

#include "foundation/Exceptions.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif
#include "memdata/Messages.h"

namespace vornask {

// In front of every buffer.
struct TStringHeap::Header {
  std::uint32_t capacity;
  std::uint32_t count;  // references; 0 while the buffer is free
};

// In front of the header of a buffer that is an allocation of its own.
struct TStringHeap::LargeLinks {
  LargeLinks* prev;
  LargeLinks* next;
};

TStringHeap::Header& TStringHeap::HeaderOf(std::byte* buffer) {
  return *reinterpret_cast<Header*>(buffer - sizeof(Header));
}

std::byte* TStringHeap::NewBuf(std::size_t size) {
  if (size == 0) return nullptr;
  if (size > kMaxPooledSize) return NewLargeBuf(size);
  const std::size_t capacity = (size + kGranule - 1) / kGranule * kGranule;
  std::byte* buffer;
  if (FreeBuffer*& first = freeBuffers_[capacity / kGranule]) {
    buffer = reinterpret_cast<std::byte*>(first);
    ASAN_UNPOISON_MEMORY_REGION(buffer, sizeof(FreeBuffer));
    first = first->next;
    ASAN_POISON_MEMORY_REGION(buffer, sizeof(FreeBuffer));
  } else {
    buffer = Carve(capacity);
  }
  HeaderOf(buffer).count = 1;
  ASAN_UNPOISON_MEMORY_REGION(buffer, size);
  return buffer;
}

std::byte* TStringHeap::Carve(std::size_t capacity) {
  const std::size_t needed = sizeof(Header) + capacity;
  if (unusedSize_ < needed) {
    // What is left of the old block stays unused: 2 KiB of 16 at the very worst.
    blocks_.push_back(std::make_unique_for_overwrite<std::byte[]>(kBlockSize));
    unused_ = blocks_.back().get();
    unusedSize_ = kBlockSize;
    ASAN_POISON_MEMORY_REGION(unused_, kBlockSize);
  }
  std::byte* buffer = unused_ + sizeof(Header);
  ASAN_UNPOISON_MEMORY_REGION(unused_, sizeof(Header));
  new (unused_) Header{static_cast<std::uint32_t>(capacity), 0};
  unused_ += needed;
  unusedSize_ -= needed;
  return buffer;
}

std::byte* TStringHeap::NewLargeBuf(std::size_t size) {
  Assert(size < 0xFFFFFFFF, daconsts::sValueTooLarge);
  std::byte* memory =
      static_cast<std::byte*>(::operator new(sizeof(LargeLinks) + sizeof(Header) + size));
  auto* links = new (memory) LargeLinks{nullptr, largeBuffers_};
  if (links->next) links->next->prev = links;
  largeBuffers_ = links;
  new (memory + sizeof(LargeLinks)) Header{static_cast<std::uint32_t>(size), 1};
  return memory + sizeof(LargeLinks) + sizeof(Header);
}

void TStringHeap::FreeLargeBuf(std::byte* buffer) {
  auto* links = reinterpret_cast<LargeLinks*>(buffer - sizeof(Header) - sizeof(LargeLinks));
  (links->prev ? links->prev->next : largeBuffers_) = links->next;
  if (links->next) links->next->prev = links->prev;
  ::operator delete(links);
}

void TStringHeap::AddRefStr(std::byte* buffer) {
  if (!buffer) return;
  Assert(HeaderOf(buffer).count > 0, daconsts::sAddRefFailed);
  ++HeaderOf(buffer).count;
}

void TStringHeap::DisposeBuf(std::byte* buffer) {
  if (!buffer) return;
  Header& header = HeaderOf(buffer);
  Assert(header.count > 0, daconsts::sDisposeFailed);
  if (--header.count > 0) return;
  if (header.capacity > kMaxPooledSize) return FreeLargeBuf(buffer);
  FreeBuffer*& first = freeBuffers_[header.capacity / kGranule];
  ASAN_UNPOISON_MEMORY_REGION(buffer, sizeof(FreeBuffer));
  first = new (buffer) FreeBuffer{first};
  ASAN_POISON_MEMORY_REGION(buffer, header.capacity);
}

void TStringHeap::Clear() {
  ++generation_;
  hasObjects_ = false;
  if (Empty()) return;
  while (largeBuffers_)
    FreeLargeBuf(reinterpret_cast<std::byte*>(largeBuffers_ + 1) + sizeof(Header));
  for (auto& block : blocks_) ASAN_UNPOISON_MEMORY_REGION(block.get(), kBlockSize);
  blocks_.clear();
  freeBuffers_.fill(nullptr);
  unused_ = nullptr;
  unusedSize_ = 0;
}

}  // namespace vornask
