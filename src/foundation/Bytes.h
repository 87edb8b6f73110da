// Bytes, and access to the values among them. Every offset and count is checked against the bytes
// at hand: what lies outside throws ERangeError and touches nothing.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask {

using TBytes = std::vector<std::uint8_t>;
using TByteView = std::span<const std::uint8_t>;

// `count` elements from `offset`.
template <class T>
std::span<T> CheckedRange(std::span<T> all, std::size_t offset, std::size_t count) {
  if (offset > all.size() || count > all.size() - offset) throw ERangeError("Invalid range");
  return all.subspan(offset, count);
}
template <class Char>
std::basic_string_view<Char> CheckedRange(std::basic_string_view<Char> all, std::size_t offset,
                                          std::size_t count) {
  const auto part = CheckedRange(std::span(all.data(), all.size()), offset, count);
  return {part.data(), part.size()};
}

// Numbers in the machine's byte order: Marshal::Read<std::int32_t>(bytes, 4).
struct Marshal {
  template <class T>
  requires std::is_arithmetic_v<T>
  static T Read(std::span<const std::uint8_t> bytes, std::size_t offset = 0) {
    T value;
    std::memcpy(&value, CheckedRange(bytes, offset, sizeof(T)).data(), sizeof(T));
    return value;
  }
  template <class T>
  requires std::is_arithmetic_v<T>
  static void Write(std::span<std::uint8_t> bytes, std::size_t offset, T value) {
    std::memcpy(CheckedRange(bytes, offset, sizeof(T)).data(), &value, sizeof(T));
  }
};

// Numbers as their bytes and bits. An extended value takes ten bytes.
struct BitConverter {
  static constexpr bool IsLittleEndian = std::endian::native == std::endian::little;

  template <class T>
  static TBytes GetBytes(T value) {
    TBytes bytes(sizeof(T));
    Marshal::Write(bytes, 0, value);
    return bytes;
  }

  static double Int64BitsToDouble(std::int64_t bits) { return std::bit_cast<double>(bits); }
  static std::int64_t DoubleToInt64Bits(double value) { return std::bit_cast<std::int64_t>(value); }
  static float Int32BitsToSingle(std::int32_t bits) { return std::bit_cast<float>(bits); }
  static std::int32_t SingleToInt32Bits(float value) { return std::bit_cast<std::int32_t>(value); }

  static TBytes ExtendedToBytes(long double value) {
    TBytes bytes = GetBytes(value);
    bytes.resize(kExtendedSize);  // the rest only aligns it in memory
    return bytes;
  }
  static long double BytesToExtended(std::span<const std::uint8_t> bytes) {
    long double value = 0;
    std::memcpy(&value, CheckedRange(bytes, 0, kExtendedSize).data(), kExtendedSize);
    return value;
  }

 private:
  static constexpr std::size_t kExtendedSize = 10;
};

struct Buffer {
  // The two ranges may overlap.
  static void BlockCopy(std::span<const std::uint8_t> source, std::size_t sourceOffset,
                        std::span<std::uint8_t> target, std::size_t targetOffset,
                        std::size_t count) {
    const auto from = CheckedRange(source, sourceOffset, count);
    const auto to = CheckedRange(target, targetOffset, count);
    if (count > 0) std::memmove(to.data(), from.data(), count);
  }
};

// The same number with its bytes in reverse order.
template <class T>
requires std::is_unsigned_v<T>
constexpr T SwapBytes(T value) {
  auto bytes = std::bit_cast<std::array<std::uint8_t, sizeof(T)>>(value);
  std::reverse(bytes.begin(), bytes.end());
  return std::bit_cast<T>(bytes);
}

// The two bytes of each 16-bit unit in reverse order; an odd last one stays.
inline void SwapWordBytes(std::span<std::uint8_t> bytes) {
  for (std::size_t i = 1; i < bytes.size(); i += 2) std::swap(bytes[i - 1], bytes[i]);
}

inline bool ByteInArray(std::uint8_t byte, std::span<const std::uint8_t> bytes) {
  return std::find(bytes.begin(), bytes.end(), byte) != bytes.end();
}

// The bytes of a text, for whatever takes bytes, and the other way round.
inline TByteView AsBytes(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}
inline std::string_view AsText(TByteView bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace vornask
