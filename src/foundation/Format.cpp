#include "foundation/Format.h"

#include <array>
#include <charconv>
#include <cstdint>
#include <cstdio>

namespace vornask {
namespace {

// "255" as "FF"; other text as it is.
std::string Hexadecimal(const std::string& decimal) {
  std::int32_t number = 0;
  const auto [end, error] =
      std::from_chars(decimal.data(), decimal.data() + decimal.size(), number);
  if (error != std::errc() || end != decimal.data() + decimal.size()) return decimal;
  std::array<char, 9> digits{};
  std::snprintf(digits.data(), digits.size(), "%X", static_cast<unsigned>(number));
  return digits.data();
}

}  // namespace

std::string FormatMessage(std::string_view pattern, std::initializer_list<std::string> arguments) {
  std::string result;
  auto argument = arguments.begin();
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    const char kind = pattern[i] == '%' && i + 1 < pattern.size() ? pattern[i + 1] : '\0';
    if (kind == '%') {
      result += '%';
      ++i;
    } else if ((kind == 's' || kind == 'd') && argument != arguments.end()) {
      result += *argument++;
      ++i;
    } else if (kind == 'X' && argument != arguments.end()) {
      result += Hexadecimal(*argument++);
      ++i;
    } else {
      result += pattern[i];
    }
  }
  return result;
}

}  // namespace vornask
