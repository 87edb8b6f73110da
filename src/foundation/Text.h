// Text at the seams. 8-bit text is std::string and always UTF-8; UTF-16 text is std::u16string and
// stands only at the engine boundary and in UTF-16 fields. Nothing here reads the locale.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vornask {

// Conversions between the two forms. What isn't well formed (a lone surrogate, a stray byte)
// becomes U+FFFD; a character beyond U+FFFF survives both ways.
std::u16string Utf8ToUtf16(std::string_view text);
std::u16string Utf8ToUtf16(std::string_view text, char16_t replacement);  // another than U+FFFD
std::string Utf16ToUtf8(std::u16string_view text);

// Appends the UTF-8 form to `out`, for callers that reuse one buffer over many values.
void AppendUtf8(std::string& out, std::u16string_view text);

// The same for a place that the caller has made: how many bytes it takes, at most three for each
// unit, and the conversion, which answers its end.
std::size_t Utf8Length(std::u16string_view text);
char* WriteUtf8(std::u16string_view text, char* out);
char16_t* WriteUtf16(std::string_view text, char16_t* out);  // at most one unit for each byte

bool IsAscii(std::string_view text);
bool IsUtf8(std::string_view text);  // well formed, which all ASCII is

// The first `count` characters; a cut always falls between whole characters. UTF-16 text counts in
// code units, as columns do, and is cut before a pair that the limit would split.
std::string_view TruncateUtf8(std::string_view text, std::size_t count);
std::u16string_view TruncateUtf16(std::u16string_view text, std::size_t count);

// The code of the character that starts at a position, which counts from 1 in bytes, and its length
// there. What isn't well formed is U+FFFD. EArgumentOutOfRangeException outside the text.
char32_t GetUtf32Char(std::string_view text, int position, int& length);
int NextCharIndex(std::string_view text, int position);

// How many bytes at the end belong to a character whose rest is still to come: 0 to 3. For texts
// that are read block by block.
std::size_t Utf8IncompleteTailLength(std::string_view text);
// Where the last character starts, counted from 0, be it incomplete; -1 for an empty text.
int Utf8LastCharStart(std::string_view text);

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsAsciiLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Case folding of the letters A to Z and nothing else: names of options, columns and keywords.
constexpr char UpperAscii(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }
constexpr char LowerAscii(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
std::string UpperAscii(std::string_view text);
std::string LowerAscii(std::string_view text);
int CompareTextAscii(std::string_view a, std::string_view b);  // below 0, 0, above 0
bool SameTextAscii(std::string_view a, std::string_view b);

// Without the characters 0 to 32 at both ends.
std::string_view Trim(std::string_view text);

// Takes off the text what stands before the first delimiter, which goes as well; all of it when
// there is none.
std::string_view TakePart(std::string_view& text, char delimiter);

}  // namespace vornask
