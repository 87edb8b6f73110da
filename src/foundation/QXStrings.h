// Finding and taking parts of texts. Positions and counts are of bytes; positions start at 1, and 0
// means that nothing was found.
#pragma once

#include <algorithm>
#include <bitset>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vornask {

// From `start` on: a part (an empty one is never found), a character that is one of `set`, and one
// that is none of them.
int PosEx(std::string_view part, std::string_view text, int start = 1);
int FindFirstOf(std::string_view set, std::string_view text, int start);
int FindFirstNotOf(std::string_view set, std::string_view text, int start);

// The element equal to the text, counted from 0; -1 when there is none.
int IndexOfString(std::string_view text, std::span<const std::string_view> texts);

inline bool HasChar(char c, std::string_view text) { return text.find(c) != text.npos; }
inline bool CharInSet(char c, const std::bitset<256>& set) {
  return set[static_cast<unsigned char>(c)];
}

// A count below 1 gives nothing, one beyond the text all of it.
inline std::string_view CopyFirst(std::string_view text, int count) {
  return text.substr(0, static_cast<std::size_t>(std::max(count, 0)));
}
inline std::string_view CopyLast(std::string_view text, int count) {
  return text.substr(text.size() - CopyFirst(text, count).size());
}

inline std::string StringOfChar(char c, int count) {
  return std::string(static_cast<std::size_t>(std::max(count, 0)), c);
}
inline std::u16string WideStringOfChar(char16_t c, int count) {
  return std::u16string(static_cast<std::size_t>(std::max(count, 0)), c);
}

// The part before the first separator, or the whole text. The second form also takes that part and
// the separator off the text.
std::string_view CopyUntil(std::string_view text, std::string_view separator);
std::string ExtractFirstPart(std::string& text, std::string_view separator);

// The parts between the delimiters, each character of `delimiters` being one. Empty parts count, so
// n delimiters give n + 1 parts; an empty text gives none.
std::vector<std::string> SplitAtDelimiters(std::string_view text, std::string_view delimiters);

// The text within quotes, a doubled quote standing for one: 'it''s' gives it's, and what follows
// the closing quote is dropped. A text that doesn't start with a quote or never closes it stays as
// it is.
std::string DequotedStr(std::string_view text, char quote);

}  // namespace vornask
