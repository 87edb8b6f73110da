#include "foundation/Format.h"

namespace vornask {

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
    } else {
      result += pattern[i];
    }
  }
  return result;
}

}  // namespace vornask
