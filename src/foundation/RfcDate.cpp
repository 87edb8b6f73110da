/*
 * Reads mail and HTTP dates by cutting a view from the front: day name, day and month, year, then
 * time. What remains, normally the zone, goes back to the caller, and Rfc1123StrToLocalDateTime
 * turns it into an offset. Parts that make no date raise EConvertError inside, which
 * TryParseDateText turns into false. The writing functions go the other way through
 * SQLTimeStampToStr.
 */
#include "foundation/RfcDate.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/FormatSettings.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

// The position in the table is the month less one, and blanks part the names. Accented letters are
// listed in both cases because an ASCII comparison doesn't match É with é.
constexpr std::array<std::string_view, 12> kMonthNames = {"JAN ENO JANV",
                                                          "FEB FBRO FÉV FéV FÉVR FéVR",
                                                          "MAR MZO MRZ MRT MARS",
                                                          "APR AB AVR",
                                                          "MAY MAI MEI MAJ",
                                                          "JUN JUNE JUIN",
                                                          "JUL JULY JUIL JUI",
                                                          "AUG AGTO AVG AOÛ AOû AOÛT AOûT",
                                                          "SEP SEPT SBRE",
                                                          "OCT OBRE OKT",
                                                          "NOV NBRE",
                                                          "DEC DBRE DEZ DÉC DéC"};

// Where char is signed, the bytes of accented letters are negative; without the test against '\0'
// they would be trimmed as blanks.
void TrimLeft(std::string_view& text) {
  while (!text.empty() && text.front() >= '\0' && text.front() <= ' ') text.remove_prefix(1);
}

// The whole text must be digits: "12a", an empty text and a number too large for int all fail. The
// minus is refused first because from_chars would accept it.
bool ReadNumber(std::string_view text, int& number) {
  if (text.starts_with('-')) return false;
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  return error == std::errc{} && stop == end;
}

int NumberOr(std::string_view text, int otherwise) {
  int number = 0;
  return ReadNumber(text, number) ? number : otherwise;
}

// "Sun, ", "Sunday, ", "Sun," or "Sun "
void SkipDayName(std::string_view& text) {
  // Three letters decide, so "Sunday" is known by "Sun", and the cut then runs to the first comma
  // or blank.
  if (DayNameIndex(text.substr(0, 3)) == 0) return;
  text.remove_prefix(std::min(text.find_first_of(", "), text.size()));
  if (text.starts_with(',')) text.remove_prefix(1);
  TrimLeft(text);
}

// The count of digits as written decides: "49" is 2049, "50" is 1950, "103" is 2003, and "0094"
// stays 94.
int FullYear(int year, std::size_t digits) {
  if (digits == 2) return year + (year < 50 ? 2000 : 1900);
  return digits == 3 ? year + 1900 : year;
}

// Cuts the text at "AM" or "PM", and everything behind it too. Within a longer word, as in the zone
// AMST, the letters mean nothing.
char TakeHalfDay(std::string_view& text) {
  // For a marker at the very start, at - 1 wraps to the largest size_t, which the bounds test
  // answers with false.
  const auto isLetterAt = [&](std::size_t at) {
    return at < text.size() && IsAsciiLetter(text[at]);
  };
  for (const std::string_view marker : {"AM", "PM"})
    if (const std::size_t at = text.find(marker);
        at != text.npos && !isLetterAt(at - 1) && !isLetterAt(at + marker.size())) {
      text = text.substr(0, at);
      return marker[0];
    }
  return '\0';
}

// "08:49:37", where a fraction may follow, or "08.49.37"
TTimeParts ReadTime(std::string_view text, char halfDay) {
  // Dots part the fields only where there is no colon; otherwise the first dot begins a fraction,
  // which is dropped. Missing or unreadable fields count as 0.
  const char separator = text.find(':') != text.npos ? ':' : '.';
  if (separator == ':') text = text.substr(0, text.find('.'));
  TTimeParts time;
  time.Hour = NumberOr(TakePart(text, separator), 0);
  time.Minute = NumberOr(TakePart(text, separator), 0);
  time.Second = NumberOr(TakePart(text, separator), 0);
  if (halfDay == 'A' && time.Hour == 12) time.Hour = 0;
  if (halfDay == 'P' && time.Hour < 12) time.Hour += 12;
  return time;
}

// "06 Nov", "Nov 6" or "06-Nov"
void TakeDayAndMonth(std::string_view& text, TDateParts& date) {
  const std::size_t hyphen = text.find('-');
  // A hyphen counts only within the first word. In "06 Nov 1994 08:49:37 -0500" it belongs to the
  // zone.
  const bool hyphened = hyphen != text.npos && hyphen > 0 && hyphen < text.find(' ');
  const char separator = hyphened ? '-' : ' ';
  std::string_view day = TakePart(text, separator);
  // asctime pads a one-digit day with a second blank, as in "Nov  6".
  TrimLeft(text);
  std::string_view month = TakePart(text, separator);
  if (MonthNameIndex(day) != 0) std::swap(day, month);
  date.Day = NumberOr(day, 1);
  date.Month = MonthNameIndex(month);
}

bool ParseDateText(std::string& text, TDateTime& value) {
  std::string_view rest = Trim(text);
  if (rest.empty()) return false;
  SkipDayName(rest);
  TDateParts date;
  TakeDayAndMonth(rest, date);
  TrimLeft(rest);
  std::string_view year = TakePart(rest, ' ');
  // Declared out here because rest may point into it until the end of the function.
  std::string timeFirst;
  // In asctime's "Nov 6 08:49:37 1994" the time stands before the year. It is set aside, the year
  // is read from the next word, and the time is put back in front of the rest.
  if (!ReadNumber(year, date.Year)) {
    timeFirst = year;
    TrimLeft(rest);
    year = TakePart(rest, ' ');
    if (!ReadNumber(year, date.Year)) return false;
    timeFirst.append(" ").append(rest);
    rest = Trim(timeFirst);
  }
  date.Year = FullYear(date.Year, year.size());
  TrimLeft(rest);

  const char halfDay = TakeHalfDay(rest);
  TTimeParts time;
  // A word without colon or dot, such as "GMT", is no time: it stays in the rest, and the time is
  // midnight.
  if (rest.substr(0, rest.find(' ')).find_first_of(":.") != rest.npos)
    time = ReadTime(TakePart(rest, ' '), halfDay);
  value = EncodeDateTime(date, time);
  TrimLeft(rest);
  // rest may be a view into text itself, so it is copied before text is overwritten. Until here
  // text is unchanged, so a failure leaves it whole.
  text = std::string(rest);
  return true;
}

}  // namespace

int DayNameIndex(std::string_view name) {
  const auto& days = DefaultFormatSettings.ShortDayNames;
  for (std::size_t i = 0; i < days.size(); ++i)
    if (SameTextAscii(days[i], name)) return static_cast<int>(i) + 1;
  return 0;
}

int MonthNameIndex(std::string_view name) {
  if (name.empty()) return 0;
  for (std::size_t i = 0; i < kMonthNames.size(); ++i)
    for (std::string_view names = kMonthNames[i]; !names.empty();)
      if (SameTextAscii(TakePart(names, ' '), name)) return static_cast<int>(i) + 1;
  return 0;
}

bool TryParseDateText(std::string& text, TDateTime& value) {
  value = {};
  try {
    return ParseDateText(text, value);
  } catch (const EConvertError&) {
    return false;
  }
}

TDateTime Rfc1123StrToDateTime(std::string_view text) {
  std::string rest(text);
  TDateTime value;
  // The result can be ignored, since a failure leaves the value at day 0.
  TryParseDateText(rest, value);
  return value;
}

TDateTime Rfc1123StrToLocalDateTime(std::string_view text) {
  std::string rest(text);
  TDateTime value;
  if (!TryParseDateText(rest, value)) return {};
  // The zone's offset is taken off to reach UTC: 08:49:37 +0100 becomes 07:49:37, which is then
  // moved to local time.
  return UtcToLocalDateTime(AddToDateTime(value, -ZoneTextToOffset(rest)));
}

std::string DateTimeToRfc822Str(TDateTime local, bool useGmt) {
  // The offset is the one in force at the given date and time, not the present one.
  return SQLTimeStampToStr("ddd, d mmm yyyy hh:nn:ss ", DateTimeToSQLTimeStamp(local)) +
         ZoneOffsetText(GetLocalOffsetMinutes(DecodeDate(local), DecodeTime(local)), useGmt);
}

std::string DateTimeToRfc1123Str(TDateTime utc) {
  // Nothing is converted here: the caller must pass UTC, and the quotes keep GMT as literal text.
  return SQLTimeStampToStr("ddd, dd mmm yyyy hh:nn:ss 'GMT'", DateTimeToSQLTimeStamp(utc));
}

}  // namespace vornask
