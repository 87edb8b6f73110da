// Bytes that leave no trace in memory, and random ones.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/Bytes.h"

namespace vornask {

template <class T>
struct TCleansingAllocator {  // overwrites memory before it gives it back
  using value_type = T;
  T* allocate(std::size_t count);
  void deallocate(T* memory, std::size_t count) noexcept;
  bool operator==(const TCleansingAllocator&) const = default;
};
using TSecretBytes = std::vector<std::uint8_t, TCleansingAllocator<std::uint8_t>>;
bool EqualSecrets(TByteView a, TByteView b);  // in constant time
struct TVlRandom {
  static void Random(std::span<std::uint8_t> target);
};

}  // namespace vornask
