/*
 * Converts between calendar parts, day numbers and TDateTime, with std::chrono doing the calendar
 * work. Encoding checks the parts, makes a day number of them and shifts it by kDateDelta.
 * Decoding goes through DateTimeToTimeStamp, which checks the range and rounds to milliseconds. A
 * negative value has its time subtracted from the day, so code that joins or splits values treats
 * the sign apart.
 */
#include "foundation/DateTime.h"

#include <chrono>
#include <cmath>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

constexpr std::int32_t kUnixDayNumber = kDateDelta + kUnixDateDelta;  // 1970-01-01
constexpr double kFirstDay = 1 - kDateDelta;                          // 0001-01-01
constexpr double kDayAfterLast = kMaxDayNumber - kDateDelta + 1;      // 10000-01-01

std::chrono::year_month_day ToChrono(int year, int month, int day) {
  return std::chrono::year(year) / month / day;
}

// For day -2 and 64,800,000 ms the time is 0.75 and the result -2.75; adding it would give -1.25,
// which is another day.
TDateTime Combine(double days, std::int64_t msecs) {
  const double time = static_cast<double>(msecs) / static_cast<double>(kMSecsPerDay);
  return {days < 0 ? days - time : days + time};
}

}  // namespace

bool IsLeapYear(int year) { return std::chrono::year(year).is_leap(); }

int DaysInMonth(int year, int month) {
  constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  // The 0 makes TryDateToDayNumber refuse a bad month, since it takes no day above this count.
  if (month < 1 || month > 12) return 0;
  return month == 2 && IsLeapYear(year) ? 29 : kDays[month - 1];
}

// Day 1 gives 2, a Monday. The second remainder keeps numbers below zero within 1 to 7 as well: -1
// gives 7.
int DayOfWeek(std::int32_t dayNumber) { return (dayNumber % 7 + 7) % 7 + 1; }

bool TryDateToDayNumber(const TDateParts& date, std::int32_t& dayNumber) {
  if (date.Year < 1 || date.Year > 9999 || date.Day < 1 ||
      date.Day > DaysInMonth(date.Year, date.Month))
    return false;
  const std::chrono::sys_days days = ToChrono(date.Year, date.Month, date.Day);
  dayNumber = static_cast<std::int32_t>(days.time_since_epoch().count()) + kUnixDayNumber;
  return true;
}

std::int32_t DateToDayNumber(const TDateParts& date) {
  std::int32_t dayNumber = 0;
  if (!TryDateToDayNumber(date, dayNumber))
    throw EConvertError(
        Format("%d-%d-%d is not a valid date specification", date.Year, date.Month, date.Day));
  return dayNumber;
}

TDateParts DayNumberToDate(std::int32_t dayNumber) {
  if (dayNumber < 1 || dayNumber > kMaxDayNumber)
    throw EConvertError(Format("%d is not a valid day number", dayNumber));
  const std::chrono::year_month_day date{
      std::chrono::sys_days(std::chrono::days(dayNumber - kUnixDayNumber))};
  return {static_cast<int>(date.year()), static_cast<int>(static_cast<unsigned>(date.month())),
          static_cast<int>(static_cast<unsigned>(date.day()))};
}

TTimeParts MillisecondToTime(std::int32_t millisecond) {
  return {millisecond / 3'600'000, millisecond / 60'000 % 60, millisecond / 1000 % 60,
          millisecond % 1000};
}

bool TryEncodeDate(int year, int month, int day, TDateTime& result) {
  std::int32_t dayNumber = 0;
  if (!TryDateToDayNumber({year, month, day}, dayNumber)) return false;
  result.Days = dayNumber - kDateDelta;
  return true;
}

bool TryEncodeTime(int hour, int minute, int second, int millisecond, TDateTime& result) {
  if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59 ||
      millisecond < 0 || millisecond > 999)
    return false;
  // The largest sum, 86,399,999, fits an int.
  result = Combine(0, ((hour * 60 + minute) * 60 + second) * 1000 + millisecond);
  return true;
}

TDateTime EncodeDate(int year, int month, int day) {
  return {static_cast<double>(DateToDayNumber({year, month, day}) - kDateDelta)};
}

TDateTime EncodeTime(int hour, int minute, int second, int millisecond) {
  TDateTime result;
  if (!TryEncodeTime(hour, minute, second, millisecond, result))
    throw EConvertError(
        Format("%d:%d:%d.%d is not a valid time specification", hour, minute, second, millisecond));
  return result;
}

TDateTime EncodeDateTime(const TDateParts& date, const TTimeParts& time) {
  const double days = EncodeDate(date.Year, date.Month, date.Day).Days;
  const double fraction = EncodeTime(time.Hour, time.Minute, time.Second, time.Millisecond).Days;
  return {days < 0 ? days - fraction : days + fraction};
}

// The lower limit lies a whole day below kFirstDay because -693593.75 is still 18:00 on
// 0001-01-01.
TTimeStamp DateTimeToTimeStamp(TDateTime value) {
  // Written so that NaN fails as well.
  if (!(value.Days > kFirstDay - 1 && value.Days < kDayAfterLast))
    throw EConvertError("Date and time out of range");
  double day = 0;
  // modf cuts toward zero, so -2.75 splits into day -2 and, once the sign is dropped, 0.75.
  const double fraction = std::fabs(std::modf(value.Days, &day));
  TTimeStamp result{
      static_cast<std::int32_t>(day) + kDateDelta,
      static_cast<std::int32_t>(std::lround(fraction * static_cast<double>(kMSecsPerDay)))};
  // Rounding can reach 86,400,000, which is midnight of the next day. The carry keeps Time below a
  // full day.
  if (result.Time == kMSecsPerDay) {
    // The last moment of the last day has no next day to round up to.
    if (result.Date == kMaxDayNumber) return {result.Date, kMSecsPerDay - 1};
    result = {result.Date + 1, 0};
  }
  return result;
}

TDateTime TimeStampToDateTime(const TTimeStamp& value) {
  if (value.Time < 0 || value.Date < 1)
    throw EConvertError(Format("'%d.%d' is not a valid timestamp", value.Date, value.Time));
  return Combine(value.Date - kDateDelta, value.Time);
}

TDateParts DecodeDate(TDateTime value) { return DayNumberToDate(DateTimeToTimeStamp(value).Date); }

TTimeParts DecodeTime(TDateTime value) {
  return MillisecondToTime(DateTimeToTimeStamp(value).Time);
}

// Adds the days and the times of day apart. For -2.75 and 0.5 the fractions make 1.25, one day is
// carried, and day -1 with 0.25 gives -1.25. For 1.25 and -0.5 they make -0.25, floor borrows a
// day, and the result is 0.75.
TDateTime AddToDateTime(TDateTime value, double days) {
  double day = 0, whole = 0;
  double fraction = std::fabs(std::modf(value.Days, &day)) + std::modf(days, &whole);
  day += whole + std::floor(fraction);
  fraction -= std::floor(fraction);
  return {day < 0 ? day - fraction : day + fraction};
}

TDateTime AddToDateTimeBounded(TDateTime value, double days) {
  constexpr double kLowest = -693593.99999999;
  // fmax answers the bound for a NaN sum too. There is no upper bound here.
  return {std::fmax(AddToDateTime(value, days).Days, kLowest)};
}

TDateTime EncodeNthWeekday(int year, int month, int weekday, int week, const TTimeParts& time) {
  const bool last = week >= 5;
  // Starts from the last or the first day of the month; a month outside 1 to 12 throws here.
  std::int32_t day = DateToDayNumber({year, month, last ? DaysInMonth(year, month) : 1});
  const int distance = weekday - (DayOfWeek(day) - 1);
  // The last Sunday of October 2024: the 31st is a Thursday, distance is -4, and 11 % 7 goes back
  // 4 days to the 27th. The second Sunday of March 2024: the 1st is a Friday, distance is -5, and
  // 2 + 7 days lead to the 10th.
  if (last)
    day -= (7 - distance) % 7;
  else
    day += (distance + 7) % 7 + 7 * (week - 1);
  return EncodeDateTime(DayNumberToDate(day), time);
}

}  // namespace vornask
