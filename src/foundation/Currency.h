// Money as a variant or parameter holds it: a 64-bit count of ten-thousandths. (A money column in a
// record buffer is a double; the two never mix unnoticed.)
#pragma once

#include <compare>
#include <cstdint>
#include <string>

namespace vornask {

struct TCurrency {
  static constexpr std::int64_t kScale = 10000;

  std::int64_t Units = 0;

  auto operator<=>(const TCurrency&) const = default;
};

double CurrencyToDouble(TCurrency value);

// Decimal text, "." as separator, without trailing zeros: 12.5, -0.0001.
std::string CurrencyToStr(TCurrency value);

}  // namespace vornask
