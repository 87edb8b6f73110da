// Line breaks of texts, 8-bit and UTF-16 alike: LF as databases hold them, CR LF as some programs
// want them.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

// Each LF that doesn't follow a CR becomes CR LF.
template <class Char>
std::basic_string<Char> ConvertLFToCRLF(std::basic_string_view<Char> text) {
  std::basic_string<Char> result;
  result.reserve(text.size() + text.size() / 16);
  Char previous{};
  for (const Char c : text) {
    if (c == '\n' && previous != '\r') result += Char{'\r'};
    result += previous = c;
  }
  return result;
}

// Each CR LF becomes LF; other CRs stay.
template <class Char>
std::basic_string<Char> ConvertCRLFToLF(std::basic_string_view<Char> text) {
  std::basic_string<Char> result;
  result.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i)
    if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n') result += text[i];
  return result;
}

}  // namespace vornask
