// Bytes, and access to the values among them. Every offset and count is checked against the bytes
// at hand: what lies outside throws ERangeError and touches nothing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask {

using TBytes = std::vector<std::uint8_t>;

// `count` elements from `offset`.
template <class T>
std::span<T> CheckedRange(std::span<T> all, std::size_t offset, std::size_t count) {
  if (offset > all.size() || count > all.size() - offset) throw ERangeError("Invalid range");
  return all.subspan(offset, count);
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

struct BitConverter {
  template <class T>
  static TBytes GetBytes(T value) {
    TBytes bytes(sizeof(T));
    Marshal::Write(bytes, 0, value);
    return bytes;
  }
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

// The bytes of a text, for whatever takes bytes.
inline std::span<const std::uint8_t> AsBytes(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

}  // namespace vornask
