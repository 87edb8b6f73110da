// The SQL time stamp: calendar and clock fields with a fraction of a second, and the same with a
// time-zone offset. `Fractions` is always microseconds, wherever the value comes from.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/DateTime.h"
#include "foundation/FormatSettings.h"

namespace vornask {

struct TSQLTimeStamp {
  std::uint16_t Year = 0, Month = 0, Day = 0, Hour = 0, Minute = 0, Second = 0;
  std::uint32_t Fractions = 0;  // microseconds, 0 to 999999

  auto operator<=>(const TSQLTimeStamp&) const = default;
};

struct TSQLTimeStampOffset : TSQLTimeStamp {
  std::int16_t TimeZoneHour = 0;    // carries the sign of the offset
  std::int16_t TimeZoneMinute = 0;  // 0 to 59; carries the sign when the hour is 0

  auto operator<=>(const TSQLTimeStampOffset&) const = default;
};

static_assert(sizeof(TSQLTimeStamp) == 16 && sizeof(TSQLTimeStampOffset) == 20);

// An all-zero record stands for no value.
constexpr TSQLTimeStamp NullSQLTimeStamp{};
constexpr TSQLTimeStampOffset NullSQLTimeStampOffset{};

TSQLTimeStamp DateTimeToSQLTimeStamp(TDateTime value);
TDateTime SQLTimeStampToDateTime(const TSQLTimeStamp& value);  // whole milliseconds

}  // namespace vornask
