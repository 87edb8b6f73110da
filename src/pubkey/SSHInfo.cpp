#include "pubkey/SSHInfo.h"

#include <charconv>
#include <cmath>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

namespace vornask {

std::int64_t ParseSize(std::string& text) {
  if (text.empty()) return 0;
  std::string_view number = text;
  double unit = 1 << 10;
  for (const auto& [letter, size] : {std::pair('G', 1 << 30), {'M', 1 << 20}, {'K', 1 << 10}}) {
    const std::size_t position = text.find(letter);
    if (position == text.npos) continue;
    text.resize(position + 1);
    number = std::string_view(text).substr(0, position);
    unit = size;
    break;
  }
  number = Trim(number);
  double value = 0;
  const auto [stop, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  constexpr double kLimit = 9.2e18;  // within 64 bits
  if (error != std::errc() || stop != number.data() + number.size() ||
      !(std::abs(value * unit) < kLimit))
    throw EConvertError(Format("\"%s\" is not a valid size", number));
  return std::llrint(value * unit);
}

}  // namespace vornask
