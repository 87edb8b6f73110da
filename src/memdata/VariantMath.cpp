/*
 * Compares and calculates with two variants by first finding a kind that suits both. In VarCompare
 * the order of the tests decides what a mixed pair is compared as. The four operations share
 * Calculate, which stays with 64-bit integers while they hold the result and takes doubles
 * otherwise. Adding and subtracting pass that result through DateIfOneIs, which makes a day count
 * a date again.
 */
#include "memdata/VariantMath.h"

#include <cmath>
#include <functional>
#include <limits>

namespace vornask {
namespace {

// Just under a millisecond: a day count doesn't hold more exactly.
constexpr double kSameTime = 1.15e-8;

template <class... T>
bool IsAnyOf(const TVariant& value) {
  return (value.Is<T>() || ...);
}

bool IsIntegerOrBool(const TVariant& value) {
  return IsAnyOf<std::int32_t, std::int64_t, bool, std::int8_t, std::int16_t, std::uint8_t,
                 std::uint16_t, std::uint32_t, std::uint64_t>(value);
}

bool IsDecimal(const TVariant& value) { return IsAnyOf<TCurrency, TBcd>(value); }

bool IsTimeStamp(const TVariant& value) {
  return IsAnyOf<TSQLTimeStamp, TSQLTimeStampOffset>(value);
}

// It holds every 64-bit integer exactly, signed or not.
long double ToNumber(const TVariant& value) {
  // Read directly, because values above 9223372036854775807 don't fit the signed integer that the
  // next line goes through.
  if (const auto* number = value.GetIf<std::uint64_t>()) return static_cast<long double>(*number);
  if (IsIntegerOrBool(value)) return static_cast<long double>(value.ToInt64());
  return value.ToDouble();
}

// The tolerance is about 0.99 ms: times 0.5 ms apart differ by 5.8e-9 days and are equal, times 2
// ms apart aren't. With NaN the test fails, and std::weak_order gives it a place.
std::weak_ordering CompareDateTimes(TDateTime a, TDateTime b) {
  return std::abs(a.Days - b.Days) <= kSameTime ? std::weak_ordering::equivalent
                                                : std::weak_order(a.Days, b.Days);
}

double ToDouble(const TVariant& value) {
  return IsDateVariant(value) ? value.ToDateTime().Days : value.ToDouble();
}

// `exact` answers true when the result is no 64-bit integer.
template <class Exact, class Approximate>
TVariant Calculate(const TVariant& a, const TVariant& b, Exact exact, Approximate approximate) {
  if (a.IsNull() || b.IsNull()) return TVariant::Null();
  // Unsigned 64-bit values may not fit ToInt64, so they go the way of the doubles. So does a
  // result that overflows: 9223372036854775807 + 1 becomes about 9.22e18, and the wrapped integer
  // is dropped.
  if (IsIntegerOrBool(a) && IsIntegerOrBool(b) && !a.Is<std::uint64_t>() &&
      !b.Is<std::uint64_t>()) {
    std::int64_t result = 0;
    if (!exact(a.ToInt64(), b.ToInt64(), &result)) return result;
  }
  return approximate(ToDouble(a), ToDouble(b));
}

// A date moved by days is a date, the difference of two dates a number.
TVariant DateIfOneIs(const TVariant& a, const TVariant& b, const TVariant& days) {
  // Day 45000 plus 1.5 gives the date 45001.5, while 45002 minus 45000, both dates, stays the
  // number 2. A time stamp moved by days comes back as a TDateTime.
  if (days.IsNull() || IsDateVariant(a) == IsDateVariant(b)) return days;
  return TDateTime{days.ToDouble()};
}

}  // namespace

bool IsTextVariant(const TVariant& value) { return IsAnyOf<std::string, std::u16string>(value); }

bool IsDateVariant(const TVariant& value) { return value.Is<TDateTime>() || IsTimeStamp(value); }

TSQLTimeStamp ToTimeStamp(const TVariant& value) {
  TSQLTimeStamp result;
  if (const auto* moment = value.GetIf<TSQLTimeStampOffset>())
    result = SQLTimeStampOffsetToUtc(*moment);
  else if (const auto* timeStamp = value.GetIf<TSQLTimeStamp>())
    result = *timeStamp;
  else if (IsTextVariant(value))
    result = StrToSQLTimeStamp(value.ToText());
  else
    result = DateTimeToSQLTimeStamp(value.ToDateTime());
  if (result.Year == 0) {  // a time of day, which has day 0 in other places
    result.Year = 1899;
    result.Month = 12;
    result.Day = 30;
  }
  return result;
}

std::weak_ordering VarCompare(const TVariant& a, const TVariant& b) {
  if (IsIntegerOrBool(a) && IsIntegerOrBool(b)) return std::weak_order(ToNumber(a), ToNumber(b));
  if (IsTextVariant(a) && IsTextVariant(b)) return a.ToText() <=> b.ToText();
  // One time stamp is enough to compare both as such. This has to come before the test for
  // TDateTime, which would otherwise catch a time stamp beside a TDateTime.
  if (IsTimeStamp(a) || IsTimeStamp(b)) return ToTimeStamp(a) <=> ToTimeStamp(b);
  if (a.Is<TDateTime>() || b.Is<TDateTime>())
    return CompareDateTimes(a.ToDateTime(), b.ToDateTime());
  if (a.Is<TBytes>() && b.Is<TBytes>()) return *a.GetIf<TBytes>() <=> *b.GetIf<TBytes>();
  // In decimals, 0.1 is what it says; but infinity and NaN are none.
  const long double numberA = ToNumber(a), numberB = ToNumber(b);
  if ((IsDecimal(a) || IsDecimal(b)) && std::isfinite(numberA) && std::isfinite(numberB))
    return CompareBcd(a.ToBcd(), b.ToBcd());
  // Unlike <=> on floating-point numbers, which leaves NaN unordered, std::weak_order ranks every
  // pair, and takes -0 and +0 as equal.
  return std::weak_order(numberA, numberB);
}

TVariant VarAdd(const TVariant& a, const TVariant& b) {
  // Only two texts are joined: "2" and the number 3 give 5.
  if (IsTextVariant(a) && IsTextVariant(b)) return a.ToText() + b.ToText();
  const auto exact = [](auto x, auto y, auto* sum) { return __builtin_add_overflow(x, y, sum); };
  return DateIfOneIs(a, b, Calculate(a, b, exact, std::plus()));
}

TVariant VarSubtract(const TVariant& a, const TVariant& b) {
  const auto exact = [](auto x, auto y, auto* rest) { return __builtin_sub_overflow(x, y, rest); };
  return DateIfOneIs(a, b, Calculate(a, b, exact, std::minus()));
}

TVariant VarMultiply(const TVariant& a, const TVariant& b) {
  const auto exact = [](auto x, auto y, auto* all) { return __builtin_mul_overflow(x, y, all); };
  return Calculate(a, b, exact, std::multiplies());
}

TVariant VarDivide(const TVariant& a, const TVariant& b) {
  static_assert(std::numeric_limits<double>::is_iec559, "a division by 0 isn't defined");
  // Answering true at once sends integers to the doubles too, so 7 / 2 is 3.5 and 1 / 0 is
  // infinite instead of trapping.
  return Calculate(
      a, b, [](auto...) { return true; }, std::divides());
}

}  // namespace vornask
