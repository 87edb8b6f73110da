// The texts of several things, one behind the other.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

template <class Items, class TextOf>
std::string JoinTexts(const Items& items, std::string_view separator, TextOf textOf) {
  std::string text;
  bool isFirst = true;
  for (const auto& item : items) {
    if (!isFirst) text += separator;
    isFirst = false;
    text += textOf(item);
  }
  return text;
}

}  // namespace vornask
