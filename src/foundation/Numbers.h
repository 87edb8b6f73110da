// Numbers as text: always with "." and without grouping, whatever the locale.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vornask {

// The shortest general notation of the value rounded to 15 significant digits (10 for a float):
// 0.1, 1234.5, 1E15, -2.5E-7, Nan, +Inf.
std::string FloatToGeneralText(float value);
std::string FloatToGeneralText(double value);
std::string FloatToGeneralText(long double value);

// Whether an integer may also be written in base 16 ($FF, 0xFF, xFF), 8 (&17) or 2 (%101). A signed
// one may then be given by its 64 bits: $FFFFFFFFFFFFFFFF is -1.
enum class TIntegerForm { Decimal, AnyBase };

// Digits with an optional sign, after blanks at most. The Try forms answer false for anything else,
// the others throw EConvertError.
bool TryTextToInt64(std::string_view text, std::int64_t& value,
                    TIntegerForm form = TIntegerForm::Decimal);
bool TryTextToUInt64(std::string_view text, std::uint64_t& value,
                     TIntegerForm form = TIntegerForm::Decimal);
std::int64_t TextToInt64(std::string_view text);
std::uint64_t TextToUInt64(std::string_view text);
inline bool IsIntegerStr(std::string_view text) {
  std::int64_t value = 0;
  return TryTextToInt64(text, value);
}
// `otherwise` for a text that is no integer, as headers of other people may hold.
inline std::int64_t TextToInt64Or(std::string_view text, std::int64_t otherwise) {
  TryTextToInt64(text, otherwise);
  return otherwise;
}

// A sign, digits with one ".", an exponent; or Inf or Nan. Outer blanks don't count. Too large
// becomes infinite, too small 0.
bool TryTextToDouble(std::string_view text, double& value);

}  // namespace vornask
