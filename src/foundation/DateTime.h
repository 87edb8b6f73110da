// Dates and times as a count of days: day 0 is 1899-12-30, the fraction is the time of day. Before
// day 0 the fraction still counts forward from midnight: -2.75 is 18:00 on 1899-12-28.
#pragma once

#include <compare>
#include <cstdint>

namespace vornask {

struct TDateTime {
  double Days = 0;

  auto operator<=>(const TDateTime&) const = default;
};

struct TDateParts {
  int Year = 0, Month = 0, Day = 0;
  auto operator<=>(const TDateParts&) const = default;
};

struct TTimeParts {
  int Hour = 0, Minute = 0, Second = 0, Millisecond = 0;
  auto operator<=>(const TTimeParts&) const = default;
};

// A day number (0001-01-01 is day 1, 1899-12-30 is day 693594) and milliseconds since midnight.
struct TTimeStamp {
  std::int32_t Date = 0;
  std::int32_t Time = 0;
  auto operator<=>(const TTimeStamp&) const = default;
};

constexpr std::int32_t kDateDelta = 693594;  // day number of 1899-12-30
constexpr std::int64_t kMSecsPerDay = 86'400'000;
constexpr std::int32_t kUnixDateDelta = 25569;   // 1970-01-01 as a TDateTime
constexpr std::int32_t kMaxDayNumber = 3652059;  // 9999-12-31

// Years 1 to 9999. The Try forms answer false, the others throw EConvertError.
bool TryEncodeDate(int year, int month, int day, TDateTime& result);
bool TryEncodeTime(int hour, int minute, int second, int millisecond, TDateTime& result);
TDateTime EncodeDate(int year, int month, int day);
TDateTime EncodeTime(int hour, int minute, int second, int millisecond);
TDateTime EncodeDateTime(const TDateParts& date, const TTimeParts& time);

// A date-time outside the years 1 to 9999, NaN included, throws EConvertError.
TDateParts DecodeDate(TDateTime value);
TTimeParts DecodeTime(TDateTime value);  // to the nearest millisecond

TTimeStamp DateTimeToTimeStamp(TDateTime value);
TDateTime TimeStampToDateTime(const TTimeStamp& value);

// Calendar arithmetic on day numbers.
bool TryDateToDayNumber(const TDateParts& date, std::int32_t& dayNumber);
std::int32_t DateToDayNumber(const TDateParts& date);
TDateParts DayNumberToDate(std::int32_t dayNumber);
TTimeParts MillisecondToTime(std::int32_t millisecond);  // since midnight
bool IsLeapYear(int year);
int DaysInMonth(int year, int month);
int DayOfWeek(std::int32_t dayNumber);  // 1 is Sunday, 7 Saturday

// Adds days and parts of days, minding the time of day before day 0; the bounded form stays in the
// year 1.
TDateTime AddToDateTime(TDateTime value, double days);
TDateTime AddToDateTimeBounded(TDateTime value, double days);

// The n-th Sunday (0) to Saturday (6) of a month at a time of day; from week 5 on the last one.
TDateTime EncodeNthWeekday(int year, int month, int weekday, int week, const TTimeParts& time);

}  // namespace vornask
