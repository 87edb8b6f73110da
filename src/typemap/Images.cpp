/*
 * Takes a double apart into the 10-byte float and puts it together again, and turns a count of
 * milliseconds into a TDateTime. Both float functions place the significand in bytes 0 to 7 and
 * the word of exponent and sign in bytes 8 and 9, in the machine's byte order, so they must change
 * together.
 */
#include "typemap/Images.h"

#include <cmath>
#include <cstring>
#include <limits>

namespace vornask {
namespace {

constexpr int kExponentBias = 16383;
constexpr std::uint16_t kSpecialExponent = 0x7FFF;  // infinities and NaN

}  // namespace

TExtendedImage DoubleToExtended(double value) {
  int exponent = 0;
  const double fraction = std::frexp(std::fabs(value), &exponent);  // 0.5 to 1
  std::uint64_t significand = std::uint64_t{1} << 63;
  // frexp gives 1.0 as 0.5 and exponent 1, so the power is 16383 and the significand 2^63. For
  // infinities and NaN it is replaced below.
  auto power = static_cast<std::uint16_t>(exponent - 1 + kExponentBias);
  if (std::isnan(value)) significand |= std::uint64_t{1} << 62;
  if (!std::isfinite(value))
    power = kSpecialExponent;
  else if (value == 0)
    significand = power = 0;
  else
    significand = static_cast<std::uint64_t>(std::ldexp(fraction, 64));
  // signbit also sees the sign of -0.0, which a comparison with 0 would lose.
  if (std::signbit(value)) power |= 0x8000;
  TExtendedImage image;
  std::memcpy(image.data(), &significand, sizeof significand);
  std::memcpy(image.data() + sizeof significand, &power, sizeof power);
  return image;
}

double ExtendedToDouble(const TExtendedImage& image) {
  std::uint64_t significand = 0;
  std::uint16_t power = 0;
  std::memcpy(&significand, image.data(), sizeof significand);
  std::memcpy(&power, image.data() + sizeof significand, sizeof power);
  const int exponent = power & 0x7FFF;
  // The significand counts as a whole number here, hence the further 63: 2^63 with power 16383
  // gives 1.0 again. What is too large for a double becomes infinity.
  double value = std::ldexp(static_cast<double>(significand), exponent - kExponentBias - 63);
  if (exponent == kSpecialExponent)
    value = significand << 1 == 0 ? std::numeric_limits<double>::infinity()
                                  : std::numeric_limits<double>::quiet_NaN();
  return (power & 0x8000) != 0 ? -value : value;
}

TConverted<TDateTime> MSecsToDateTime(double milliseconds) {
  constexpr double kEnd = (kMaxDayNumber + 1.0) * static_cast<double>(kMSecsPerDay);
  // Written as a negation so that NaN, which fails both comparisons, is refused as well.
  if (!(milliseconds >= static_cast<double>(kMSecsPerDay) && milliseconds < kEnd))
    return {{}, TConvertStatus::csInvalidDateTimeValue};
  // Drops fractions of a millisecond: kMSecsPerDay + 1500.7 gives day 1 and 1500 milliseconds.
  const auto whole = static_cast<std::int64_t>(milliseconds);
  return {TimeStampToDateTime({static_cast<std::int32_t>(whole / kMSecsPerDay),
                               static_cast<std::int32_t>(whole % kMSecsPerDay)})};
}

}  // namespace vornask
