// Money as a variant or parameter holds it: a 64-bit count of ten-thousandths. (A money column in a
// record buffer is a double; the two never mix unnoticed.)
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

namespace vornask {

struct TCurrency {
  static constexpr std::int64_t kScale = 10000;

  std::int64_t Units = 0;

  auto operator<=>(const TCurrency&) const = default;
};

// Half away from zero; EConvertError outside the range, NaN included.
TCurrency DoubleToCurrency(double value);
double CurrencyToDouble(TCurrency value);

// Decimal text, "." as separator, without trailing zeros: 12.5, -0.0001.
std::string CurrencyToStr(TCurrency value);
bool TryStrToCurrency(std::string_view text, TCurrency& value);

}  // namespace vornask
