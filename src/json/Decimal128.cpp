/*
 * Converts decimal128 values between their 128 bits and text. Reading splits the text into digits
 * and a power of ten, shifts zeros until both fit, and packs them with the sign; writing unpacks
 * them and picks plain or scientific notation. The exponent is kept where it fits, so that 1.50
 * doesn't lose its last zero.
 */
#include "json/Decimal128.h"

#include <algorithm>
#include <charconv>
#include <cstddef>

#include "foundation/Text.h"

namespace vornask {
namespace {

__extension__ using TCoefficient = unsigned __int128;

constexpr std::uint64_t kSign = 0x8000000000000000;
constexpr std::uint64_t kInfinity = 0x7800000000000000;
constexpr std::uint64_t kNaN = 0x7C00000000000000;
// Stored exponents run from 0 for -6176 to 12287 for 6111. That fits 14 bits and never starts with
// two set bits, the mark of the other form.
constexpr int kBias = 6176;
constexpr int kMinExponent = -6176, kMaxExponent = 6111;
constexpr std::size_t kMaxDigits = 34;

std::string ToDigits(TCoefficient coefficient) {
  std::string digits;
  for (; coefficient != 0; coefficient /= 10)
    digits += static_cast<char>('0' + static_cast<int>(coefficient % 10));
  std::reverse(digits.begin(), digits.end());
  return digits.empty() ? "0" : digits;
}

// Can't overflow with up to 34 digits, which Normalize ensures; no digits give 0.
TCoefficient FromDigits(std::string_view digits) {
  TCoefficient coefficient = 0;
  for (const char digit : digits)
    coefficient = coefficient * 10 + static_cast<unsigned>(digit - '0');
  return coefficient;
}

// The coefficient of 34 digits takes 113 bits, so that the form with a coefficient above 2^113,
// which the first two of the bits behind the sign announce, never holds a valid one: it is 0.
bool HasLargeCoefficient(std::uint64_t high) { return (high >> 61 & 3) == 3; }

// Digits behind a "." or before an exponent of ten, without leading zeros.
struct TDecimalText {
  // Empty for zero.
  std::string Digits;
  std::int64_t Exponent = 0;
};

std::optional<std::int64_t> ReadExponent(std::string_view text) {
  // from_chars takes no "+". In "+-5" it is left in place, so that the text is refused.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  std::int64_t exponent = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), exponent);
  constexpr std::int64_t kLimit = 1'000'000'000'000;  // more digits than any text has
  if (error != std::errc{} || stop != text.data() + text.size()) return std::nullopt;
  // Keeps the sum with the exponent from the digits within 64 bits.
  return std::clamp(exponent, -kLimit, kLimit);
}

std::optional<TDecimalText> ReadDecimal(std::string_view text) {
  TDecimalText result;
  bool hasPoint = false, hasDigit = false;
  std::size_t i = 0;
  for (; i < text.size() && (IsDigit(text[i]) || (text[i] == '.' && !hasPoint)); ++i) {
    if (text[i] == '.') {
      hasPoint = true;
      continue;
    }
    hasDigit = true;
    // Counts zeros that are dropped as well: "0.05" becomes "5" with exponent -2.
    if (hasPoint) --result.Exponent;
    if (text[i] != '0' || !result.Digits.empty()) result.Digits += text[i];
  }
  if (!hasDigit) return std::nullopt;
  if (i == text.size()) return result;
  if (LowerAscii(text[i]) != 'e') return std::nullopt;
  const auto exponent = ReadExponent(text.substr(i + 1));
  if (!exponent) return std::nullopt;
  result.Exponent += *exponent;
  return result;
}

// Moves zeros between the digits and the exponent until both are within their bounds.
bool Normalize(TDecimalText& value) {
  auto& [digits, exponent] = value;
  // Zero stays zero under any exponent, so the exponent is moved into the range instead of
  // refused.
  if (digits.empty()) {
    exponent = std::clamp<std::int64_t>(exponent, kMinExponent, kMaxExponent);
    return true;
  }
  // The first digit isn't 0, so digits never runs empty here.
  while ((digits.size() > kMaxDigits || exponent < kMinExponent) && digits.back() == '0') {
    digits.pop_back();
    ++exponent;
  }
  // 1E6113 becomes 100 with exponent 6111.
  while (exponent > kMaxExponent && digits.size() < kMaxDigits) {
    digits += '0';
    --exponent;
  }
  return digits.size() <= kMaxDigits && exponent >= kMinExponent && exponent <= kMaxExponent;
}

}  // namespace

std::string Decimal128ToString(const TDecimal128& value) {
  // NaN has all the bits of infinity and one more, so it must be tested first.
  if ((value.High & kNaN) == kNaN) return "NaN";
  const std::string sign = value.High & kSign ? "-" : "";
  if ((value.High & kInfinity) == kInfinity) return sign + "Infinity";

  const bool large = HasLargeCoefficient(value.High);
  // The 14 bits of the exponent follow the sign, or lie two places lower in the other form.
  const int exponent = static_cast<int>(value.High >> (large ? 47 : 49) & 0x3FFF) - kBias;
  std::string digits = "0";
  if (!large) digits = ToDigits(TCoefficient{value.High & 0x1FFFFFFFFFFFF} << 64 | value.Low);
  // 113 bits reach a little beyond 34 digits.
  if (digits.size() > kMaxDigits) digits = "0";  // not canonical

  const int count = static_cast<int>(digits.size());
  // The power of ten of the first digit: 15 with exponent 2 has 3 and is shown as 1.5E3.
  const int scientific = count - 1 + exponent;
  if (scientific < -6 || exponent > 0) {
    if (count > 1) digits.insert(1, 1, '.');
    return sign + digits + 'E' + std::to_string(scientific);
  }
  const int whole = count + exponent;  // digits before the point
  if (exponent < 0) {
    // 25 with exponent -3 has whole -1: two zeros make it "0025", and the point behind the first
    // digit "0.025".
    if (whole <= 0) digits.insert(0, static_cast<std::size_t>(1 - whole), '0');
    digits.insert(static_cast<std::size_t>(std::max(whole, 1)), 1, '.');
  }
  return sign + digits;
}

std::optional<TDecimal128> Decimal128FromString(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  const std::uint64_t sign = negative ? kSign : 0;
  // The sign of a NaN is dropped, while that of "-0" is kept.
  if (SameTextAscii(text, "nan")) return TDecimal128{0, kNaN};
  if (SameTextAscii(text, "inf") || SameTextAscii(text, "infinity"))
    return TDecimal128{0, kInfinity | sign};

  auto value = ReadDecimal(text);
  if (!value || !Normalize(*value)) return std::nullopt;
  const TCoefficient coefficient = FromDigits(value->Digits);
  // Not negative after Normalize; the coefficient leaves the bits from 49 up free for it.
  const auto exponent = static_cast<std::uint64_t>(value->Exponent + kBias);
  return TDecimal128{static_cast<std::uint64_t>(coefficient),
                     static_cast<std::uint64_t>(coefficient >> 64) | exponent << 49 | sign};
}

}  // namespace vornask
