/*
 * Converts between doubles, money, decimals, text and booleans, each time giving a value together
 * with a status. Integers and text reach money by way of TBcd, which is exact; a double goes there
 * directly and so needs its own test for binary residue. FitDecimal then narrows a finished value
 * in place to a column's digits.
 */
#include "typemap/NumberRules.h"

#include <algorithm>

#include "foundation/Text.h"

namespace vornask {
namespace {

// A whole amount, a little below what 64 bits can hold in units, and small enough for a double to
// represent exactly, so the range test in ToCurrency has no rounding.
constexpr TCurrency kMaxMoney{922'337'203'685'477 * TCurrency::kScale};

}  // namespace

TConverted<TCurrency> ToCurrency(double value, TResidue residue) {
  const double bound = 922'337'203'685'477;
  // Negated so that NaN, which fails every comparison, lands here too. It gives an empty amount
  // instead of a bound.
  if (!(std::fabs(value) <= bound))
    return {
        std::isnan(value) ? TCurrency{} : TCurrency{value < 0 ? -kMaxMoney.Units : kMaxMoney.Units},
        TConvertStatus::csValueOutOfRange};
  const double whole = std::trunc(value);
  // A large double lies beside the decimal that it stands for, by half of its last bit at most.
  const double units = std::nearbyint((value - whole) * 1e4);
  // For 1000000.1 the fraction comes out as about 0.09999999998. Its distance from 1000 units is
  // 2.3e-11, below half of the last bit (5.8e-11), so the amount counts as exact.
  const double lastBit = std::nextafter(std::fabs(value), HUGE_VAL) - std::fabs(value);
  if (std::fabs((value - whole) - units / 1e4) <= lastBit / 2)
    return {
        {static_cast<std::int64_t>(whole) * TCurrency::kScale + static_cast<std::int64_t>(units)}};
  // Eight decimal places are read: four to keep and four to tell whether something is lost.
  const std::int64_t fraction = std::llrint((value - whole) * 1e8);
  // 1.23456 gives the fraction 23456000, of which 6000 is lost: the result is 12345 units,
  // reported as truncated. 1.23450005 loses only 5, which SmallIgnored lets pass. The remainder
  // has the sign of the value, hence llabs.
  const std::int64_t lost = std::llabs(fraction % 10000);
  const bool isExact = residue == TResidue::Counts ? lost == 0 : lost <= 900;
  return {{static_cast<std::int64_t>(whole) * TCurrency::kScale + fraction / 10000},
          isExact ? TConvertStatus::csSuccess : TConvertStatus::csFractionTruncated};
}

TConverted<TCurrency> ToCurrency(const TBcd& value) {
  TCurrency result;
  // Asking for four places yields the units directly: 12.34567 becomes 123456. Comparing the
  // result with the source then shows the lost digit.
  if (!TryBcdToInt64(value, 4, TBcdRounding::Cut, result.Units)) {
    using Limits = std::numeric_limits<std::int64_t>;
    return {{value.IsNegative() ? Limits::min() : Limits::max()},
            TConvertStatus::csValueOutOfRange};
  }
  const bool isExact = CompareBcd(CurrencyToBcd(result), value) == 0;
  return {result, isExact ? TConvertStatus::csSuccess : TConvertStatus::csFractionTruncated};
}

TConverted<TCurrency> ToCurrency(std::string_view text) {
  const auto number = ToBcd(text);
  if (number.Status != TConvertStatus::csSuccess) return {{}, number.Status};
  return ToCurrency(number.Value);
}

TConverted<TBcd> ToBcd(double value) {
  TBcd result;
  // The detour by text gives 0.1 as the decimal 0.1 and not as its long binary expansion.
  if (!TryStrToBcd(NumberToText(value), result)) return {{}, TConvertStatus::csValueOutOfRange};
  return {result};
}

TConverted<TBcd> ToBcd(float value) {
  TBcd result;
  if (!TryStrToBcd(NumberToText(value), result)) return {{}, TConvertStatus::csValueOutOfRange};
  return {result};
}

TConverted<TBcd> ToBcd(std::string_view text) {
  TBcd result;
  if (!TryStrToBcd(Trim(text), result)) return {{}, TConvertStatus::csInvalidNumericValue};
  return {result};
}

TConvertStatus FitDecimal(TBcd& value, int precision, int scale) {
  if (precision <= 0 && scale <= 0) return TConvertStatus::csSuccess;
  precision = std::min(precision, TBcd::kMaxDigits);
  TConvertStatus status = TConvertStatus::csSuccess;
  if (scale >= 0 && BcdSignificantScale(value) > scale) {
    status = TConvertStatus::csInvalidValueScale;
    // The precision passed here has room for all integer digits, so this step cuts decimal places
    // only: 123.456 at scale 1 becomes 123.4. Too many digits in all are dealt with below.
    NormalizeBcd(value, value, std::max(value.IntegerDigits(), 0) + scale, scale);
  }
  TBcd fitted;
  if (precision < 0 || NormalizeBcd(value, fitted, precision, BcdSignificantScale(value)))
    return status;
  // The largest value that fits replaces the one that doesn't: precision 4 and scale 2 turn 12345
  // into 99.99. This status outranks that of a cut scale.
  const int places = std::clamp(scale, 0, precision);
  std::string largest(static_cast<std::size_t>(precision), '9');
  largest.insert(static_cast<std::size_t>(precision - places), ".");
  value = StrToBcd((value.IsNegative() ? "-0" : "0") + largest);
  return TConvertStatus::csValueOutOfRange;
}

TConvertStatus FitDecimal(TCurrency& value, int precision, int scale) {
  if ((precision <= 0 && scale <= 0) || scale < 0 || scale >= 4) return TConvertStatus::csSuccess;
  static constexpr std::int64_t kDivisors[] = {10000, 1000, 100, 10};
  // At scale 2, 123456 units (12.3456) leave a rest of 56 and become 123400. The rest of a
  // negative amount is negative, so the cut goes toward zero there too.
  const std::int64_t rest = value.Units % kDivisors[scale];
  value.Units -= rest;
  return rest == 0 ? TConvertStatus::csSuccess : TConvertStatus::csInvalidValueScale;
}

TConverted<bool> ToBoolean(const TBcd& value) {
  const auto whole = ToInteger<std::int64_t>(value);
  // 0.5 is therefore false, with csFractionTruncated. A decimal out of range is still true, as the
  // bound put in its place isn't 0.
  return {whole.Value != 0, whole.Status};
}

TConverted<bool> ToBoolean(std::string_view text) {
  double number = 0;
  if (TryTextToDouble(text, number)) return {number != 0};
  const std::string_view word = Trim(text);
  if (SameTextAscii(word, "True")) return {true};
  if (SameTextAscii(word, "False")) return {false};
  return {false, TConvertStatus::csInvalidBooleanValue};
}

}  // namespace vornask
