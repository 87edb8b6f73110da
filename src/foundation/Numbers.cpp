#include "foundation/Numbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

template <class Float>
std::string GeneralText(Float value, int precision) {
  if (std::isnan(value)) return "Nan";
  if (std::isinf(value)) return value > 0 ? "+Inf" : "-Inf";
  if (value == 0) return "0";

  // d.ddde+xx: the digits and the exponent of the first one.
  std::array<char, 40> buffer;
  const char* end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), std::abs(value),
                                  std::chars_format::scientific, precision - 1)
                        .ptr;
  const std::string_view text(buffer.data(), static_cast<std::size_t>(end - buffer.data()));
  const std::size_t mark = text.find('e');
  std::string digits(1, text[0]);
  digits += text.substr(2, mark - 2);
  digits.erase(digits.find_last_not_of('0') + 1);
  int exponent = 0;
  std::from_chars(&text[mark + (text[mark + 1] == '+' ? 2 : 1)], end, exponent);

  const auto insertPoint = [&digits](std::size_t position) {
    if (position < digits.size()) digits.insert(position, 1, '.');
  };
  const bool plain = exponent >= -5 && exponent < precision;
  if (!plain) {
    insertPoint(1);
    digits += 'E' + std::to_string(exponent);
  } else if (exponent < 0) {
    digits.insert(0, "0." + std::string(static_cast<std::size_t>(-exponent - 1), '0'));
  } else {
    const auto whole = static_cast<std::size_t>(exponent) + 1;
    if (digits.size() < whole) digits.resize(whole, '0');
    insertPoint(whole);
  }
  return value < 0 ? '-' + digits : digits;
}

constexpr std::size_t kMaxNumberText = 255;
constexpr std::string_view kDigits = "0123456789";

// The number of a text without a sign. from_chars leaves the value alone when it is out of range,
// and there a text of this length needs an exponent, which tells the side.
bool ReadMagnitude(std::string_view text, double& value) {
  const std::size_t mark = text.find_first_of("Ee");
  const std::string_view mantissa = text.substr(0, mark);
  if (mantissa.find_first_of(kDigits) == std::string_view::npos ||
      mantissa.find_first_not_of("0123456789.") != std::string_view::npos ||
      std::ranges::count(mantissa, '.') > 1)
    return false;
  std::string_view exponent;
  if (mark != std::string_view::npos) {
    exponent = text.substr(mark + 1);
    const std::size_t digits = exponent.starts_with('-') || exponent.starts_with('+') ? 1 : 0;
    if (exponent.size() <= digits ||
        exponent.find_first_not_of(kDigits, digits) != std::string_view::npos)
      return false;
  }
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

bool ReadInteger(std::string_view text, TIntegerForm form, TIntegerText& integer) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  integer.IsNegative = text.starts_with('-');
  if (integer.IsNegative || text.starts_with('+')) text.remove_prefix(1);
  if (form == TIntegerForm::AnyBase) integer.Base = TakeBase(text);
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, integer.Magnitude, integer.Base);
  return error == std::errc{} && stop == end;
}

[[noreturn]] void ThrowNoInteger(std::string_view text) {
  throw EConvertError(Format("\"%s\" is an invalid integer", text));
}

}  // namespace

std::string FloatToGeneralText(float value) { return GeneralText(value, 10); }
std::string FloatToGeneralText(double value) { return GeneralText(value, 15); }
std::string FloatToGeneralText(long double value) { return GeneralText(value, 15); }

bool TryTextToInt64(std::string_view text, std::int64_t& value, TIntegerForm form) {
  TIntegerText integer;
  if (!ReadInteger(text, form, integer)) return false;
  constexpr std::uint64_t kMin = std::uint64_t{1} << 63;
  if (integer.Base == 10 && integer.Magnitude > (integer.IsNegative ? kMin : kMin - 1))
    return false;
  value = static_cast<std::int64_t>(integer.IsNegative ? 0 - integer.Magnitude : integer.Magnitude);
  return true;
}

bool TryTextToUInt64(std::string_view text, std::uint64_t& value, TIntegerForm form) {
  TIntegerText integer;
  if (!ReadInteger(text, form, integer) || integer.IsNegative) return false;
  value = integer.Magnitude;
  return true;
}

std::int64_t TextToInt64(std::string_view text) {
  std::int64_t value = 0;
  if (!TryTextToInt64(text, value)) ThrowNoInteger(text);
  return value;
}

std::uint64_t TextToUInt64(std::string_view text) {
  std::uint64_t value = 0;
  if (!TryTextToUInt64(text, value)) ThrowNoInteger(text);
  return value;
}

bool TryTextToDouble(std::string_view text, double& value) {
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

}  // namespace vornask
