/*
 * Converts counts of ten-thousandths: to a double by division, so 125000 gives 12.5, and to text
 * through BCD.
 */
#include "foundation/Currency.h"

#include "foundation/Bcd.h"

namespace vornask {

double CurrencyToDouble(TCurrency value) {
  return static_cast<double>(value.Units) / static_cast<double>(TCurrency::kScale);
}

std::string CurrencyToStr(TCurrency value) { return BcdToStr(CurrencyToBcd(value)); }

}  // namespace vornask
