// Filling the placeholders of message texts. The texts stand in the Messages.h of each area, letter
// for letter as users see them.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>

namespace vornask {

// Replaces each %s, %d and %X of `pattern`, from left to right, by the next argument; "%%" gives
// "%". %X shows a 32-bit number in hexadecimal digits. An argument is text and never read as a
// pattern; a placeholder without an argument stays as it is.
std::string FormatMessage(std::string_view pattern, std::initializer_list<std::string> arguments);

inline std::string MessageArgument(std::string_view text) { return std::string(text); }
inline std::string MessageArgument(std::integral auto number) { return std::to_string(number); }

template <class... Args>
std::string Format(std::string_view pattern, const Args&... arguments) {
  return FormatMessage(pattern, {MessageArgument(arguments)...});
}

}  // namespace vornask
