// Order and arithmetic of variants of any two kinds, as filters and searches need them.
#pragma once

#include <compare>

#include "foundation/Variant.h"

namespace vornask {

bool IsTextVariant(const TVariant& value);
bool IsDateVariant(const TVariant& value);  // dates and time stamps

// A date, time stamp or text as time stamps compare: moments in UTC.
TSQLTimeStamp ToTimeStamp(const TVariant& value);

// The order of two values that aren't null. Beside a number a text is read as a number, beside a
// date or time stamp as such; EVariantError or EConvertError if it is none. Two texts compare by
// their characters' codes. Times less than a millisecond apart are equal, and NaN has a place of
// its own at one end of the numbers.
std::weak_ordering VarCompare(const TVariant& a, const TVariant& b);

// Null if either value is. Integers that leave their range become floating-point numbers; a date
// and a number of days give a date, two texts are joined, and a division by 0 is infinite or NaN.
TVariant VarAdd(const TVariant& a, const TVariant& b);
TVariant VarSubtract(const TVariant& a, const TVariant& b);
TVariant VarMultiply(const TVariant& a, const TVariant& b);
TVariant VarDivide(const TVariant& a, const TVariant& b);

}  // namespace vornask
