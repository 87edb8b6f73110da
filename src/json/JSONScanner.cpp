#include "json/JSONScanner.h"

#include <charconv>
#include <cstdint>
#include <system_error>

#include "foundation/Text.h"
#include "json/JSONReader.h"

namespace vornask {
namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

bool IsWordChar(char c) {
  return IsAsciiLetter(c) || IsDigit(c) || c == '_' || c == '$' || (c & 0x80) != 0;
}

// Reads \uXXXX at the start of the text.
bool ReadUnit(std::string_view text, char16_t& unit) {
  constexpr std::size_t kLength = 6;
  if (!text.starts_with("\\u") || text.size() < kLength) return false;
  std::uint16_t code = 0;
  const char* const end = text.data() + kLength;
  const auto [stop, error] = std::from_chars(text.data() + 2, end, code, 16);
  unit = code;
  return error == std::errc{} && stop == end;
}

bool IsHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
bool IsLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Appends what an escape at the start of the text stands for, and answers its length. One that JSON
// doesn't know stays as it is.
std::size_t Unescape(std::string_view text, std::string& out) {
  constexpr std::string_view kLetters = "\"/\\bfnrt", kMeanings = "\"/\\\b\f\n\r\t";
  const std::size_t letter = text.size() > 1 ? kLetters.find(text[1]) : kLetters.npos;
  if (letter != kLetters.npos) {
    out += kMeanings[letter];
    return 2;
  }
  char16_t units[2];
  if (!ReadUnit(text, units[0])) {
    out += '\\';
    return 1;
  }
  const bool isPair =
      IsHighSurrogate(units[0]) && ReadUnit(text.substr(6), units[1]) && IsLowSurrogate(units[1]);
  const std::size_t count = isPair ? 2 : 1;
  AppendUtf8(out, {units, count});  // half a pair becomes U+FFFD
  return 6 * count;
}

}  // namespace

char TJSONScanner::Next() {
  while (position_ < text_.size() && IsBlank(text_[position_])) ++position_;
  return position_ < text_.size() ? text_[position_] : '\0';
}

bool TJSONScanner::NextIs(std::string_view text) {
  Next();
  return text_.substr(position_).starts_with(text);
}

std::string_view TJSONScanner::PeekWord() {
  Next();
  std::size_t end = position_;
  while (end < text_.size() && IsWordChar(text_[end])) ++end;
  return text_.substr(position_, end - position_);
}

bool TJSONScanner::Take(char c) {
  if (Next() != c || position_ == text_.size()) return false;
  ++position_;
  return true;
}

bool TJSONScanner::TakeWord(std::string_view word) {
  if (!SameTextAscii(PeekWord(), word)) return false;
  position_ += word.size();
  return true;
}

bool TJSONScanner::TakeQuoted(std::string& text) {
  if (!Take('"')) return false;
  text.clear();
  for (std::size_t start = position_;;) {
    std::size_t end = start;
    while (end < text_.size() && text_[end] != '"' && text_[end] != '\\') ++end;
    if (end == text_.size()) return false;
    text.append(text_, start, end - start);
    if (text_[end] == '"') {
      position_ = end + 1;
      break;
    }
    start = end + Unescape(text_.substr(end), text);
  }
  MakeUtf8(text);
  return true;
}

bool TJSONScanner::TakeText(std::string& text) {
  if (Next() == '"') return TakeQuoted(text);
  text = PeekWord();
  position_ += text.size();
  MakeUtf8(text);
  return !text.empty();
}

bool TJSONScanner::TakeName(std::string_view name) {
  std::string text;
  return TakeQuoted(text) && SameTextAscii(text, name) && Take(':');
}

std::string_view TJSONScanner::TakeNumber() {
  Next();
  const std::size_t start = position_;
  position_ = std::min(text_.find_first_of(" \t\r\n,]}", start), text_.size());
  return text_.substr(start, position_ - start);
}

}  // namespace vornask
