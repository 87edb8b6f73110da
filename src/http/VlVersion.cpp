/*
 * Converts version numbers to and from dotted text, where absent parts are -1 and left out.
 */
#include "http/VlVersion.h"

#include <array>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {

std::string TVlVersion::ToString() const {
  std::string text = std::to_string(Major) + '.' + std::to_string(Minor);
  for (const std::int32_t part : {Build, Revision})
    if (part >= 0) text += '.' + std::to_string(part);
  return text;
}

TVlVersion TVlVersion::Parse(std::string_view text) {
  constexpr std::int32_t kMaxPart = 134217727;
  const auto refuse = [] { throw EConvertError("Invalid version format"); };
  std::array<std::int32_t, 4> parts{0, 0, -1, -1};
  std::size_t index = 0;
  for (const char c : text) {
    if (c == '.') {
      if (++index == parts.size()) refuse();
      parts[index] = 0;
    } else if (IsDigit(c)) {
      parts[index] = parts[index] * 10 + (c - '0');
      // Checked after each digit, so the product can't overflow: at most 134217727 * 10 + 9 =
      // 1342177279, which fits 32 bits.
      if (parts[index] > kMaxPart) refuse();
    } else {
      refuse();
    }
  }
  // Without a dot there is no minor part: "1" is refused, "1.1" isn't.
  if (index == 0) refuse();
  return {parts[0], parts[1], parts[2], parts[3]};
}

}  // namespace vornask
