/*
 * Cuts JSON text into words, numbers and quoted texts, right in the memory that input_ holds. The
 * Peek operations pass over blanks but leave the piece in place, and the Take operations move on
 * behind it. A piece that reaches the end of that memory makes input_ read more, which can move
 * the memory, so Rest is asked again after such a read. Quoted texts are copied out in plain
 * stretches, with the escapes resolved between them.
 */
#include "json/JSONScanner.h"

#include <array>
#include <bit>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <system_error>

#include "foundation/Text.h"
#include "json/JSONReader.h"

namespace vornask {
namespace {

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

constexpr std::array<bool, 256> kEndsNumber = [] {
  std::array<bool, 256> ends{};
  for (const char c : {' ', '\t', '\r', '\n', ',', ']', '}'})
    ends[static_cast<std::size_t>(c)] = true;
  return ends;
}();

bool IsWordChar(char c) {
  // Bytes of 0x80 and above belong to UTF-8 characters beyond ASCII, so such letters count as part
  // of a word.
  return IsAsciiLetter(c) || IsDigit(c) || c == '_' || c == '$' || (c & 0x80) != 0;
}

constexpr std::size_t kLongestEscape = 12;  // a pair of \uXXXX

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
  // The letter's place in one list is its meaning's place in the other: n is at 5, and so is the
  // line feed.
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

// How much of the text comes before a quote or a backslash, eight characters at a time.
std::size_t FindPlainLength(std::string_view text) {
  // The first character must be the lowest byte of a word, where countr_zero starts.
  static_assert(std::endian::native == std::endian::little);
  constexpr std::uint64_t kOnes = 0x0101010101010101, kHighBits = 0x80 * kOnes;
  // Sets the high bit of each byte that is zero; a borrow can mark a byte of 1 above a zero one as
  // well.
  const auto findZeros = [](std::uint64_t word) { return (word - kOnes) & ~word & kHighBits; };
  std::size_t length = 0;
  for (std::uint64_t word; length + sizeof word <= text.size(); length += sizeof word) {
    std::memcpy(&word, text.data() + length, sizeof word);
    // Only the lowest of the bits found is sure to be right.
    const std::uint64_t ends = findZeros(word ^ '"' * kOnes) | findZeros(word ^ '\\' * kOnes);
    // A quote as the third character sets bit 23 first, and 23 / 8 is 2.
    if (ends != 0) return length + static_cast<std::size_t>(std::countr_zero(ends)) / 8;
  }
  while (length < text.size() && text[length] != '"' && text[length] != '\\') ++length;
  return length;
}

}  // namespace

void TJSONScanner::SkipMark() {
  constexpr std::string_view kMark = "\uFEFF";
  // Asks for the whole mark only once its first byte fits, so that a short text without a mark
  // doesn't make a stream wait.
  if (input_.Has(1) && input_.Rest()[0] == kMark[0] && input_.Has(kMark.size()) &&
      input_.Rest().starts_with(kMark))
    input_.Skip(kMark.size());
}

char TJSONScanner::SkipBlanks() {
  constexpr std::string_view kIndent = "    ";
  while (input_.Has(1)) {
    const std::string_view rest = input_.Rest();
    std::size_t count = 0;
    while (count < rest.size() && IsBlank(rest[count]))
      if (rest[count++] == '\n')
        while (rest.substr(count, kIndent.size()) == kIndent) count += kIndent.size();
    input_.Skip(count);
    if (count < rest.size()) return rest[count];
  }
  return '\0';
}

char TJSONScanner::NextBehindCommas() {
  while (Take(',')) continue;
  return Next();
}

char TJSONScanner::Second() {
  Next();
  return input_.Has(2) ? input_.Rest()[1] : '\0';
}

template <class Belongs>
std::string_view TJSONScanner::PeekRun(Belongs belongs) {
  Next();
  std::size_t length = 0;
  do {
    // length stays valid when more is read, since the rest still begins at the same character.
    const std::string_view rest = input_.Rest();
    while (length < rest.size() && belongs(rest[length])) ++length;
    if (length < rest.size()) break;
  } while (input_.ReadMore());
  return input_.Rest().substr(0, length);
}

std::string_view TJSONScanner::PeekWord() { return PeekRun(IsWordChar); }

bool TJSONScanner::TakeWord(std::string_view word) {
  // PeekWord gives the whole word, so null isn't found in nullable.
  if (!SameTextAscii(PeekWord(), word)) return false;
  input_.Skip(word.size());
  return true;
}

bool TJSONScanner::TakeQuoted(std::string& text) {
  if (!Take('"')) return false;
  text.clear();
  for (;;) {
    const std::string_view rest = input_.Rest();
    const std::size_t length = FindPlainLength(rest);
    // Taken out before more is read, so a long text needn't lie in the window as a whole.
    text.append(rest, 0, length);
    input_.Skip(length);
    if (length == rest.size()) {
      if (!input_.ReadMore()) return false;
    } else if (rest[length] == '"') {
      input_.Skip(1);
      break;
    } else {
      // Both halves of a pair should lie in memory. Near the end there may be less, which Unescape
      // copes with.
      input_.Has(kLongestEscape);
      input_.Skip(Unescape(input_.Rest(), text));
    }
  }
  // Done at the end, since a character may have been split between two reads.
  MakeUtf8(text);
  return true;
}

bool TJSONScanner::TakeText(std::string& text) {
  if (Next() == '"') return TakeQuoted(text);
  text = PeekWord();
  // Comes before MakeUtf8, which can change the length: one bad byte may become the three of
  // U+FFFD.
  input_.Skip(text.size());
  MakeUtf8(text);
  return !text.empty();
}

bool TJSONScanner::TakeName(std::string_view name) {
  std::string text;
  return TakeQuoted(text) && SameTextAscii(text, name) && Take(':');
}

std::string_view TJSONScanner::PeekNumber() {
  return PeekRun([](char c) { return !kEndsNumber[static_cast<std::uint8_t>(c)]; });
}

std::string_view TJSONScanner::TakeNumber() {
  const std::string_view number = PeekNumber();
  input_.Skip(number.size());
  return number;
}

}  // namespace vornask
