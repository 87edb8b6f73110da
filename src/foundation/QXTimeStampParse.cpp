// Reading dates and times of day from text.
#include <algorithm>
#include <array>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

// Takes a text apart from its front; what doesn't fit is left in place and answered with false.
class TReader {
 public:
  // The reader keeps only a view, so the text must outlive it. Copying a reader gives a second,
  // independent position, which ReadTimeStamp uses for a trial read.
  explicit TReader(std::string_view text) : rest_(text) {}

  bool AtEnd() const { return rest_.empty(); }
  // Gives '\0' at the end, so callers can test for a letter or a digit without asking AtEnd first.
  char Peek() const { return rest_.empty() ? '\0' : rest_.front(); }
  void SkipBlanks() {
    while (Peek() == ' ' || Peek() == '\t') rest_.remove_prefix(1);
  }
  bool Take(char c) {
    if (rest_.empty() || rest_.front() != c) return false;
    rest_.remove_prefix(1);
    return true;
  }
  bool TakeText(std::string_view text) {
    // An empty text would match anywhere, so it is refused: settings with an empty AM or PM string
    // never find that marker.
    if (text.empty() || !SameTextAscii(rest_.substr(0, text.size()), text)) return false;
    rest_.remove_prefix(text.size());
    return true;
  }
  template <class Predicate>
  std::string_view TakeWhile(Predicate matches) {
    const auto end = std::find_if_not(rest_.begin(), rest_.end(), matches);
    const std::string_view taken = rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
    rest_.remove_prefix(taken.size());
    return taken;
  }
  // A number of one to four digits: no date or time has a longer one.
  bool TakeNumber(std::uint16_t& number, std::size_t* length = nullptr) {
    // The whole run of digits is taken before its length is judged, so "12345" is refused rather
    // than read as 1234 with a 5 left over.
    const std::string_view digits = TakeWhile(IsDigit);
    if (digits.empty() || digits.size() > 4) return false;
    unsigned value = 0;
    for (const char digit : digits) value = value * 10 + static_cast<unsigned>(digit - '0');
    number = static_cast<std::uint16_t>(value);
    if (length) *length = digits.size();
    return true;
  }

 private:
  std::string_view rest_;
};

// The order of "y", "m" and "d" in a date format; what it doesn't name follows at the end.
std::array<char, 3> DateOrder(std::string_view format) {
  std::string order;
  // The appended "ymd" makes sure that all three letters turn up, so the three indexes below
  // exist. "dd/mm/yyyy" gives d, m, y, and "mm" alone gives m, y, d.
  for (const char c : LowerAscii(format) + "ymd")
    if ((c == 'y' || c == 'm' || c == 'd') && order.find(c) == order.npos) order += c;
  return {order[0], order[1], order[2]};
}

// The month whose long or short name the text is, or 0.
std::uint16_t MonthOf(std::string_view name, const TFormatSettings& settings) {
  for (std::uint16_t month = 1; month <= 12; ++month)
    if (SameTextAscii(name, settings.LongMonthNames[month - 1u]) ||
        SameTextAscii(name, settings.ShortMonthNames[month - 1u]))
      return month;
  return 0;
}

// A year of two digits is one of the hundred that began 50 years ago.
bool ReadYear(TReader& reader, std::uint16_t& year) {
  std::size_t length = 0;
  if (!reader.TakeNumber(year, &length)) return false;
  // Three or four digits are taken as written, so "0024" is the year 24.
  if (length > 2) return true;
  const int first = DecodeDate(Now()).Year - 50;
  // Adding 100 keeps the left side of the outer % from going negative. If the current year is
  // 2024, first is 1974: 74 gives 1974, 30 gives 1974 + 56 = 2030 and 73 gives 1974 + 99 = 2073.
  year = static_cast<std::uint16_t>(first + (year + 100 - first % 100) % 100);
  return true;
}

bool ReadMonth(TReader& reader, const TFormatSettings& settings, std::uint16_t& month) {
  // A number isn't held against 1 to 12 here; ReadDate judges the date as a whole.
  if (!IsAsciiLetter(reader.Peek())) return reader.TakeNumber(month);
  month = MonthOf(reader.TakeWhile(IsAsciiLetter), settings);
  return month != 0;
}

bool ReadDate(TReader& reader, const TFormatSettings& settings, TSQLTimeStamp& value) {
  bool first = true;
  for (const char field : DateOrder(settings.ShortDateFormat)) {
    if (!first && !reader.Take(settings.DateSeparator)) return false;
    first = false;
    const bool read = field == 'y'   ? ReadYear(reader, value.Year)
                      : field == 'm' ? ReadMonth(reader, settings, value.Month)
                                     : reader.TakeNumber(value.Day);
    if (!read) return false;
  }
  // The day number itself isn't used: the call only tells whether the three fields make a date.
  std::int32_t day = 0;
  return TryDateToDayNumber({value.Year, value.Month, value.Day}, day);
}

bool ReadFraction(TReader& reader, std::uint32_t& microseconds) {
  const std::string_view digits = reader.TakeWhile(IsDigit);
  microseconds = 0;
  // Exactly six places are filled: "5" becomes 500000, and "1234567" becomes 123456, cut and not
  // rounded.
  for (std::size_t i = 0; i < 6; ++i)
    microseconds =
        microseconds * 10 + (i < digits.size() ? static_cast<std::uint32_t>(digits[i] - '0') : 0);
  return !digits.empty();
}

// "AM" or "PM", if there is one, turns the hour into one of the whole day.
bool ReadHalfDay(TReader& reader, const TFormatSettings& settings, std::uint16_t& hour) {
  reader.SkipBlanks();
  const bool morning = reader.TakeText(settings.TimeAMString);
  // No marker means a 24-hour clock: the hour stays as read, and ReadTime checks its range.
  if (!morning && !reader.TakeText(settings.TimePMString)) return true;
  if (hour < 1 || hour > 12) return false;
  // 12 AM gives 0, 12 PM gives 12 and 3 PM gives 15.
  hour = static_cast<std::uint16_t>(hour % 12 + (morning ? 0 : 12));
  return true;
}

// Hour and minute are required, second and fraction are not. Fields are written as they are read,
// so a failure can leave some of them filled, and callers must reset the record.
bool ReadTime(TReader& reader, const TFormatSettings& settings, TSQLTimeStamp& value) {
  if (!reader.TakeNumber(value.Hour) || !reader.Take(settings.TimeSeparator) ||
      !reader.TakeNumber(value.Minute))
    return false;
  if (reader.Take(settings.TimeSeparator)) {
    if (!reader.TakeNumber(value.Second)) return false;
    if (reader.Take(settings.DecimalSeparator) && !ReadFraction(reader, value.Fractions))
      return false;
  }
  // ReadHalfDay has to run first, because it may still change the hour that is checked next.
  return ReadHalfDay(reader, settings, value.Hour) && value.Hour <= 23 && value.Minute <= 59 &&
         value.Second <= 59;
}

// A date, a time of day, or a date and a time.
bool ReadTimeStamp(TReader& reader, const TFormatSettings& settings, TSQLTimeStamp& value) {
  value = NullSQLTimeStamp;
  reader.SkipBlanks();
  // The time is tried on a copy, so that a failure leaves the caller's reader at the start of the
  // date.
  TReader timeOnly = reader;
  if (ReadTime(timeOnly, settings, value)) {
    reader = timeOnly;
    // A time alone is put on 30 December 1899, the day 0 of OLE-style date numbers.
    value.Year = 1899;
    value.Month = 12;
    value.Day = 30;
    return true;
  }
  // The failed trial may have left fields behind: for "2024-05-06" it stored 2024 as the hour
  // before it met the hyphen.
  value = NullSQLTimeStamp;
  if (!ReadDate(reader, settings, value)) return false;
  reader.SkipBlanks();
  // Only a digit announces a time. Anything else stays in the reader for the caller, which accepts
  // the end of the text or, in TryStrToSQLTimeStampOffset, a zone offset.
  return !IsDigit(reader.Peek()) || ReadTime(reader, settings, value);
}

// "+02:00", "-5" or nothing, which is +00:00
bool ReadOffset(TReader& reader, int& minutes) {
  minutes = 0;
  reader.SkipBlanks();
  if (reader.AtEnd()) return true;
  const bool west = reader.Take('-');
  if (!west && !reader.Take('+')) return false;
  std::uint16_t hour = 0, minute = 0;
  if (!reader.TakeNumber(hour) || hour > 23) return false;
  if (reader.Take(DefaultFormatSettings.TimeSeparator) &&
      (!reader.TakeNumber(minute) || minute > 59))
    return false;
  // "+05:30" gives 330 and "-5" gives -300. "+0530" never gets here, since 530 is no hour.
  minutes = (hour * 60 + minute) * (west ? -1 : 1);
  return true;
}

bool ReachesEnd(TReader& reader) {
  reader.SkipBlanks();
  return reader.AtEnd();
}

}  // namespace

bool TryStrToSQLTimeStampEx(std::string_view text, TSQLTimeStamp& value,
                            const TFormatSettings& settings) {
  TReader reader(text);
  if (ReadTimeStamp(reader, settings, value) && ReachesEnd(reader)) return true;
  value = NullSQLTimeStamp;
  return false;
}

bool TryStrToSQLTimeStamp(std::string_view text, TSQLTimeStamp& value) {
  // Empty text leaves the value untouched, while any other unreadable text sets it to the null
  // record.
  return !text.empty() && TryStrToSQLTimeStampEx(text, value, DefaultFormatSettings);
}

TSQLTimeStamp StrToSQLTimeStamp(std::string_view text) {
  TSQLTimeStamp value;
  if (!TryStrToSQLTimeStamp(text, value))
    throw EConvertError("Could not parse SQL TimeStamp string");
  return value;
}

bool TryStrToSQLTimeStampOffset(std::string_view text, TSQLTimeStampOffset& value) {
  if (text.empty()) return false;
  TReader reader(text);
  int minutes = 0;
  // ReadTimeStamp resets and fills only the part that is a plain TSQLTimeStamp, so the offset
  // fields need their null values from here.
  value = NullSQLTimeStampOffset;
  if (ReadTimeStamp(reader, DefaultFormatSettings, value) && ReadOffset(reader, minutes) &&
      ReachesEnd(reader)) {
    SetOffsetMinutes(value, minutes);
    if (IsValidSQLTimeStampOffset(value)) return true;
  }
  value = NullSQLTimeStampOffset;
  return false;
}

TSQLTimeStampOffset StrToSQLTimeStampOffset(std::string_view text) {
  TSQLTimeStampOffset value;
  if (!TryStrToSQLTimeStampOffset(text, value))
    throw EConvertError("Could not parse SQL TimeStamp Offset string");
  return value;
}

bool TryStrToDateTime(std::string_view text, TDateTime& value, const TFormatSettings& settings) {
  TSQLTimeStamp timeStamp;
  // On failure the caller's value keeps what it held, unlike in the functions that return records.
  if (!TryStrToSQLTimeStampEx(text, timeStamp, settings)) return false;
  value = SQLTimeStampToDateTime(timeStamp);
  return true;
}

}  // namespace vornask
