/*
 * Converts between values, which own their text and bytes, and cells, which only point to them,
 * and reads a cell as the type that a caller wants. What can't be read so ends in DoesNotFit(),
 * which throws. A NULL gives an empty text, GUID, decimal or run of bytes, but is refused as a
 * number, a character or a moment. Where a function takes a string named built, its result points
 * either into the cell's content or into that string, so both must outlive it.
 */
#include "Value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

[[noreturn]] void DoesNotFit(const Cell& cell, std::string_view type) {
  std::string text = IsNull(cell) ? "NULL" : "The value";
  // Only integers and texts are shown; a real number or bytes stay "The value".
  if (const auto* number = std::get_if<std::int64_t>(&cell)) text = std::to_string(*number);
  if (const auto* words = std::get_if<std::string_view>(&cell))
    text = "'" + std::string(TruncateUtf8(*words, 40)) + "'";
  throw Exception(text + " can't be read as " + std::string(type) + ".");
}

template <class T>
bool ReadNumber(std::string_view text, T& number) {
  text = Trim(text);
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must fill the whole text: " 12 " is read, "12a" isn't, nor is "+12", as from_chars
  // takes no plus sign.
  return error == std::errc() && end == text.data() + text.size();
}

// 2.5 → "2.5", 2 → "2.0", as SQLite writes a real number, but with every digit it has.
std::string RealToText(double number) {
  char buffer[32];
  const auto [end, error] = std::to_chars(buffer, buffer + sizeof buffer, number);
  std::string text(buffer, end);
  // Texts such as "1e+20" or "inf" have other characters and stay as they are.
  if (text.find_first_not_of("-0123456789") == std::string::npos) text += ".0";
  return text;
}

std::string RealToDigits(double number) {
  char buffer[400];  // the longest double has 309 digits before the point, or some 340 after it
  const auto end =
      std::to_chars(buffer, buffer + sizeof buffer, number, std::chars_format::fixed).ptr;
  return std::string(buffer, end);
}

// Digits, maybe with a sign before and a fraction behind them, and not too many for a double.
bool IsPlainDecimal(std::string_view text) {
  constexpr std::size_t kLongest = std::numeric_limits<double>::max_exponent10;
  if (text.starts_with('-')) text.remove_prefix(1);
  std::size_t digits = 0, points = 0;
  for (const char letter : text) {
    if (IsDigit(letter))
      ++digits;
    else if (letter != '.' || ++points > 1)
      return false;
  }
  // With fewer than 308 characters the number is below 10^308, so it is finite without being
  // parsed.
  return digits > 0 && text.size() < kLongest;
}

// Every character is looked at in the same way, so that many of them are at once.
bool IsLowerGuid(std::string_view text) {
  constexpr std::string_view kForm = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
  if (text.size() != kForm.size()) return false;
  unsigned char wrong = 0;
  for (std::size_t i = 0; i < kForm.size(); ++i) {
    const auto letter = static_cast<unsigned char>(text[i]);
    const auto digit = static_cast<unsigned char>(letter - '0');
    const auto beyondNine = static_cast<unsigned char>(letter - 'a');
    // The subtractions wrap around, so one comparison checks both ends of a range. For 'c', digit
    // is 51 but beyondNine is 2, which passes; for 'G' they are 23 and 230, which is wrong.
    // Capitals fail too.
    wrong |= kForm[i] == '-' ? letter != '-' : (digit > 9) & (beyondNine > 5);
  }
  return !wrong;
}

}  // namespace

// The cell points into the value, which must outlive it.
Cell Borrow(const Value& value) {
  return std::visit([](const auto& held) { return Cell(held); }, value);
}

Value Own(const Cell& cell) {
  if (const auto* text = std::get_if<std::string_view>(&cell)) return std::string(*text);
  if (const auto* bytes = std::get_if<std::span<const std::uint8_t>>(&cell))
    return Bytes(bytes->begin(), bytes->end());
  if (const auto* integer = std::get_if<std::int64_t>(&cell)) return *integer;
  if (const auto* real = std::get_if<double>(&cell)) return *real;
  return {};
}

template <std::integral T>
T ToInteger(const Cell& cell) {
  if (const auto* number = std::get_if<std::int64_t>(&cell)) {
    if (std::in_range<T>(*number)) return static_cast<T>(*number);
  } else if (!IsNull(cell)) {
    T result;
    const auto* text = std::get_if<std::string_view>(&cell);
    // Tried before the way over double, which would round "9007199254740993" to an even number.
    // "1e3" fails here and becomes 1000 below.
    if (text && ReadNumber(*text, result)) return result;
    // 5.0 is an integer too. The upper limit of a 64-bit type is no double, the number after it is.
    const double real = ToDouble(cell);
    // For 8 bits with a sign this is 2^7 = 128, so 127.0 fits and 128.0 doesn't. NaN fails the
    // comparison with its truncation, and the infinities fail the limits.
    const double beyond = std::ldexp(1.0, std::numeric_limits<T>::digits);
    if (real == std::trunc(real) && real < beyond &&
        real >= static_cast<double>(std::numeric_limits<T>::min()))
      return static_cast<T>(real);
  }
  DoesNotFit(cell, "an integer of " + std::to_string(8 * sizeof(T)) + " bits");
}

// The template's body is only in this file, so a further type needs a line here to link.
template std::int8_t ToInteger(const Cell&);
template std::int16_t ToInteger(const Cell&);
template std::int32_t ToInteger(const Cell&);
template std::int64_t ToInteger(const Cell&);
template std::uint8_t ToInteger(const Cell&);
template std::uint16_t ToInteger(const Cell&);
template std::uint32_t ToInteger(const Cell&);
template std::uint64_t ToInteger(const Cell&);

double ToDouble(const Cell& cell) {
  if (const auto* real = std::get_if<double>(&cell)) return *real;
  if (const auto* integer = std::get_if<std::int64_t>(&cell)) return static_cast<double>(*integer);
  double result;
  const auto* text = std::get_if<std::string_view>(&cell);
  if (text && ReadNumber(*text, result)) return result;
  DoesNotFit(cell, "a number");
}

float ToFloat(const Cell& cell) {
  const double number = ToDouble(cell);
  // Infinity and NaN exist as floats and pass; a finite 1e39 is refused.
  if (std::isfinite(number) && std::abs(number) > std::numeric_limits<float>::max())
    DoesNotFit(cell, "a single-precision number");
  return static_cast<float>(number);
}

std::string_view ToText(const Cell& cell, std::string& built) {
  if (const auto* text = std::get_if<std::string_view>(&cell)) return *text;
  if (IsNull(cell)) return {};
  if (const auto* integer = std::get_if<std::int64_t>(&cell))
    return built = std::to_string(*integer);
  if (const auto* real = std::get_if<double>(&cell)) return built = RealToText(*real);
  DoesNotFit(cell, "a text");
}

std::span<const std::uint8_t> ToBytes(const Cell& cell) {
  if (const auto* bytes = std::get_if<std::span<const std::uint8_t>>(&cell)) return *bytes;
  if (const auto* text = std::get_if<std::string_view>(&cell))
    return {reinterpret_cast<const std::uint8_t*>(text->data()), text->size()};
  if (IsNull(cell)) return {};
  DoesNotFit(cell, "bytes");
}

char16_t ToCharacter(const Cell& cell) {
  std::string built;
  const std::u16string text = Utf8ToUtf16(ToText(cell, built));
  // One UTF-16 unit is wanted: the integer 7 gives '7', but 65 gives two characters, and an emoji
  // beyond U+FFFF takes two units.
  if (text.size() != 1) DoesNotFit(cell, "a character");
  return text.front();
}

std::string_view ToDecimalText(const Cell& cell, char separator, std::string& built) {
  if (const auto* words = std::get_if<std::string_view>(&cell)) {
    const std::string_view text = Trim(*words);
    if (IsPlainDecimal(text)) {
      if (separator == '.') return text;
      built = text;
    } else {
      const double number = ToDouble(cell);
      if (!std::isfinite(number)) DoesNotFit(cell, "a decimal number");
      // Without an exponent the text keeps its own digits, however many; "1.5e3" is written out as
      // "1500".
      built = text.find_first_of("eE") == std::string_view::npos ? text : RealToDigits(number);
    }
  } else if (const auto* integer = std::get_if<std::int64_t>(&cell)) {
    return built = std::to_string(*integer);
  } else if (IsNull(cell)) {
    return {};
  } else {
    built = RealToDigits(ToDouble(cell));
  }
  std::replace(built.begin(), built.end(), '.', separator);
  return built;
}

Value FromDecimalText(std::string text, char separator) {
  std::replace(text.begin(), text.end(), separator, '.');
  std::int64_t integer;
  if (ReadNumber(text, integer)) return integer;
  const double number = ToDouble(std::string_view(text));
  const auto digits = std::count_if(text.begin(), text.end(),
                                    [](char letter) { return letter >= '0' && letter <= '9'; });
  // A double keeps any 15 decimal digits. Zeros count too, so "0.1234567890123456" has 17 and
  // stays a text, with a point as its separator.
  if (digits <= std::numeric_limits<double>::digits10) return number;
  return text;
}

Value FromUnsigned(std::uint64_t number) {
  if (std::in_range<std::int64_t>(number)) return static_cast<std::int64_t>(number);
  // Above 2^63 - 1 the digits are kept as text, from which ToInteger() reads the exact number
  // again.
  return std::to_string(number);
}

Moment ToMoment(const Cell& cell) {
  if (const auto* text = std::get_if<std::string_view>(&cell)) return ParseMoment(*text);
  DoesNotFit(cell, "a date or time");
}

std::string_view ToGuid(const Cell& cell, std::string& built) {
  if (IsNull(cell)) return {};
  const auto* text = std::get_if<std::string_view>(&cell);
  if (!text) DoesNotFit(cell, "a GUID");
  std::string_view guid = Trim(*text);
  if (guid.starts_with('{') && guid.ends_with('}')) guid = guid.substr(1, guid.size() - 2);
  // The usual form needs no copy; only another one, such as with capitals, is built anew and
  // checked again.
  if (IsLowerGuid(guid)) return guid;
  built = LowerAscii(guid);
  if (!IsLowerGuid(built)) DoesNotFit(cell, "a GUID");
  return built;
}

}  // namespace vornask::local_engine
