// One element after the other, without a tree: for what comes by the million (revoked entries)
// and what has no description (name constraints).
#pragma once

#include <cstdint>

#include "foundation/Bytes.h"

namespace vornask {

struct TDerElement {
  std::uint8_t Tag;
  TByteView Content, Encoded;
};
class TDerReader {
 public:
  explicit TDerReader(TByteView bytes);
  bool AtEnd() const;
  TDerElement Read();  // seWrongDataFormat
};

}  // namespace vornask
