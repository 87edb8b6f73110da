#include "engine/bridge/AdoNetValues.h"

#include <algorithm>

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

constexpr std::int64_t kTicksPerMicrosecond = 10;
constexpr std::int64_t kTicksPerMillisecond = 10'000;
constexpr std::int64_t kTicksPerSecond = 10'000'000;
constexpr std::int64_t kTicksPerDay = 86400 * kTicksPerSecond;

// Counts days from 0, unlike a day number.
std::int64_t DayOf(std::int64_t ticks) {
  if (ticks < 0 || ticks >= kMaxDayNumber * kTicksPerDay) [[unlikely]]
    throw EConvertError("Date and time out of range");
  return ticks / kTicksPerDay;
}

}  // namespace

TDateTime TicksToDateTime(std::int64_t ticks) {
  const std::int64_t dayStart = (DayOf(ticks) + 1 - kDateDelta) * kTicksPerDay;
  // Whole milliseconds, so that the last moment of a day doesn't read as the next one.
  const std::int64_t time = ticks % kTicksPerDay / kTicksPerMillisecond * kTicksPerMillisecond;
  // Rounded only once: a double can't hold so many ticks.
  const auto days = static_cast<long double>(dayStart < 0 ? dayStart - time : dayStart + time) /
                    static_cast<long double>(kTicksPerDay);
  return {static_cast<double>(days)};
}

std::int64_t DateTimeToTicks(TDateTime value) {
  const TTimeStamp moment = DateTimeToTimeStamp(value);
  return (moment.Date - 1) * kTicksPerDay + moment.Time * kTicksPerMillisecond;
}

TSQLTimeStamp TicksToSQLTimeStamp(std::int64_t ticks) {
  const TDateParts date = DayNumberToDate(static_cast<std::int32_t>(DayOf(ticks)) + 1);
  const std::int64_t time = ticks % kTicksPerDay;
  const auto seconds = static_cast<std::int32_t>(time / kTicksPerSecond);
  const auto field = [](int number) { return static_cast<std::uint16_t>(number); };
  return {field(date.Year),
          field(date.Month),
          field(date.Day),
          field(seconds / 3600),
          field(seconds / 60 % 60),
          field(seconds % 60),
          static_cast<std::uint32_t>(time % kTicksPerSecond / kTicksPerMicrosecond)};
}

std::int64_t SQLTimeStampToTicks(const TSQLTimeStamp& value) {
  CheckSQLTimeStamp(value);
  std::int32_t day = kDateDelta;  // of a time without a date
  TryDateToDayNumber({value.Year, value.Month, value.Day}, day);
  const std::int64_t seconds = (value.Hour * 60 + value.Minute) * 60 + value.Second;
  return (day - 1) * kTicksPerDay + seconds * kTicksPerSecond +
         value.Fractions * kTicksPerMicrosecond;
}

TBcd DecimalTextToBcd(std::string text) {
  std::ranges::replace(text, ',', '.');
  return StrToBcd(text);
}

}  // namespace vornask
