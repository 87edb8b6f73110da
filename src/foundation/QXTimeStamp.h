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
inline bool IsSQLTimeStampBlank(const TSQLTimeStamp& value) { return value == NullSQLTimeStamp; }
inline bool IsSQLTimeStampOffsetBlank(const TSQLTimeStampOffset& value) {
  return value == NullSQLTimeStampOffset;
}

// To and from a day count, in whole milliseconds. The blank record is day 0; one that is no date
// or time throws EConvertError. The offset is ignored one way and the local one the other.
TSQLTimeStamp DateTimeToSQLTimeStamp(TDateTime value);
TDateTime SQLTimeStampToDateTime(const TSQLTimeStamp& value);
TSQLTimeStampOffset DateTimeToSQLTimeStampOffset(TDateTime value);
TDateTime SQLTimeStampOffsetToDateTime(const TSQLTimeStampOffset& value);
// A moment by the local clock, with the offset that this clock has at that moment.
TSQLTimeStampOffset WithLocalOffset(const TSQLTimeStamp& value);

// The offset in minutes, positive east of Greenwich, and the two fields that hold it.
int GetOffsetMinutes(const TSQLTimeStampOffset& value);
void SetOffsetMinutes(TSQLTimeStampOffset& value, int minutes);

// The value without its offset, moved by it: to UTC, or (from a value in UTC) to local time.
// EConvertError when that leaves the years 1 to 9999.
TSQLTimeStamp SQLTimeStampOffsetToUtc(const TSQLTimeStampOffset& value);
TSQLTimeStamp SQLTimeStampOffsetToLocal(const TSQLTimeStampOffset& value);

inline std::strong_ordering CompareSQLTimeStamp(const TSQLTimeStamp& a, const TSQLTimeStamp& b) {
  return a <=> b;
}
// By the moment: 10:00 +02:00 equals 08:00 +00:00.
std::strong_ordering CompareSQLTimeStampOffset(const TSQLTimeStampOffset& a,
                                               const TSQLTimeStampOffset& b);

// Whether the fields are a date and a time, and an offset from -12:59 to +14:00.
bool IsValidSQLTimeStamp(const TSQLTimeStamp& value);
bool IsValidSQLTimeStampOffset(const TSQLTimeStampOffset& value);

// EConvertError unless the record may be stored. A date alone, a time alone and the blank record
// may; offsets reach from -14:00 to +14:00.
void CheckSQLTimeStamp(const TSQLTimeStamp& value);
void CheckSQLTimeStampOffset(const TSQLTimeStampOffset& value);

// The value in a format like "yyyy-mm-dd hh:nn:ss.zzz"; an empty one means "c", the short date and,
// unless it is midnight, the long time. QXTimeStampFormat.cpp lists the items.
std::string SQLTimeStampToStr(std::string_view format, const TSQLTimeStamp& value,
                              const TFormatSettings& settings = DefaultFormatSettings);

// Reads a date in the order of the short date format, a time of day, or both; a time alone belongs
// to 1899-12-30. Digits beyond microseconds are cut. A text that can't be read gives false and the
// null record (an empty one leaves it alone); the Str forms throw EConvertError.
bool TryStrToSQLTimeStamp(std::string_view text, TSQLTimeStamp& value);
bool TryStrToSQLTimeStampEx(std::string_view text, TSQLTimeStamp& value,
                            const TFormatSettings& settings);
TSQLTimeStamp StrToSQLTimeStamp(std::string_view text);

// The same with an offset behind it, "2021-05-04 10:30:00 +02:00"; without one it is +00:00.
bool TryStrToSQLTimeStampOffset(std::string_view text, TSQLTimeStampOffset& value);
TSQLTimeStampOffset StrToSQLTimeStampOffset(std::string_view text);

// The same text as a day count.
bool TryStrToDateTime(std::string_view text, TDateTime& value,
                      const TFormatSettings& settings = DefaultFormatSettings);

}  // namespace vornask
