#include "foundation/Currency.h"

#include <cmath>

#include "foundation/Bcd.h"
#include "foundation/Exceptions.h"

namespace vornask {

TCurrency DoubleToCurrency(double value) {
  const double units = std::round(value * static_cast<double>(TCurrency::kScale));
  // Written so that NaN fails as well.
  if (!(units >= -0x1p63 && units < 0x1p63)) throw EConvertError("Currency value out of range");
  return {static_cast<std::int64_t>(units)};
}

double CurrencyToDouble(TCurrency value) {
  return static_cast<double>(value.Units) / static_cast<double>(TCurrency::kScale);
}

std::string CurrencyToStr(TCurrency value) { return BcdToStr(CurrencyToBcd(value)); }

bool TryStrToCurrency(std::string_view text, TCurrency& value) {
  TBcd number;
  return TryStrToBcd(text, number) && TryBcdToCurrency(number, value);
}

}  // namespace vornask
