// The private allocator of a data set for the texts and byte strings of its records. Small buffers,
// the common case, are carved from blocks and recycled by size, so that a value costs no call of
// the general allocator, and all of them go at once when the data set drops its records. Buffers
// know their size, and carry a count, so that a copied record shares its texts.
// A heap belongs to one data set and is used by one thread at a time.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace vornask {

class TStringHeap {
 public:
  static constexpr std::size_t kMaxPooledSize =
      2000;  // larger buffers are allocations of their own

  TStringHeap() = default;
  ~TStringHeap() { Clear(); }
  TStringHeap(const TStringHeap&) = delete;
  TStringHeap& operator=(const TStringHeap&) = delete;

  // A buffer of this size, aligned for any text, with one reference; null for size 0.
  std::byte* NewBuf(std::size_t size);
  // One that holds this text as UTF-8. In a large result, where owners, cities and states repeat in
  // thousands of rows, equal texts mostly share a buffer.
  std::byte* NewUtf8(std::u16string_view text);
  static std::span<std::byte> Content(std::byte* buffer) {
    if (!buffer) return {};
    const std::size_t size = HeaderOf(buffer).Size;
    return {buffer, size == kLarge ? LargeHeaderOf(buffer).Size : size};
  }
  // One reference more or less; the last one frees the buffer. Null is ignored.
  static void AddRefStr(std::byte* buffer);
  void DisposeBuf(std::byte* buffer);

  // Frees every buffer, whoever still refers to it. One block stays for the next records: many
  // results are small, and the same statement brings them again and again.
  void Clear();
  bool Empty() const {
    return unused_ == (blocks_.empty() ? nullptr : blocks_.front().get()) && !largeBuffers_;
  }
  // Grows with each Clear. What refers to buffers of an older generation is dead.
  std::uint64_t Generation() const { return generation_; }

  // Whether some record has referred to a shared object since the last Clear; only then do records
  // need a visit before they are dropped.
  bool HasObjects() const { return hasObjects_; }
  void NoteObject() { hasObjects_ = true; }

 private:
  // In front of every buffer.
  struct Header {
    std::uint16_t Size;   // or kLarge
    std::uint16_t Count;  // references; 0 while the buffer is free
  };
  static constexpr std::uint16_t kLarge = 0xFFFF;
  // A buffer with so many references stays until Clear: nobody counts them any more.
  static constexpr std::uint16_t kUncounted = 0xFFFF;

  // In front of that, for a buffer that is an allocation of its own.
  struct LargeHeader {
    LargeHeader* Prev;
    LargeHeader* Next;
    std::size_t Size;
  };

  static constexpr std::size_t kGranule = 4;
  static constexpr std::size_t kBlockSize = 16384;
  static constexpr int kRecentTextBits = 10;

  static Header& HeaderOf(std::byte* buffer) { return reinterpret_cast<Header*>(buffer)[-1]; }
  static LargeHeader& LargeHeaderOf(std::byte* buffer) {
    return reinterpret_cast<LargeHeader*>(buffer - sizeof(Header))[-1];
  }
  static std::size_t CapacityFor(std::size_t size);
  void ProvideRoom(std::size_t capacity);
  void UseBlock();
  std::byte* Carve(std::size_t size);
  std::byte*& RecentText(const std::byte* text, std::size_t size);
  std::byte* NewLargeBuf(std::size_t size);
  void FreeLargeBuf(std::byte* buffer);

  // By capacity / kGranule, the first free buffer, in which lies the address of the next.
  std::array<std::byte*, kMaxPooledSize / kGranule + 1> freeBuffers_{};
  bool hasFreeBuffers_ = false;  // since the last Clear
  std::vector<std::unique_ptr<std::byte[]>> blocks_;
  std::byte* unused_ = nullptr;  // what is left of the newest block
  std::size_t unusedSize_ = 0;
  std::vector<std::byte*> recentTexts_;  // that may be shared, by hash; empty in a small result
  LargeHeader* largeBuffers_ = nullptr;
  std::uint64_t generation_ = 0;
  bool hasObjects_ = false;
};

}  // namespace vornask
