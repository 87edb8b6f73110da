#include "foundation/Numbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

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

template <class Integer>
bool ReadInteger(std::string_view text, Integer& value) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  Integer number = 0;
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc{} || stop != end) return false;
  value = number;
  return true;
}

[[noreturn]] void ThrowNoInteger(std::string_view text) {
  throw EConvertError(Format("\"%s\" is an invalid integer", text));
}

template <class Integer>
Integer ReadIntegerOrThrow(std::string_view text) {
  Integer value = 0;
  if (!ReadInteger(text, value)) ThrowNoInteger(text);
  return value;
}

}  // namespace

std::string FloatToGeneralText(float value) { return GeneralText(value, 10); }
std::string FloatToGeneralText(double value) { return GeneralText(value, 15); }
std::string FloatToGeneralText(long double value) { return GeneralText(value, 15); }

bool TryTextToInt64(std::string_view text, std::int64_t& value) { return ReadInteger(text, value); }
std::int64_t TextToInt64(std::string_view text) { return ReadIntegerOrThrow<std::int64_t>(text); }
std::uint64_t TextToUInt64(std::string_view text) {
  return ReadIntegerOrThrow<std::uint64_t>(text);
}

}  // namespace vornask
