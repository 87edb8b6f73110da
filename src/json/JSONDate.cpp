/*
 * Converts between milliseconds since 1970, TDateTime and text. Milliseconds become a day number
 * and a time of day before they become a TDateTime; text is parsed with its zone, brought to UTC
 * and then counted in milliseconds. The JSON form is first pressed into the plain layout and then
 * takes the same path. Moments outside the calendar give an exception, an empty text or nothing,
 * depending on the function.
 */
#include "json/JSONDate.h"

#include <algorithm>
#include <cstddef>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr std::int64_t kFirstDay = 1, kUnixDay = kDateDelta + kUnixDateDelta;

bool HasDateTime(std::int64_t milliseconds) {
  // The upper end is the first millisecond behind the last day and doesn't belong to the range.
  return milliseconds >= (kFirstDay - kUnixDay) * kMSecsPerDay &&
         milliseconds < (kMaxDayNumber + 1 - kUnixDay) * kMSecsPerDay;
}

std::string FormatDateTime(std::string_view format, TDateTime value) {
  return SQLTimeStampToStr(format, DateTimeToSQLTimeStamp(value));
}

}  // namespace

TDateTime MillisecondsToDateTime(std::int64_t milliseconds) {
  if (!HasDateTime(milliseconds)) throw EConvertError("Date and time out of range");
  // Counted from day 0 the sum isn't negative, so division needn't round down: -1 becomes the day
  // before kUnixDay and 86399999 milliseconds.
  const std::int64_t sinceFirstDay = milliseconds + kUnixDay * kMSecsPerDay;
  return TimeStampToDateTime({static_cast<std::int32_t>(sinceFirstDay / kMSecsPerDay),
                              static_cast<std::int32_t>(sinceFirstDay % kMSecsPerDay)});
}

std::int64_t DateTimeToMilliseconds(TDateTime value) {
  const TTimeStamp stamp = DateTimeToTimeStamp(value);
  return (stamp.Date - kUnixDay) * kMSecsPerDay + stamp.Time;
}

std::string MillisecondsToIsoText(std::int64_t milliseconds) {
  if (!HasDateTime(milliseconds)) return {};
  return FormatDateTime(R"(yyyy-mm-dd"T"hh:nn:ss.zzz"Z")", MillisecondsToDateTime(milliseconds));
}

std::optional<std::int64_t> TextToMilliseconds(std::string_view text) {
  std::string plain(text);
  constexpr std::size_t kDateLength = 10;
  if (plain.size() > kDateLength && plain[kDateLength] == 'T') plain[kDateLength] = ' ';
  if (plain.ends_with('Z')) plain.pop_back();
  TSQLTimeStampOffset value;
  if (!TryStrToSQLTimeStampOffset(plain, value)) return std::nullopt;
  try {
    return DateTimeToMilliseconds(SQLTimeStampToDateTime(SQLTimeStampOffsetToUtc(value)));
  } catch (const EConvertError&) {  // its zone moves it out of the calendar
    return std::nullopt;
  }
}

std::string DateTimeToJSONText(TDateTime value) {
  return FormatDateTime(R"(yyyy-mm-dd"T"hh:nn:ss".000")", value);
}

std::optional<TDateTime> JSONTextToDateTime(std::string_view text) {
  if (text.empty()) return TDateTime{};
  // The digits count by their places, whatever stands between them.
  constexpr std::string_view kForm = "yyyy-mm-dd hh:nn:ss";
  std::string plain(text.substr(0, kForm.size()));
  // Puts the form's own separators in: 2024/01/31T12.34.56 becomes 2024-01-31 12:34:56. A shorter
  // text stays as it is, and TextToMilliseconds judges it.
  for (std::size_t i = 0; i < kForm.size() && plain.size() == kForm.size(); ++i)
    if (!IsAsciiLetter(kForm[i])) plain[i] = kForm[i];
  const auto milliseconds = TextToMilliseconds(plain);
  if (!milliseconds) return std::nullopt;
  return MillisecondsToDateTime(*milliseconds);
}

}  // namespace vornask
