// Globally unique identifiers.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

struct TGUID {
  std::uint32_t D1 = 0;
  std::uint16_t D2 = 0, D3 = 0;
  std::array<std::uint8_t, 8> D4{};

  bool operator==(const TGUID&) const = default;
};

// Reads {XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX}, digits in either case. Anything else answers false
// and leaves `guid` as it was.
bool TryStrToGUID(std::string_view text, TGUID& guid);
// With capital digits.
std::string GuidToStr(const TGUID& guid, bool withBraces = true);

// The 16 bytes in the order of the text, the high byte of every field first, unlike in memory.
TGUID BytesToGUID(std::span<const std::uint8_t, 16> bytes);
TBytes GUIDToBytes(const TGUID& guid);

}  // namespace vornask
