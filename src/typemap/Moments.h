// Rules between dates, times and their text. All five kinds of date and time meet as an SQL time
// stamp: a date is its midnight, a time of day belongs to 1899-12-30.
#pragma once

#include <string>
#include <string_view>

#include "typemap/Converted.h"
#include "typemap/DataTypes.h"

namespace vornask {

// What stands for a value that is no date or time.
constexpr TSQLTimeStamp kDayZero{1899, 12, 30, 0, 0, 0, 0};

TConverted<TSQLTimeStamp> ToMoment(TDateTime value);
// Checks the fields; the blank record is day zero.
TConverted<TSQLTimeStamp> ToMoment(const TSQLTimeStamp& value);
TConverted<TSQLTimeStamp> ToMoment(const TSQLTimeStampOffset& value);  // by its own clock
// Reads the text by Format or, without one, by the format settings.
TConverted<TSQLTimeStamp> ToMoment(std::string_view text, const TConvertInfo& info);

// The date or the time of day alone; csDataTruncated when that loses the other.
TConverted<TDateTime> DateOf(const TSQLTimeStamp& moment);
TConverted<TDateTime> TimeOf(const TSQLTimeStamp& moment);

// Text with the zone's offset at its end, as in "2024-01-02 10:00:00 +05:30".
TConverted<TSQLTimeStampOffset> ToMomentWithOffset(std::string_view text, const TConvertInfo& info);
std::string OffsetToText(const TSQLTimeStampOffset& value);  // +05:30

// By Format, shortened to what fits TargetLength, or by the default format of the kind. Where the
// text ends in seconds, SourceScale digits of their fraction follow.
std::string MomentToText(const TSQLTimeStamp& moment, TDataType kind, const TConvertInfo& info);

// The format without the part that would write beyond `length` characters: a half-day mark at its
// end, else digits of the fraction.
std::string_view TrimFormatTail(std::string_view format, std::int32_t length);

}  // namespace vornask
