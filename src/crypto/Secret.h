// Bytes that leave no trace in memory, and random ones.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "foundation/Bytes.h"

namespace vornask {

// Overwrites memory in a way that the compiler doesn't leave out.
void CleanseMemory(void* memory, std::size_t count) noexcept;

template <class T>
struct TCleansingAllocator {  // overwrites memory before it gives it back
  using value_type = T;

  TCleansingAllocator() = default;
  template <class Other>
  explicit TCleansingAllocator(const TCleansingAllocator<Other>&) {}

  T* allocate(std::size_t count) { return std::allocator<T>().allocate(count); }
  void deallocate(T* memory, std::size_t count) noexcept {
    CleanseMemory(memory, count * sizeof(T));
    std::allocator<T>().deallocate(memory, count);
  }
  bool operator==(const TCleansingAllocator&) const = default;
};
using TSecretBytes = std::vector<std::uint8_t, TCleansingAllocator<std::uint8_t>>;

// A secret of fixed size, overwritten at its end: TSecretArray<32> key;
template <std::size_t Size>
struct TSecretArray : std::array<std::uint8_t, Size> {
  TSecretArray() : std::array<std::uint8_t, Size>{} {}
  TSecretArray(const TSecretArray&) = default;
  TSecretArray& operator=(const TSecretArray&) = default;
  ~TSecretArray() { CleanseMemory(this->data(), Size); }
};

// In constant time, but for different lengths.
bool EqualSecrets(TByteView a, TByteView b);

struct TVlRandom {
  // Fit for keys. Throws when the system yields no randomness.
  static void Random(std::span<std::uint8_t> target);
};

}  // namespace vornask
