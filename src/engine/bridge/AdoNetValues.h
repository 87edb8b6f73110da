// The forms in which dates, times and decimals cross the engine boundary.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/Bcd.h"
#include "foundation/DateTime.h"
#include "foundation/QXTimeStamp.h"

namespace vornask {

// Ticks count 100 ns from 0001-01-01 00:00. What lies outside the years 1 to 9999 throws
// EConvertError.
TDateTime TicksToDateTime(std::int64_t ticks);  // parts of a millisecond are dropped
std::int64_t DateTimeToTicks(TDateTime value);  // to the nearest millisecond

// These keep microseconds. A time without a date belongs to day 0 of a TDateTime.
TSQLTimeStamp TicksToSQLTimeStamp(std::int64_t ticks);
std::int64_t SQLTimeStampToTicks(const TSQLTimeStamp& value);

// Decimals and money are texts; the engine is told that this separates their decimals.
constexpr char16_t EngineDecimalSeparator = u'.';

// A comma is read as well. EConvertError for a text that is no number.
TBcd DecimalTextToBcd(std::string text);

}  // namespace vornask
