// Elements of DER one after the other, without a tree: for what comes by the million (revoked
// entries) and what has no description (name constraints).
#pragma once

#include <cstdint>
#include <optional>

#include "foundation/Bytes.h"

namespace vornask {

struct TDerElement {
  std::uint8_t Tag;
  TByteView Content, Encoded;
};

// Refers to the bytes, which must outlive it and its results.
class TDerReader {
 public:
  explicit TDerReader(TByteView bytes) : rest_(bytes) {}

  bool AtEnd() const { return rest_.empty(); }
  TDerElement Read();  // seWrongDataFormat, also for the indefinite lengths of BER
  // The next element if it has this tag.
  std::optional<TDerElement> ReadIf(std::uint8_t tag);

 private:
  TByteView rest_;
};

// Tag and length, which BER may leave open until an end mark. `bytes` may go on behind them.
struct TElementHeader {
  static constexpr std::size_t kMaxSize = 10;

  std::uint8_t Tag;
  std::uint8_t Size;
  std::optional<std::int64_t> Length;  // of the content

  static TElementHeader Parse(TByteView bytes);  // seWrongDataFormat
};

}  // namespace vornask
