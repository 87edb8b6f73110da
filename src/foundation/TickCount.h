// Milliseconds for measuring intervals and time-outs: they never jump with the wall clock.
#pragma once

#include <chrono>
#include <cstdint>

namespace vornask {

inline std::int64_t GetTickCount() {
  using std::chrono::steady_clock;
  return std::chrono::duration_cast<std::chrono::milliseconds>(
             steady_clock::now().time_since_epoch())
      .count();
}

// From start to end. The 32-bit form absorbs one wrap-around of a counter that was cut.
constexpr std::uint32_t GetTickInterval(std::uint32_t start, std::uint32_t end) {
  return end - start;
}
constexpr std::int64_t GetTickInterval64(std::int64_t start, std::int64_t end) {
  return end - start;
}

}  // namespace vornask
