#include "typemap/NumberRules.h"

#include <algorithm>
#include <charconv>

#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxNumberText = 255;
constexpr std::string_view kDigits = "0123456789";

// The number of a text without a sign. from_chars leaves the value alone when it is out of range,
// and there a text of this length needs an exponent, which tells the side.
bool ReadMagnitude(std::string_view text, double& value) {
  const std::size_t mark = text.find_first_of("Ee");
  const std::string_view mantissa = text.substr(0, mark);
  if (mantissa.find_first_not_of("0123456789.") != std::string_view::npos ||
      std::ranges::count(mantissa, '.') > 1)
    return false;
  std::string_view exponent;
  if (mark != std::string_view::npos) {
    exponent = text.substr(mark + 1);
    if (exponent.empty()) return false;
    const bool isSigned = exponent.front() == '-' || exponent.front() == '+';
    if (exponent.find_first_not_of(kDigits, isSigned ? 1 : 0) != std::string_view::npos)
      return false;
  }
  value = 0;
  if (mantissa.find_first_of(kDigits) == std::string_view::npos) return true;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc::result_out_of_range)
    value = exponent.starts_with('-') ? 0 : std::numeric_limits<double>::infinity();
  return true;
}

// Takes the mark of a number's base off the text.
int TakeBase(std::string_view& text) {
  struct TMark {
    std::string_view Text;
    int Base;
  };
  static constexpr TMark kMarks[] = {{"$", 16}, {"0x", 16}, {"0X", 16}, {"x", 16},
                                     {"X", 16}, {"&", 8},   {"%", 2}};
  for (const TMark& mark : kMarks)
    if (text.starts_with(mark.Text)) {
      text.remove_prefix(mark.Text.size());
      return mark.Base;
    }
  return 10;
}

struct TIntegerText {
  std::uint64_t Magnitude = 0;
  int Base = 10;
  bool IsNegative = false;
};

bool ReadInteger(std::string_view text, TIntegerText& integer) {
  text = Trim(text);
  if (text.empty() || text.size() > kMaxNumberText) return false;
  integer.IsNegative = text.front() == '-';
  if (integer.IsNegative || text.front() == '+') text.remove_prefix(1);
  integer.Base = TakeBase(text);
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, integer.Magnitude, integer.Base);
  return error == std::errc{} && stop == end;
}

constexpr TCurrency kMaxMoney{922'337'203'685'477 * TCurrency::kScale};

}  // namespace

bool TryTextToNumber(std::string_view text, double& value) {
  text = Trim(text);
  if (text.empty() || text.size() > kMaxNumberText) return false;
  const bool isNegative = text.front() == '-';
  if (isNegative || text.front() == '+') text.remove_prefix(1);
  if (SameTextAscii(text, "Inf"))
    value = std::numeric_limits<double>::infinity();
  else if (SameTextAscii(text, "Nan"))
    value = std::numeric_limits<double>::quiet_NaN();
  else if (!ReadMagnitude(text, value))
    return false;
  if (isNegative) value = -value;
  return true;
}

bool TryTextToInteger(std::string_view text, std::int64_t& value) {
  TIntegerText integer;
  if (!ReadInteger(text, integer)) return false;
  constexpr std::uint64_t kMin = std::uint64_t{1} << 63;
  if (integer.Base == 10 && integer.Magnitude > (integer.IsNegative ? kMin : kMin - 1))
    return false;
  value = static_cast<std::int64_t>(integer.IsNegative ? 0 - integer.Magnitude : integer.Magnitude);
  return true;
}

bool TryTextToInteger(std::string_view text, std::uint64_t& value) {
  TIntegerText integer;
  if (!ReadInteger(text, integer) || integer.IsNegative) return false;
  value = integer.Magnitude;
  return true;
}

TConverted<TCurrency> ToCurrency(double value, TResidue residue) {
  const double bound = 922'337'203'685'477;
  if (!(std::fabs(value) <= bound))
    return {
        std::isnan(value) ? TCurrency{} : TCurrency{value < 0 ? -kMaxMoney.Units : kMaxMoney.Units},
        TConvertStatus::csValueOutOfRange};
  const double whole = std::trunc(value);
  // A large double lies beside the decimal that it stands for, by half of its last bit at most.
  const double units = std::nearbyint((value - whole) * 1e4);
  const double lastBit = std::nextafter(std::fabs(value), HUGE_VAL) - std::fabs(value);
  if (std::fabs((value - whole) - units / 1e4) <= lastBit / 2)
    return {
        {static_cast<std::int64_t>(whole) * TCurrency::kScale + static_cast<std::int64_t>(units)}};
  // Eight decimal places are read: four to keep and four to tell whether something is lost.
  const std::int64_t fraction = std::llrint((value - whole) * 1e8);
  const std::int64_t lost = std::llabs(fraction % 10000);
  const bool isExact = residue == TResidue::Counts ? lost == 0 : lost <= 900;
  return {{static_cast<std::int64_t>(whole) * TCurrency::kScale + fraction / 10000},
          isExact ? TConvertStatus::csSuccess : TConvertStatus::csFractionTruncated};
}

TConverted<TCurrency> ToCurrency(const TBcd& value) {
  TCurrency result;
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
    NormalizeBcd(value, value, std::max(value.IntegerDigits(), 0) + scale, scale);
  }
  TBcd fitted;
  if (precision < 0 || NormalizeBcd(value, fitted, precision, BcdSignificantScale(value)))
    return status;
  const int places = std::clamp(scale, 0, precision);
  std::string largest(static_cast<std::size_t>(precision), '9');
  largest.insert(static_cast<std::size_t>(precision - places), ".");
  value = StrToBcd((value.IsNegative() ? "-0" : "0") + largest);
  return TConvertStatus::csValueOutOfRange;
}

TConvertStatus FitDecimal(TCurrency& value, int precision, int scale) {
  if ((precision <= 0 && scale <= 0) || scale < 0 || scale >= 4) return TConvertStatus::csSuccess;
  static constexpr std::int64_t kDivisors[] = {10000, 1000, 100, 10};
  const std::int64_t rest = value.Units % kDivisors[scale];
  value.Units -= rest;
  return rest == 0 ? TConvertStatus::csSuccess : TConvertStatus::csInvalidValueScale;
}

TConverted<bool> ToBoolean(const TBcd& value) {
  const auto whole = ToInteger<std::int64_t>(value);
  return {whole.Value != 0, whole.Status};
}

TConverted<bool> ToBoolean(std::string_view text) {
  double number = 0;
  if (TryTextToNumber(text, number)) return {number != 0};
  const std::string_view word = Trim(text);
  if (SameTextAscii(word, "True")) return {true};
  if (SameTextAscii(word, "False")) return {false};
  return {false, TConvertStatus::csInvalidBooleanValue};
}

}  // namespace vornask
