#include "foundation/Text.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <utility>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr char32_t kInvalid = 0xFFFFFFFF;
constexpr char16_t kReplacement = 0xFFFD;

bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
bool IsContinuation(char byte) { return (static_cast<std::uint8_t>(byte) & 0xC0) == 0x80; }

// Nearly all text is ASCII: eight characters at a time are tested with one or two machine words and
// converted with a vector instruction.
constexpr std::ptrdiff_t kBlock = 8;

template <class Char>
bool IsAsciiBlock(const Char* text) {
  constexpr std::uint64_t kNotAscii = sizeof(Char) == 1 ? 0x8080808080808080 : 0xFF80FF80FF80FF80;
  std::uint64_t words[sizeof(Char)];
  std::memcpy(words, text, sizeof words);
  return ((words[0] | words[sizeof(Char) - 1]) & kNotAscii) == 0;
}

template <class Char, class Target>
void CopyBlock(const Char* text, Target* out) {
  using TSource [[gnu::vector_size(kBlock * sizeof(Char))]] = Char;
  using TResult [[gnu::vector_size(kBlock * sizeof(Target))]] = Target;
  TSource source;
  std::memcpy(&source, text, sizeof source);
  const TResult result = __builtin_convertvector(source, TResult);
  std::memcpy(out, &result, sizeof result);
}

// Up to the first character that isn't ASCII, which it answers. That one seldom stands alone, so
// that its callers convert a whole block one by one before they try again.
template <class Char, class Target>
const Char* CopyAscii(const Char* text, const Char* end, Target*& out) {
  const Char* const start = text;
  for (; end - text >= kBlock && IsAsciiBlock(text); text += kBlock, out += kBlock)
    CopyBlock(text, out);
  // The last few characters are done with some of those before once more.
  const std::ptrdiff_t rest = end - text;
  if (rest < kBlock && text != start && IsAsciiBlock(end - kBlock)) {
    out += rest;
    CopyBlock(end - kBlock, out - kBlock);
    return end;
  }
  while (text != end && static_cast<std::make_unsigned_t<Char>>(*text) < 0x80)
    *out++ = static_cast<Target>(*text++);
  return text;
}

// Reads one character. An ill-formed sequence gives kInvalid and is left behind up to the byte that
// broke it, so that each of them yields one replacement.
char32_t DecodeUtf8(const char*& text, const char* end) {
  const auto lead = static_cast<std::uint8_t>(*text++);
  if (lead < 0x80) return lead;
  char32_t code = 0;
  const auto takeNext = [&](std::uint8_t low = 0x80, std::uint8_t high = 0xBF) {
    if (text == end) return false;
    const auto byte = static_cast<std::uint8_t>(*text);
    if (byte < low || byte > high) return false;
    code = code << 6 | (byte & 0x3F);
    ++text;
    return true;
  };
  // The range of the second byte excludes overlong forms, surrogates and codes above U+10FFFF.
  bool isValid = false;
  if (lead >= 0xC2 && lead <= 0xDF) {
    code = lead & 0x1F;
    isValid = takeNext();
  } else if ((lead & 0xF0) == 0xE0) {
    code = lead & 0x0F;
    isValid = takeNext(lead == 0xE0 ? 0xA0 : 0x80, lead == 0xED ? 0x9F : 0xBF) && takeNext();
  } else if (lead >= 0xF0 && lead <= 0xF4) {
    code = lead & 0x07;
    isValid = takeNext(lead == 0xF0 ? 0x90 : 0x80, lead == 0xF4 ? 0x8F : 0xBF) && takeNext() &&
              takeNext();
  }
  return isValid ? code : kInvalid;
}

void EncodeUtf8(char32_t code, char*& out) {
  const auto put = [&](char32_t byte) { *out++ = static_cast<char>(byte); };
  const auto putRest = [&](int shift) { put(0x80 | (code >> shift & 0x3F)); };
  if (code < 0x80) {
    put(code);
  } else if (code < 0x800) {
    put(0xC0 | code >> 6);
    putRest(0);
  } else if (code < 0x10000) {
    put(0xE0 | code >> 12);
    putRest(6);
    putRest(0);
  } else {
    put(0xF0 | code >> 18);
    putRest(12);
    putRest(6);
    putRest(0);
  }
}

// Half a pair gives the replacement.
char32_t DecodeUtf16(const char16_t*& text, const char16_t* end) {
  const char32_t unit = *text++;
  if (unit < 0xD800 || unit > 0xDFFF) return unit;
  if (IsLowSurrogate(unit) || text == end || !IsLowSurrogate(*text)) return kReplacement;
  return 0x10000 + ((unit - 0xD800) << 10) + (*text++ - 0xDC00u);
}

void EncodeUtf16(char32_t code, char16_t*& out) {
  if (code < 0x10000) {
    *out++ = static_cast<char16_t>(code);
  } else {
    *out++ = static_cast<char16_t>(0xD7C0 + (code >> 10));
    *out++ = static_cast<char16_t>(0xDC00 + (code & 0x3FF));
  }
}

char16_t* WriteUtf16(std::string_view text, char16_t* out, char16_t replacement) {
  const char* from = text.data();
  const char* const end = from + text.size();
  while ((from = CopyAscii(from, end, out)) != end) {
    const char* const stop = from + std::min(end - from, kBlock);
    while (from < stop) {
      const char32_t code = DecodeUtf8(from, end);
      EncodeUtf16(code == kInvalid ? replacement : code, out);
    }
  }
  return out;
}

}  // namespace

std::u16string Utf8ToUtf16(std::string_view text) { return Utf8ToUtf16(text, kReplacement); }

std::u16string Utf8ToUtf16(std::string_view text, char16_t replacement) {
  std::u16string result(text.size(), u'\0');
  const char16_t* end = WriteUtf16(text, result.data(), replacement);
  result.resize(static_cast<std::size_t>(end - result.data()));
  return result;
}

char16_t* WriteUtf16(std::string_view text, char16_t* out) {
  return WriteUtf16(text, out, kReplacement);
}

std::string Utf16ToUtf8(std::u16string_view text) {
  std::string result;
  AppendUtf8(result, text);
  return result;
}

void AppendUtf8(std::string& out, std::u16string_view text) {
  const std::size_t before = out.size();
  out.resize(before + text.size());
  char* next = out.data() + before;
  const char16_t* const rest = CopyAscii(text.data(), text.data() + text.size(), next);
  text.remove_prefix(static_cast<std::size_t>(rest - text.data()));
  if (text.empty()) return;
  const auto done = static_cast<std::size_t>(next - out.data());
  out.resize(done + Utf8Length(text));
  WriteUtf8(text, out.data() + done);
}

std::size_t Utf8Length(std::u16string_view text) {
  std::size_t length = text.size();
  for (const char16_t unit : text) length += (unit >= 0x80) + (unit >= 0x800);
  if (length == text.size()) return length;
  for (std::size_t i = 1; i < text.size(); ++i)  // the halves of a pair need two bytes each
    if (IsHighSurrogate(text[i - 1]) && IsLowSurrogate(text[i])) length -= 2;
  return length;
}

char* WriteUtf8(std::u16string_view text, char* out) {
  const char16_t* from = text.data();
  const char16_t* const end = from + text.size();
  while ((from = CopyAscii(from, end, out)) != end) {
    const char16_t* const stop = from + std::min(end - from, kBlock);
    while (from < stop) EncodeUtf8(DecodeUtf16(from, end), out);
  }
  return out;
}

bool IsAscii(std::string_view text) {
  const char* next = text.data();
  const char* const end = next + text.size();
  for (; end - next >= kBlock; next += kBlock)
    if (!IsAsciiBlock(next)) return false;
  if (next != text.data()) return IsAsciiBlock(end - kBlock);
  return std::all_of(next, end, [](char c) { return static_cast<std::uint8_t>(c) < 0x80; });
}

bool IsUtf8(std::string_view text) {
  if (IsAscii(text)) return true;
  const char* next = text.data();
  const char* const end = next + text.size();
  while (next != end) {
    if (end - next >= kBlock && IsAsciiBlock(next))
      next += kBlock;
    else if (DecodeUtf8(next, end) == kInvalid)
      return false;
  }
  return true;
}

std::string_view TruncateUtf8(std::string_view text, std::size_t count) {
  if (text.size() <= count) return text;
  for (std::size_t i = 0; i < text.size(); ++i)
    if (!IsContinuation(text[i]) && count-- == 0) return text.substr(0, i);
  return text;
}

std::u16string_view TruncateUtf16(std::u16string_view text, std::size_t count) {
  if (text.size() <= count) return text;
  if (count > 0 && IsHighSurrogate(text[count - 1]) && IsLowSurrogate(text[count])) --count;
  return text.substr(0, count);
}

char32_t GetUtf32Char(std::string_view text, int position, int& length) {
  if (position < 1 || std::cmp_greater(position, text.size()))
    throw EArgumentOutOfRangeException(Format(
        "String index out of range (%d).  Must be >= %d and <= %d", position, 1, text.size()));
  text.remove_prefix(static_cast<std::size_t>(position) - 1);
  const char* next = text.data();
  const char32_t code = DecodeUtf8(next, next + text.size());
  length = static_cast<int>(next - text.data());
  return code == kInvalid ? kReplacement : code;
}

int NextCharIndex(std::string_view text, int position) {
  int length = 0;
  GetUtf32Char(text, position, length);
  return position + length;
}

std::size_t Utf8IncompleteTailLength(std::string_view text) {
  for (std::size_t count = 1; count <= std::min<std::size_t>(text.size(), 3); ++count) {
    const auto byte = static_cast<std::uint8_t>(text[text.size() - count]);
    const int leadingOnes = std::countl_one(byte);
    if (leadingOnes == 1) continue;  // a continuation: its lead byte lies before it
    return leadingOnes <= 4 && static_cast<std::size_t>(leadingOnes) > count ? count : 0;
  }
  return 0;
}

int Utf8LastCharStart(std::string_view text) {
  const int last = static_cast<int>(text.size()) - 1;
  for (int i = last; i >= 0 && i > last - 6; --i)  // more bytes no character ever had
    if (!IsContinuation(text[static_cast<std::size_t>(i)])) return i;
  return last;
}

std::string UpperAscii(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = UpperAscii(c);
  return result;
}

std::string LowerAscii(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = LowerAscii(c);
  return result;
}

int CompareTextAscii(std::string_view a, std::string_view b) {
  const std::size_t common = std::min(a.size(), b.size());
  for (std::size_t i = 0; i < common; ++i) {
    const int difference =
        static_cast<std::uint8_t>(UpperAscii(a[i])) - static_cast<std::uint8_t>(UpperAscii(b[i]));
    if (difference != 0) return difference;
  }
  return (a.size() > b.size()) - (a.size() < b.size());
}

bool SameTextAscii(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareTextAscii(a, b) == 0;
}

std::string_view Trim(std::string_view text) {
  const auto isBlank = [](char c) { return static_cast<std::uint8_t>(c) <= 32; };
  while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view TakePart(std::string_view& text, char delimiter) {
  const std::string_view part = text.substr(0, text.find(delimiter));
  text.remove_prefix(std::min(part.size() + 1, text.size()));
  return part;
}

}  // namespace vornask
