/*
 * Brings dates, times and texts into one SQL time stamp and takes them out of it again. The
 * ToMoment overloads are the way in and report bad input by a status, with day zero as the value.
 * DateOf, TimeOf and MomentToText are the way out; the first two don't check the fields, so their
 * moment should have come through ToMoment.
 */
#include "typemap/Moments.h"

#include <algorithm>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

bool IsMidnight(const TSQLTimeStamp& moment) {
  return moment.Hour == 0 && moment.Minute == 0 && moment.Second == 0 && moment.Fractions == 0;
}

bool IsDayZero(const TSQLTimeStamp& moment) {
  return moment.Year == kDayZero.Year && moment.Month == kDayZero.Month &&
         moment.Day == kDayZero.Day;
}

// The format settings with which a text is read by a format like "dd.mm.yyyy hh:nn:ss".
TFormatSettings SettingsOf(const TConvertInfo& info) {
  if (info.Format.empty()) return *info.FormatSettings;
  TFormatSettings settings = *info.FormatSettings;
  // Without a blank, find gives npos, for which substr would throw. Capped to the size, it makes
  // the whole format the date part and leaves the time part empty.
  const std::size_t blank = std::min(info.Format.find(' '), info.Format.size());
  settings.ShortDateFormat = info.Format.substr(0, blank);
  settings.LongTimeFormat = Trim(info.Format.substr(blank));
  settings.DateSeparator = info.Format.find('-') != std::string_view::npos ? '-' : '.';
  settings.DecimalSeparator = '.';
  return settings;
}

}  // namespace

TConverted<TSQLTimeStamp> ToMoment(TDateTime value) {
  try {
    return {DateTimeToSQLTimeStamp(value)};
  } catch (const EConvertError&) {
    return {kDayZero, TConvertStatus::csInvalidDateTimeValue};
  }
}

TConverted<TSQLTimeStamp> ToMoment(const TSQLTimeStamp& value) {
  TSQLTimeStamp moment = value;
  // Only three zeros together count as a missing date. A record with just one or two of them goes
  // to the check below unchanged.
  if (moment.Year == 0 && moment.Month == 0 && moment.Day == 0) {  // a time alone, or nothing
    moment.Year = kDayZero.Year;
    moment.Month = kDayZero.Month;
    moment.Day = kDayZero.Day;
  }
  if (!IsValidSQLTimeStamp(moment)) return {kDayZero, TConvertStatus::csInvalidSQLTimeStampValue};
  return {moment};
}

TConverted<TSQLTimeStamp> ToMoment(const TSQLTimeStampOffset& value) {
  return ToMoment(static_cast<const TSQLTimeStamp&>(value));
}

TConverted<TSQLTimeStamp> ToMoment(std::string_view text, const TConvertInfo& info) {
  TSQLTimeStamp moment;
  const std::string_view trimmed = Trim(text);
  if (trimmed.empty() || !TryStrToSQLTimeStampEx(trimmed, moment, SettingsOf(info)))
    return {kDayZero, TConvertStatus::csInvalidDateTimeValue};
  return {moment};
}

TConverted<TDateTime> DateOf(const TSQLTimeStamp& moment) {
  return {EncodeDate(moment.Year, moment.Month, moment.Day),
          IsMidnight(moment) ? TConvertStatus::csSuccess : TConvertStatus::csDataTruncated};
}

TConverted<TDateTime> TimeOf(const TSQLTimeStamp& moment) {
  // Fractions holds microseconds and EncodeTime takes milliseconds: 123456 becomes 123. The three
  // digits lost here don't show in the status, which tells of the date alone.
  return {EncodeTime(moment.Hour, moment.Minute, moment.Second,
                     static_cast<int>(moment.Fractions / 1000)),
          IsDayZero(moment) ? TConvertStatus::csSuccess : TConvertStatus::csDataTruncated};
}

TConverted<TSQLTimeStampOffset> ToMomentWithOffset(std::string_view text,
                                                   const TConvertInfo& info) {
  TSQLTimeStampOffset value;
  // A zone is looked for only when no format is given. Otherwise, or if that reading fails, the
  // text is read as a plain moment and the offset keeps its default.
  if (info.Format.empty() && TryStrToSQLTimeStampOffset(Trim(text), value)) return {value};
  const auto moment = ToMoment(text, info);
  return {{moment.Value}, moment.Status};
}

std::string OffsetToText(const TSQLTimeStampOffset& value) {
  return ZoneOffsetText(GetOffsetMinutes(value), false).insert(3, ":");
}

std::string MomentToText(const TSQLTimeStamp& moment, TDataType kind, const TConvertInfo& info) {
  // A format that shortening leaves empty counts as none, so the default of the kind takes its
  // place.
  std::string_view format = TrimFormatTail(info.Format, info.TargetLength);
  const bool isDefault = format.empty();
  if (isDefault) format = kind == dkDate ? "ddddd" : kind == dkTime ? "tt" : "c";
  std::string text = SQLTimeStampToStr(format, moment, *info.FormatSettings);
  const bool isTimeStamp = kind == dkSQLTimeStamp || kind == dkSQLTimeStampOffset;
  if (isTimeStamp && format == "c" && IsMidnight(moment))  // which "c" leaves out
    text += " " + SQLTimeStampToStr("tt", moment, *info.FormatSettings);

  // The added million keeps the leading zeros: 4500 becomes 1004500 and then "004500". With a
  // SourceScale of 3, ".004" is written; a scale above 6 still gives six digits.
  const std::string digits = std::to_string(1'000'000 + moment.Fractions % 1'000'000).substr(1);
  const char last = format.back();
  if (isTimeStamp && info.SourceScale > 0) {
    if (last == 'c' || last == 's' || last == 'S')
      text += "." + digits.substr(0, static_cast<std::size_t>(info.SourceScale));
  } else if (isDefault && kind != dkDate && moment.Fractions != 0 &&
             (info.TargetLength < 0 ||
              std::cmp_less(text.size() + digits.size(), info.TargetLength))) {
    // The strict comparison leaves room for the point: "10:00:00" has 8 characters and gets its
    // fraction only from a TargetLength of 15 on. If it doesn't fit, the fraction is left out
    // without a report.
    text += "." + digits;  // as Python writes it
  }
  return text;
}

// The length of the format stands in for that of the text it writes. For a length of 8,
// "hh:nn:ss.zzz" loses its three z and then the bare point; for 10 it becomes "hh:nn:ss.z". A
// half-day mark goes first, and nothing more is cut after it. The result is a view into the format
// passed in, which must outlive it.
std::string_view TrimFormatTail(std::string_view format, std::int32_t length) {
  if (length < 0 || std::cmp_less_equal(format.size(), length)) return format;
  for (const std::string_view mark : {"AM/PM", "AMPM", "A/P"})
    if (format.size() > mark.size() && format.ends_with(mark))
      return Trim(format.substr(0, format.size() - mark.size()));
  while (std::cmp_greater(format.size(), length) && format.ends_with('z')) format.remove_suffix(1);
  if (format.ends_with('.')) format.remove_suffix(1);
  return Trim(format);
}

}  // namespace vornask
