// Reading what a peer, a file or a certificate sends, within its bounds, and writing the same
// forms. Numbers have their highest byte first unless the name says otherwise.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>

#include "foundation/Bytes.h"

namespace vornask {

// Reads from the front to the back. It refers to the bytes, which must outlive it and its results.
class TByteReader {
 public:
  // Throws; called when the input ends early or too late. Each format has an error of its own.
  using TRaise = void (*)();

  TByteReader(TByteView bytes, TRaise raise) : rest_(bytes), raise_(raise) {}

  // Read<std::uint32_t, 3>() takes three bytes.
  template <std::unsigned_integral T, std::size_t Size = sizeof(T)>
  T Read() {
    static_assert(Size <= sizeof(T));
    std::uint64_t value = 0;
    for (const std::uint8_t byte : ReadBytes(Size)) value = value << 8 | byte;
    return static_cast<T>(value);
  }
  template <std::unsigned_integral T, std::size_t Size = sizeof(T)>
  T ReadLittleEndian() {
    static_assert(Size <= sizeof(T));
    const TByteView bytes = ReadBytes(Size);
    std::uint64_t value = 0;
    for (std::size_t i = Size; i-- > 0;) value = value << 8 | bytes[i];
    return static_cast<T>(value);
  }
  TByteView ReadBytes(std::size_t count) {
    if (count > rest_.size()) Raise();
    const TByteView bytes = rest_.first(count);
    rest_ = rest_.subspan(count);
    return bytes;
  }
  // A vector or a body, as a reader of its own.
  TByteReader ReadPart(std::size_t count) { return {ReadBytes(count), raise_}; }

  TByteView Rest() const { return rest_; }
  bool AtEnd() const { return rest_.empty(); }
  // Nothing may be left over.
  void ExpectEnd() const {
    if (!AtEnd()) Raise();
  }

 private:
  [[noreturn]] void Raise() const {
    raise_();
    AssertionFailed("The error for a wrong length wasn't thrown");
  }

  TByteView rest_;
  TRaise raise_;
};

class TByteWriter {
 public:
  TBytes Bytes;

  template <std::unsigned_integral T, std::size_t Size = sizeof(T)>
  void Write(T value) {
    static_assert(Size <= sizeof(T));
    for (std::size_t i = Size; i-- > 0;)
      Bytes.push_back(static_cast<std::uint8_t>(std::uint64_t{value} >> (8 * i)));
  }
  void WriteBytes(TByteView bytes) { Bytes.insert(Bytes.end(), bytes.begin(), bytes.end()); }

  // What `content` writes, behind its length of so many bytes. ERangeError when it doesn't fit.
  void WriteVector(std::size_t lengthSize, const std::function<void()>& content);
};

}  // namespace vornask
