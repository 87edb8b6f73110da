// Rules between numbers, and between numbers and text. A number goes to another kind by its value:
// what lies outside the range becomes the nearest bound, and what is cut is cut toward zero.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "foundation/Bcd.h"
#include "foundation/Currency.h"
#include "foundation/Numbers.h"
#include "foundation/Text.h"
#include "typemap/Converted.h"

namespace vornask {

// --- To integers -------------------------------------------------------------------------------

template <class Int, std::integral From>
TConverted<Int> ToInteger(From value) {
  if (std::in_range<Int>(value)) return {static_cast<Int>(value)};
  using Limits = std::numeric_limits<Int>;
  return {std::cmp_less(value, 0) ? Limits::min() : Limits::max(),
          TConvertStatus::csValueOutOfRange};
}

template <class Int>
TConverted<Int> ToInteger(bool value) {
  return {static_cast<Int>(value)};
}

template <class Int>
TConverted<Int> ToInteger(double value) {
  using Limits = std::numeric_limits<Int>;
  if (std::isnan(value)) return {0, TConvertStatus::csValueOutOfRange};
  const double whole = std::trunc(value);
  // The bounds are powers of two and therefore exact, unlike the largest integer.
  const double above = std::ldexp(1.0, Limits::digits);
  if (whole >= above) return {Limits::max(), TConvertStatus::csValueOutOfRange};
  if (whole < (std::is_signed_v<Int> ? -above : 0.0))
    return {Limits::min(), TConvertStatus::csValueOutOfRange};
  return {static_cast<Int>(whole),
          whole == value ? TConvertStatus::csSuccess : TConvertStatus::csFractionTruncated};
}

template <class Int>
TConverted<Int> ToInteger(const TBcd& value) {
  TConverted<Int> result;
  std::int64_t whole = 0;
  std::uint64_t large = 0;
  if (TryBcdToInt64(value, 0, TBcdRounding::Cut, whole))
    result = ToInteger<Int>(whole);
  else if (TryBcdToUInt64(value, 0, TBcdRounding::Cut, large))
    result = ToInteger<Int>(large);
  else
    result = ToInteger<Int>(value.IsNegative() ? -HUGE_VAL : HUGE_VAL);
  if (!BcdIsInteger(value) && result.Status == TConvertStatus::csSuccess)
    result.Status = TConvertStatus::csFractionTruncated;
  return result;
}

template <class Int>
TConverted<Int> ToInteger(TCurrency value) {
  return ToInteger<Int>(CurrencyToBcd(value));
}

template <class Int>
TConverted<Int> ToInteger(std::string_view text) {
  text = Trim(text);
  std::int64_t whole = 0;
  std::uint64_t large = 0;
  if (std::is_same_v<Int, std::uint64_t> && TryTextToUInt64(text, large, TIntegerForm::AnyBase))
    return ToInteger<Int>(large);
  if (!std::is_same_v<Int, std::uint64_t> && TryTextToInt64(text, whole, TIntegerForm::AnyBase))
    return ToInteger<Int>(whole);
  TBcd decimal;  // exact, unlike a double
  if (TryStrToBcd(text, decimal)) return ToInteger<Int>(decimal);
  double number = 0;
  if (TryTextToDouble(text, number)) return ToInteger<Int>(number);
  return {0, TConvertStatus::csInvalidIntegerValue};
}

// --- To floating point -------------------------------------------------------------------------

template <class Float>
TConverted<Float> ToFloat(double value) {
  if constexpr (std::is_same_v<Float, float>) {
    constexpr double kBound = 3.4e38;
    if (std::fabs(value) > kBound)
      return {static_cast<float>(std::copysign(kBound, value)), TConvertStatus::csValueOutOfRange};
  }
  return {static_cast<Float>(value)};
}

template <class Float, std::integral From>
TConverted<Float> ToFloat(From value) {
  return {static_cast<Float>(value)};
}

template <class Float>
TConverted<Float> ToFloat(TCurrency value) {
  return ToFloat<Float>(CurrencyToDouble(value));
}

template <class Float>
TConverted<Float> ToFloat(const TBcd& value) {
  return ToFloat<Float>(BcdToDouble(value));
}

template <class Float>
TConverted<Float> ToFloat(std::string_view text) {
  double value = 0;
  if (!TryTextToDouble(text, value)) return {0, TConvertStatus::csInvalidNumericValue};
  if (std::isinf(value) && text.find_first_of("0123456789") != std::string_view::npos)
    return {std::copysign(std::numeric_limits<Float>::max(), static_cast<Float>(value)),
            TConvertStatus::csValueOutOfRange};
  return ToFloat<Float>(value);
}

// --- To decimals -------------------------------------------------------------------------------

// Money as a double carries a binary residue that isn't worth a report.
enum class TResidue { Counts, SmallIgnored };

TConverted<TCurrency> ToCurrency(double value, TResidue residue = TResidue::Counts);
TConverted<TCurrency> ToCurrency(const TBcd& value);
TConverted<TCurrency> ToCurrency(std::string_view text);
inline TConverted<TCurrency> ToCurrency(TCurrency value) { return {value}; }

TConverted<TBcd> ToBcd(double value);
TConverted<TBcd> ToBcd(float value);
TConverted<TBcd> ToBcd(std::string_view text);
inline TConverted<TBcd> ToBcd(TCurrency value) { return {CurrencyToBcd(value)}; }
inline TConverted<TBcd> ToBcd(const TBcd& value) { return {value}; }

template <std::integral Int>
TConverted<TBcd> ToBcd(Int value) {
  if constexpr (std::is_same_v<Int, std::uint64_t>)
    return {UInt64ToBcd(value)};
  else
    return {Int64ToBcd(value)};
}

template <std::integral Int>
TConverted<TCurrency> ToCurrency(Int value) {
  return ToCurrency(ToBcd(value).Value);
}

// Cuts a decimal to `scale` decimal places and `precision` digits in all. Either is checked only if
// one of them is above 0; a negative one never is.
TConvertStatus FitDecimal(TBcd& value, int precision, int scale);
TConvertStatus FitDecimal(TCurrency& value, int precision, int scale);  // the places only

// --- To booleans -------------------------------------------------------------------------------

TConverted<bool> ToBoolean(std::integral auto value) { return {value != 0}; }
TConverted<bool> ToBoolean(std::floating_point auto value) { return {value != 0}; }

// A decimal counts without its fraction.
TConverted<bool> ToBoolean(const TBcd& value);
inline TConverted<bool> ToBoolean(TCurrency value) { return ToBoolean(CurrencyToBcd(value)); }
// True, False or a number.
TConverted<bool> ToBoolean(std::string_view text);

// --- To text -----------------------------------------------------------------------------------

// As short as the kind allows: 0.1, 1E15, 1.5E-7. A float shows ten digits, and so more than it
// holds.
inline std::string NumberToText(float value) { return FloatToGeneralText(value); }
inline std::string NumberToText(double value) { return FloatToGeneralText(value); }
inline std::string NumberToText(bool value) { return value ? "True" : "False"; }
inline std::string NumberToText(TCurrency value) { return CurrencyToStr(value); }
inline std::string NumberToText(const TBcd& value) { return BcdToStr(value); }
template <std::integral Int>
std::string NumberToText(Int value) {
  return std::to_string(value);
}

}  // namespace vornask
