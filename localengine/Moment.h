// Dates and times in ticks (100 ns since 0001-01-01 00:00) and as the ISO text that SQLite stores.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vornask::local_engine {

// The clock time at a place, and how many minutes that clock is ahead of UTC, if that was told.
struct Moment {
  std::int64_t ticks = 0;
  std::int32_t zone = 0;
  bool hasZone = false;

  std::int64_t UtcTicks() const;
  bool IsDate() const;  // at midnight, with no offset but that of UTC
};

// "2024-02-29 13:05:07.1234567", with "T", a shorter fraction, no clock or no date (then the day is
// 1899-12-30) and with "Z" or "+05:30" at its end. Anything else is a failure.
Moment ParseMoment(std::string_view text);

// The forms, each with up to seven fraction digits and no needless zeros. Ticks outside the years 1
// to 9999 and zones beyond 14 hours are failures.
std::string FormatDate(std::int64_t ticks);
std::string FormatTime(std::int64_t ticks);
std::string FormatDateTime(std::int64_t ticks);
std::string FormatMoment(std::int64_t ticks, std::int32_t zone);

// Days since 1899-12-30; before that day the fraction still counts forward from midnight.
double TicksToDays(std::int64_t ticks);
std::int64_t DaysToTicks(double days);  // to the nearest millisecond

}  // namespace vornask::local_engine
