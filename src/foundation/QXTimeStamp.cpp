#include "foundation/QXTimeStamp.h"

#include <tuple>

#include "foundation/Exceptions.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

constexpr int kMinutesPerDay = 24 * 60;
constexpr int kMaxOffset = 14 * 60;

TDateParts DateOf(const TSQLTimeStamp& value) { return {value.Year, value.Month, value.Day}; }

bool IsTime(const TSQLTimeStamp& value) {
  return value.Hour <= 23 && value.Minute <= 59 && value.Second <= 59 && value.Fractions <= 999999;
}

// Minutes have a sign of their own only below one hour.
bool IsOffset(const TSQLTimeStampOffset& value, int lowest) {
  const int lowestMinute = value.TimeZoneHour == 0 ? -59 : 0;
  return value.TimeZoneHour >= lowest && value.TimeZoneMinute >= lowestMinute &&
         value.TimeZoneMinute <= 59 && GetOffsetMinutes(value) <= kMaxOffset;
}

TSQLTimeStamp Shift(const TSQLTimeStamp& value, int minutes) {
  if (minutes == 0) return value;
  std::int32_t day = DateToDayNumber(DateOf(value));
  int clock = value.Hour * 60 + value.Minute + minutes;
  for (; clock < 0; clock += kMinutesPerDay) --day;
  for (; clock >= kMinutesPerDay; clock -= kMinutesPerDay) ++day;
  const TDateParts date = DayNumberToDate(day);
  TSQLTimeStamp result = value;
  result.Year = static_cast<std::uint16_t>(date.Year);
  result.Month = static_cast<std::uint16_t>(date.Month);
  result.Day = static_cast<std::uint16_t>(date.Day);
  result.Hour = static_cast<std::uint16_t>(clock / 60);
  result.Minute = static_cast<std::uint16_t>(clock % 60);
  return result;
}

// Orders by the moment. A record without a date comes before all others.
auto Moment(const TSQLTimeStampOffset& value) {
  std::int32_t day = 0;
  TryDateToDayNumber(DateOf(value), day);
  const int clock = value.Hour * 60 + value.Minute - GetOffsetMinutes(value);
  return std::tuple(std::int64_t{day} * kMinutesPerDay + clock, value.Second, value.Fractions);
}

[[noreturn]] void ThrowInvalid() { throw EConvertError("Invalid SQL date/time values"); }

}  // namespace

TSQLTimeStamp DateTimeToSQLTimeStamp(TDateTime value) {
  const TTimeStamp moment = DateTimeToTimeStamp(value);
  const TDateParts date = DayNumberToDate(moment.Date);
  const TTimeParts time = MillisecondToTime(moment.Time);
  const auto field = [](int number) { return static_cast<std::uint16_t>(number); };
  return {field(date.Year),
          field(date.Month),
          field(date.Day),
          field(time.Hour),
          field(time.Minute),
          field(time.Second),
          static_cast<std::uint32_t>(time.Millisecond) * 1000};
}

TDateTime SQLTimeStampToDateTime(const TSQLTimeStamp& value) {
  if (IsSQLTimeStampBlank(value)) return {};
  return EncodeDateTime(DateOf(value), {value.Hour, value.Minute, value.Second,
                                        static_cast<int>(value.Fractions / 1000)});
}

TSQLTimeStampOffset DateTimeToSQLTimeStampOffset(TDateTime value) {
  return WithLocalOffset(DateTimeToSQLTimeStamp(value));
}

TSQLTimeStampOffset WithLocalOffset(const TSQLTimeStamp& value) {
  TSQLTimeStampOffset result{value};
  SetOffsetMinutes(
      result, GetLocalOffsetMinutes(DateOf(value), {value.Hour, value.Minute, value.Second, 0}));
  return result;
}

TDateTime SQLTimeStampOffsetToDateTime(const TSQLTimeStampOffset& value) {
  return SQLTimeStampToDateTime(value);
}

int GetOffsetMinutes(const TSQLTimeStampOffset& value) {
  const int minutes = value.TimeZoneHour < 0 ? -value.TimeZoneMinute : value.TimeZoneMinute;
  return value.TimeZoneHour * 60 + minutes;
}

void SetOffsetMinutes(TSQLTimeStampOffset& value, int minutes) {
  value.TimeZoneHour = static_cast<std::int16_t>(minutes / 60);
  value.TimeZoneMinute = static_cast<std::int16_t>(minutes % 60);
  if (value.TimeZoneHour < 0)
    value.TimeZoneMinute = static_cast<std::int16_t>(-value.TimeZoneMinute);
}

TSQLTimeStamp SQLTimeStampOffsetToUtc(const TSQLTimeStampOffset& value) {
  return Shift(value, -GetOffsetMinutes(value));
}

TSQLTimeStamp SQLTimeStampOffsetToLocal(const TSQLTimeStampOffset& value) {
  return Shift(value, GetOffsetMinutes(value));
}

std::strong_ordering CompareSQLTimeStampOffset(const TSQLTimeStampOffset& a,
                                               const TSQLTimeStampOffset& b) {
  return Moment(a) <=> Moment(b);
}

bool IsValidSQLTimeStamp(const TSQLTimeStamp& value) {
  std::int32_t day = 0;
  return TryDateToDayNumber(DateOf(value), day) && IsTime(value);
}

bool IsValidSQLTimeStampOffset(const TSQLTimeStampOffset& value) {
  return IsValidSQLTimeStamp(value) && IsOffset(value, -12);
}

void CheckSQLTimeStamp(const TSQLTimeStamp& value) {
  std::int32_t day = 0;
  const bool hasDate = DateOf(value) != TDateParts{};
  if ((hasDate && !TryDateToDayNumber(DateOf(value), day)) || !IsTime(value)) ThrowInvalid();
}

void CheckSQLTimeStampOffset(const TSQLTimeStampOffset& value) {
  CheckSQLTimeStamp(value);
  if (!IsOffset(value, -14) || GetOffsetMinutes(value) < -kMaxOffset) ThrowInvalid();
}

}  // namespace vornask
