#include "memdata/Pattern.h"

#include "foundation/QXStrings.h"

namespace vornask {
namespace {

constexpr std::string_view kSpecial = "*%_\\";

bool IsWildcard(std::string_view pattern) {
  return pattern.starts_with('%') || pattern.starts_with('*');
}

void DropCharacter(std::string_view& text) {
  do text.remove_prefix(1);
  while (!text.empty() && (text.front() & 0xC0) == 0x80);
}

// Takes what one element of the pattern, no wildcard, covers off both.
bool TakeElement(std::string_view& text, std::string_view& pattern) {
  if (text.empty() || pattern.empty()) return false;
  if (pattern.front() == '_') {
    DropCharacter(text);
    pattern.remove_prefix(1);
    return true;
  }
  const bool isEscaped =
      pattern.front() == '\\' && pattern.size() > 1 && HasChar(pattern[1], kSpecial);
  if (text.front() != pattern[isEscaped]) return false;
  text.remove_prefix(1);
  pattern.remove_prefix(1 + isEscaped);
  return true;
}

}  // namespace

bool MatchesPattern(std::string_view text, std::string_view pattern) {
  // Behind the last wildcard, and where it ends so far. Letting an earlier one grow can't help:
  // what lies between the two would only be found later.
  std::string_view pastWildcard, retryText;
  bool hasWildcard = false;
  while (!text.empty() || !pattern.empty()) {
    if (IsWildcard(pattern)) {
      pattern.remove_prefix(1);
      if (pattern.empty()) return true;
      hasWildcard = true;
      pastWildcard = pattern;
      retryText = text;
    } else if (!TakeElement(text, pattern)) {
      if (!hasWildcard || text.empty()) return false;
      DropCharacter(retryText);
      text = retryText;
      pattern = pastWildcard;
    }
  }
  return true;
}

}  // namespace vornask
