#include "foundation/Bcd.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr int kMaxScale = 63;  // what six bits hold

// -1, 0 or 1
int Sign(const TBcd& value) {
  for (int i = 0; i < value.DigitCount(); ++i)
    if (value.Digit(i) != 0) return value.IsNegative() ? -1 : 1;
  return 0;
}

std::strong_ordering CompareMagnitude(const TBcd& a, const TBcd& b) {
  const int last = -std::max(a.Scale(), b.Scale());
  for (int power = std::max(a.IntegerDigits(), b.IntegerDigits()) - 1; power >= last; --power)
    if (const auto order = a.DigitAt(power) <=> b.DigitAt(power); order != 0) return order;
  return std::strong_ordering::equal;
}

// Decimal text as it is read: the significant digits that can matter, and where the point stands.
struct TDecimalText {
  std::array<std::uint8_t, TBcd::kMaxDigits> Digits{};
  int Count = 0;           // digits kept, the first of them not 0
  std::int64_t Point = 0;  // the value is 0.DIGITS times 10^Point
  bool Negative = false;
};

// Reads "E-12" whole. A size beyond any number is as good as a huge one.
bool ReadExponent(std::string_view text, std::int64_t& exponent) {
  text.remove_prefix(1);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  if (text.empty() || !std::all_of(text.begin(), text.end(), IsDigit)) return false;
  constexpr std::int64_t kHuge = std::numeric_limits<std::int64_t>::max() / 4;
  if (std::from_chars(text.data(), text.data() + text.size(), exponent).ec != std::errc{} ||
      exponent > kHuge)
    exponent = kHuge;
  if (negative) exponent = -exponent;
  return true;
}

bool ReadDecimal(std::string_view text, TDecimalText& number) {
  number.Negative = text.starts_with('-');
  if (number.Negative || text.starts_with('+')) text.remove_prefix(1);
  bool anyDigit = false, pointSeen = false;
  std::size_t at = 0;
  for (; at < text.size(); ++at) {
    const char c = text[at];
    if (c == '.' && !pointSeen) {
      pointSeen = true;
    } else if (IsDigit(c)) {
      anyDigit = true;
      const bool leadingZero = number.Count == 0 && c == '0';
      if (!leadingZero && number.Count < TBcd::kMaxDigits)
        number.Digits[static_cast<std::size_t>(number.Count++)] =
            static_cast<std::uint8_t>(c - '0');
      if (!pointSeen && !leadingZero) ++number.Point;
      if (pointSeen && leadingZero) --number.Point;
    } else {
      break;
    }
  }
  if (!anyDigit) return false;
  if (at == text.size()) return true;
  std::int64_t exponent = 0;
  if ((text[at] != 'e' && text[at] != 'E') || !ReadExponent(text.substr(at), exponent))
    return false;
  number.Point += exponent;
  return true;
}

bool IsRoundedUp(const TBcd& value, int lastPower, TBcdRounding rounding) {
  const int next = value.DigitAt(lastPower - 1);
  if (rounding == TBcdRounding::Cut || next < 5) return false;
  if (rounding == TBcdRounding::HalfAway || next > 5) return true;
  for (int power = lastPower - 2; power >= -value.Scale(); --power)
    if (value.DigitAt(power) != 0) return true;
  return value.DigitAt(lastPower) % 2 != 0;
}

// The magnitude of the number times 10^places.
bool TryScale(const TBcd& value, int places, TBcdRounding rounding, std::uint64_t& result) {
  constexpr std::uint64_t kMax = std::numeric_limits<std::uint64_t>::max();
  result = 0;
  for (int power = value.IntegerDigits() - 1; power >= -places; --power) {
    const auto digit = static_cast<std::uint64_t>(value.DigitAt(power));
    if (result > (kMax - digit) / 10) return false;
    result = result * 10 + digit;
  }
  if (!IsRoundedUp(value, -places, rounding)) return true;
  return ++result != 0;
}

[[noreturn]] void ThrowNoDecimal(std::string_view text) {
  throw EConvertError(Format("\"%s\" is not a valid decimal number", text));
}

}  // namespace

std::strong_ordering CompareBcd(const TBcd& a, const TBcd& b) {
  const int sign = Sign(a);
  if (const auto order = sign <=> Sign(b); order != 0) return order;
  return sign < 0 ? CompareMagnitude(b, a) : CompareMagnitude(a, b);
}

bool TryStrToBcd(std::string_view text, TBcd& value) {
  TDecimalText number;
  if (!ReadDecimal(text, number)) return false;
  TBcd result;
  if (number.Count > 0) {
    if (number.Point > TBcd::kMaxDigits) return false;
    const int integerDigits = static_cast<int>(std::max<std::int64_t>(number.Point, 0));
    const int room = std::min(kMaxScale, TBcd::kMaxDigits - integerDigits);
    // The digit that stands at `index`, the first integer or fraction digit being 0.
    const auto digitAt = [&](int index) {
      const std::int64_t from = index - integerDigits + number.Point;
      return from >= 0 && from < number.Count ? number.Digits[static_cast<std::size_t>(from)] : 0;
    };
    int scale = room;
    while (scale > 0 && digitAt(integerDigits + scale - 1) == 0) --scale;
    const int digits = integerDigits + scale;
    for (int i = 0; i < digits; ++i) result.SetDigit(i, digitAt(i));
    if (digits > 0) {
      result.Precision = static_cast<std::uint8_t>(digits);
      result.SignAndScale = static_cast<std::uint8_t>(scale | (number.Negative ? 0x80 : 0));
    }
  }
  value = result;
  return true;
}

TBcd StrToBcd(std::string_view text) {
  TBcd value;
  if (!TryStrToBcd(text, value)) ThrowNoDecimal(text);
  return value;
}

std::string BcdToStr(const TBcd& value) {
  int first = value.IntegerDigits() - 1;
  while (first > 0 && value.DigitAt(first) == 0) --first;
  int last = -value.Scale();
  while (last < 0 && value.DigitAt(last) == 0) ++last;
  std::string text;
  if (Sign(value) < 0) text += '-';
  for (int power = std::max(first, 0); power >= last; --power) {
    if (power == -1) text += '.';
    text += static_cast<char>('0' + value.DigitAt(power));
  }
  return text;
}

TBcd Int64ToBcd(std::int64_t value) { return StrToBcd(std::to_string(value)); }
TBcd UInt64ToBcd(std::uint64_t value) { return StrToBcd(std::to_string(value)); }

double BcdToDouble(const TBcd& value) {
  const std::string text = BcdToStr(value);
  double result = 0;
  std::from_chars(text.data(), text.data() + text.size(), result);
  return result;
}

TBcd CurrencyToBcd(TCurrency value) {
  TBcd result;
  result.Precision = 32;
  result.SignAndScale = value.Units < 0 ? 0x84 : 0x04;
  auto rest = static_cast<std::uint64_t>(value.Units);
  if (value.Units < 0) rest = 0 - rest;
  for (int index = result.Precision - 1; rest != 0; --index, rest /= 10)
    result.SetDigit(index, static_cast<int>(rest % 10));
  return result;
}

bool TryBcdToCurrency(const TBcd& value, TCurrency& result) {
  return TryBcdToInt64(value, 4, TBcdRounding::HalfAway, result.Units);
}

TCurrency BcdToCurrency(const TBcd& value) {
  TCurrency result;
  if (!TryBcdToCurrency(value, result)) throw EConvertError("Currency value out of range");
  return result;
}

bool TryBcdToUInt64(const TBcd& value, int places, TBcdRounding rounding, std::uint64_t& result) {
  std::uint64_t magnitude = 0;
  if (!TryScale(value, places, rounding, magnitude)) return false;
  if (value.IsNegative() && magnitude != 0) return false;
  result = magnitude;
  return true;
}

bool TryBcdToInt64(const TBcd& value, int places, TBcdRounding rounding, std::int64_t& result) {
  constexpr std::uint64_t kMin = std::uint64_t{1} << 63;
  std::uint64_t magnitude = 0;
  if (!TryScale(value, places, rounding, magnitude)) return false;
  if (magnitude > (value.IsNegative() ? kMin : kMin - 1)) return false;
  result = static_cast<std::int64_t>(value.IsNegative() ? 0 - magnitude : magnitude);
  return true;
}

int BcdSignificantDigits(const TBcd& value) {
  int first = 0, last = value.DigitCount() - 1;
  while (first <= last && value.Digit(first) == 0) ++first;
  while (last >= first && value.Digit(last) == 0) --last;
  return last - first + 1;
}

int BcdSignificantScale(const TBcd& value) {
  int scale = value.Scale();
  while (scale > 0 && value.DigitAt(-scale) == 0) --scale;
  return scale;
}

bool BcdIsInteger(const TBcd& value) { return BcdSignificantScale(value) == 0; }

bool BcdIsZero(const TBcd& value) { return value.Fraction == TBcd().Fraction; }

bool NormalizeBcd(const TBcd& source, TBcd& target, int precision, int scale) {
  if (precision < 0 || precision > TBcd::kMaxDigits || scale < 0 || scale > kMaxScale) return false;
  TBcd result;
  result.Precision = static_cast<std::uint8_t>(precision);
  result.SignAndScale = static_cast<std::uint8_t>((source.SignAndScale & 0x80) | scale);
  const int first = precision - scale - 1;
  for (int i = 0; i < precision; ++i) result.SetDigit(i, source.DigitAt(first - i));
  bool whole = true;
  for (int power = source.IntegerDigits() - 1; power >= -source.Scale(); --power)
    if ((power > first || power < -scale) && source.DigitAt(power) != 0) whole = false;
  target = result;
  return whole;
}

double PowerOf10(std::uint32_t exponent) { return std::pow(10.0, exponent); }

}  // namespace vornask
