/*
 * Sorts number texts into kinds and converts them with std::from_chars, which knows no locale.
 * NumberKindOf walks the JSON grammar itself and parses just to see whether a long whole number
 * fits. The conversions to double build on each other: TextToExactDouble takes the result of
 * TextToDouble and, for a whole number, writes it back as text to see whether digits were lost.
 */
#include "json/JSONNumbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstddef>
#include <limits>
#include <string>

#include "foundation/Text.h"

namespace vornask {
namespace {

template <class Number>
std::optional<Number> Parse(std::string_view text) {
  Number value{};
  const char* const end = text.data() + text.size();
  // from_chars is content with a valid beginning, as in 12x, so stop must be at the end too.
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  if (error != std::errc{} || stop != end) return std::nullopt;
  return value;
}

std::size_t DigitCount(std::string_view text) {
  std::size_t count = 0;
  while (count < text.size() && IsDigit(text[count])) ++count;
  return count;
}

// Takes digits, of which there must be one.
bool TakeDigits(std::string_view& text) {
  const std::size_t count = DigitCount(text);
  text.remove_prefix(count);
  return count > 0;
}

bool IsWhole(std::string_view text) {
  return !text.empty() && DigitCount(text.substr(text[0] == '-')) == text.size() - (text[0] == '-');
}

template <class... Format>
std::string ToText(double value, Format... format) {
  // Room for a sign and the 309 digits of the largest double.
  std::array<char, std::numeric_limits<double>::max_exponent10 + 3> text;
  return {text.data(), std::to_chars(text.data(), text.data() + text.size(), value, format...).ptr};
}

// Whether a whole number is the very double that was made of it: by all of its digits, or by those
// that others write to tell it from its neighbours, with zeros behind them.
bool IsExact(std::string_view text, double value) {
  // 9007199254740993 fails both tests, since its double is 9007199254740992. 1 with 23 zeros fails
  // the first, as its double is 99999999999999991611392, but passes the second: both texts come
  // down to 1.
  if (ToText(value, std::chars_format::fixed, 0) == text) return true;
  std::string digits = ToText(value, std::chars_format::scientific);
  digits.erase(digits.find('e'));
  std::erase(digits, '.');
  return text.substr(0, text.find_last_not_of('0') + 1) == digits;
}

// Tells the too small numbers from the too large ones.
bool IsBelowOne(std::string_view text) {
  const std::size_t mark = std::min(text.find_first_of("eE"), text.size());
  const std::string_view mantissa = text.substr(0, mark);
  std::string_view exponentText = text.substr(std::min(mark + 1, text.size()));
  if (exponentText.starts_with('+')) exponentText.remove_prefix(1);
  const auto exponent = exponentText.empty() ? 0 : Parse<std::int64_t>(exponentText);
  // An exponent too long for 64 bits decides by its sign alone.
  if (!exponent) return exponentText.starts_with('-');
  const auto point = static_cast<std::int64_t>(std::min(mantissa.find('.'), mantissa.size()));
  // Compares the exponent with the place of the first digit that isn't zero, seen from the point:
  // for 1e-400 that is 0 - 1, and -400 is below it, so the number is too small; 400 would be
  // above.
  return *exponent <= static_cast<std::int64_t>(mantissa.find_first_of("123456789")) - point;
}

}  // namespace

TJSONTag NumberKindOf(std::string_view text) {
  using enum TJSONTag;
  std::string_view rest = text;
  if (rest.starts_with('-')) rest.remove_prefix(1);
  const std::size_t digits = DigitCount(rest);
  if (digits == 0 || (digits > 1 && rest[0] == '0')) return jtNone;
  rest.remove_prefix(digits);
  if (text == "-0") return jtDouble;  // no integer has this zero
  if (rest.empty()) {
    // Nine digits reach 999999999, which fits 32 bits with either sign.
    if (digits < 10) return jtInt32;
    const auto value = Parse<std::int64_t>(text);
    if (!value) return jtDouble;
    // 2147483647 survives the cast and is jtInt32; 2147483648 doesn't and is jtInt64.
    return *value == static_cast<std::int32_t>(*value) ? jtInt32 : jtInt64;
  }
  if (rest[0] == '.') {
    rest.remove_prefix(1);
    if (!TakeDigits(rest)) return jtNone;
  }
  if (!rest.empty() && LowerAscii(rest[0]) == 'e') {
    rest.remove_prefix(1);
    if (rest.starts_with('+') || rest.starts_with('-')) rest.remove_prefix(1);
    if (!TakeDigits(rest)) return jtNone;
  }
  return rest.empty() ? jtDouble : jtNone;
}

std::optional<std::int64_t> TextToInteger(std::string_view text) {
  return Parse<std::int64_t>(text);
}

std::optional<double> TextToDouble(std::string_view text) {
  double value = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  // Out of range is no failure yet: from_chars has taken the whole text but left value alone, so
  // IsBelowOne has to tell 0 from too large.
  if (stop != end || error == std::errc::invalid_argument) return std::nullopt;
  if (error == std::errc{}) return value;
  if (!IsBelowOne(text)) return std::nullopt;
  return text.starts_with('-') ? -0.0 : 0.0;
}

std::optional<double> TextToExactDouble(std::string_view text) {
  const auto value = TextToDouble(text);
  if (value && IsWhole(text) && !IsExact(text, *value)) return std::nullopt;
  return value;
}

}  // namespace vornask
