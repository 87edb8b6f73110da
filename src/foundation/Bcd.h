// Decimal numbers of up to 64 digits in the 34-byte form that record buffers hold.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Currency.h"

namespace vornask {

// The value is the `Precision` digits with the decimal point before the last Scale() of them. Two
// digits a byte, the first in the high nibble; nibbles after the last digit are zero.
struct TBcd {
  static constexpr int kMaxDigits = 64;

  std::uint8_t Precision = 1;
  std::uint8_t SignAndScale = 0;  // bit 7: negative; bits 0 to 5: the scale
  std::array<std::uint8_t, 32> Fraction{};

  bool IsNegative() const { return (SignAndScale & 0x80) != 0; }
  int Scale() const { return SignAndScale & 0x3F; }
  int Digit(int index) const {
    const std::uint8_t pair = Fraction[static_cast<std::size_t>(index) / 2];
    return index % 2 == 0 ? pair >> 4 : pair & 0x0F;
  }
  void SetDigit(int index, int digit) {
    std::uint8_t& pair = Fraction[static_cast<std::size_t>(index) / 2];
    pair = static_cast<std::uint8_t>(index % 2 == 0 ? (pair & 0x0F) | digit << 4
                                                    : (pair & 0xF0) | digit);
  }
  // The digit that counts 10^power, 0 beyond the digits held.
  int DigitAt(int power) const {
    const int index = IntegerDigits() - 1 - power;
    return index >= 0 && index < DigitCount() ? Digit(index) : 0;
  }
  int DigitCount() const { return Precision < kMaxDigits ? Precision : kMaxDigits; }
  int IntegerDigits() const { return DigitCount() - Scale(); }  // negative for 0.00x held as x
};

static_assert(sizeof(TBcd) == 34);

// The value decides, not the form: 1.50 equals 1.5.
std::strong_ordering CompareBcd(const TBcd& a, const TBcd& b);

// Decimal text with "." and an optional exponent; false for anything else, for more than 64 digits
// before the point, and never true for a number that lost its size.
bool TryStrToBcd(std::string_view text, TBcd& value);
TBcd StrToBcd(std::string_view text);     // EConvertError
std::string BcdToStr(const TBcd& value);  // without needless zeros: 123.45, -0.5

TBcd Int64ToBcd(std::int64_t value);
TBcd UInt64ToBcd(std::uint64_t value);
double BcdToDouble(const TBcd& value);

TBcd CurrencyToBcd(TCurrency value);                          // 32 digits, 4 of them decimals
bool TryBcdToCurrency(const TBcd& value, TCurrency& result);  // half away from zero
TCurrency BcdToCurrency(const TBcd& value);                   // EConvertError out of range

// How a number becomes whole: cut toward zero, or to the nearest with halves away from zero or to
// the even neighbour.
enum class TBcdRounding { Cut, HalfAway, HalfEven };

// The number times 10^places as an integer; false when it doesn't fit.
bool TryBcdToInt64(const TBcd& value, int places, TBcdRounding rounding, std::int64_t& result);
bool TryBcdToUInt64(const TBcd& value, int places, TBcdRounding rounding, std::uint64_t& result);

// Digits from the first to the last that isn't 0, both included: 1200 has 2, 0120.3400 has 5.
int BcdSignificantDigits(const TBcd& value);
// Decimals up to the last that isn't 0.
int BcdSignificantScale(const TBcd& value);
bool BcdIsInteger(const TBcd& value);
bool BcdIsZero(const TBcd& value);

// The value in `precision` digits, `scale` of them decimals. Digits that have no place are cut,
// never rounded: false when one of them wasn't 0. Also false, without a result, for more than 64
// digits. The target may be the source.
bool NormalizeBcd(const TBcd& source, TBcd& target, int precision, int scale);

double PowerOf10(std::uint32_t exponent);

}  // namespace vornask
