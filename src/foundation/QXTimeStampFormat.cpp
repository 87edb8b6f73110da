// The format language of time stamps. Letters count in either case, and a run of one letter is one
// item:
//   y yy         year, two digits           h hh       hour; 12-hour clock with an am/pm item
//   yyy yyyy     year, four digits          n nn       minute; so is m mm after an hour
//   m mm         month                      s ss       second
//   mmm mmmm     month name                 z to zzzzzzz   that many digits of the fraction
//   d dd         day                        am/pm a/p ampm  half of the day
//   ddd dddd aaa aaaa  weekday name         / :        the separators of the settings
//   ddddd dddddd short, long date           t tt       short, long time
//   c            short date and, unless it is midnight, long time
//   "..." '...'  the text as it is, like any other character
#include <algorithm>
#include <array>
#include <charconv>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

bool StartsWithText(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && SameTextAscii(text.substr(0, start.size()), start);
}

bool IsHalfDayItem(std::string_view format) {
  return StartsWithText(format, "am/pm") || StartsWithText(format, "a/p") ||
         StartsWithText(format, "ampm");
}

std::size_t RunLength(std::string_view format) {
  std::size_t length = 1;
  while (length < format.size() && LowerAscii(format[length]) == LowerAscii(format[0])) ++length;
  return length;
}

// The quoted text at the start of the format with its quotes; up to the end when it isn't closed.
std::string_view QuotedPart(std::string_view format) {
  const std::size_t end = format.find(format[0], 1);
  return format.substr(0, end == format.npos ? end : end + 1);
}

// Whether the first "a" behind an hour, outside quotes and before the next hour, is an am/pm item.
bool HalfDayFollows(std::string_view format) {
  while (!format.empty() && LowerAscii(format[0]) != 'h') {
    if (LowerAscii(format[0]) == 'a') return IsHalfDayItem(format);
    const bool quoted = format[0] == '"' || format[0] == '\'';
    format.remove_prefix(quoted ? QuotedPart(format).size() : 1);
  }
  return false;
}

class TTimeStampWriter {
 public:
  TTimeStampWriter(std::string& out, const TSQLTimeStamp& value, const TFormatSettings& settings,
                   bool nested)
      : out_(out), value_(value), settings_(settings), nested_(nested) {}

  void Write(std::string_view format) {
    while (!format.empty()) format.remove_prefix(WriteItem(format));
  }

 private:
  // Each of these writes the item at the start of the format and answers its length there.
  std::size_t WriteItem(std::string_view format) {
    const char c = format[0];
    if (c == '"' || c == '\'') return WriteQuoted(format);
    if (!IsAsciiLetter(c)) {
      if (c == '/')
        WriteSeparator(settings_.DateSeparator);
      else if (c == ':')
        WriteSeparator(settings_.TimeSeparator);
      else
        out_ += c;
      return 1;
    }
    const bool afterHour = afterHour_;
    afterHour_ = LowerAscii(c) == 'h';
    if (LowerAscii(c) == 'a') return WriteHalfDay(format);
    const std::size_t length = RunLength(format);
    switch (LowerAscii(c)) {
      case 'c':
        WriteDefault();
        break;
      case 'd':
        WriteDay(length);
        break;
      case 'h':
        WriteHour(length, format.substr(length));
        break;
      case 'm':
        afterHour ? WriteNumber(value_.Minute, length) : WriteMonth(length);
        break;
      case 'n':
        WriteNumber(value_.Minute, length);
        break;
      case 's':
        WriteNumber(value_.Second, length);
        break;
      case 't':
        WriteNested(length == 1 ? settings_.ShortTimeFormat : settings_.LongTimeFormat);
        break;
      case 'y':
        length <= 2 ? WriteDigits(value_.Year % 100u, 2) : WriteDigits(value_.Year, 4);
        break;
      case 'z':
        WriteFraction(length);
        break;
      default:
        out_ += format.substr(0, length);
    }
    return length;
  }

  std::size_t WriteQuoted(std::string_view format) {
    const std::string_view part = QuotedPart(format);
    const bool closed = part.size() > 1 && part.back() == part.front();
    out_ += part.substr(1, part.size() - (closed ? 2 : 1));
    return part.size();
  }

  std::size_t WriteHalfDay(std::string_view format) {
    const bool afternoon = value_.Hour > 11;
    if (IsHalfDayItem(format)) halfDay_ = true;
    if (StartsWithText(format, "am/pm")) {
      out_ += format.substr(afternoon ? 3 : 0, 2);
      return 5;
    }
    if (StartsWithText(format, "a/p")) {
      out_ += format[afternoon ? 2 : 0];
      return 3;
    }
    if (StartsWithText(format, "ampm")) {
      out_ += afternoon ? settings_.TimePMString : settings_.TimeAMString;
      return 4;
    }
    if (StartsWithText(format, "aaaa")) {
      out_ += settings_.LongDayNames[Weekday()];
      return 4;
    }
    if (StartsWithText(format, "aaa")) {
      out_ += settings_.ShortDayNames[Weekday()];
      return 3;
    }
    out_ += format[0];
    return 1;
  }

  void WriteDefault() {
    WriteNested(settings_.ShortDateFormat);
    if (nested_ || !(value_.Hour || value_.Minute || value_.Second || value_.Fractions)) return;
    out_ += ' ';
    WriteNested(settings_.LongTimeFormat);
  }

  void WriteDay(std::size_t length) {
    if (length <= 2)
      WriteNumber(value_.Day, length);
    else if (length <= 4)
      out_ += (length == 3 ? settings_.ShortDayNames : settings_.LongDayNames)[Weekday()];
    else
      WriteNested(length == 5 ? settings_.ShortDateFormat : settings_.LongDateFormat);
  }

  void WriteMonth(std::size_t length) {
    if (length <= 2) return WriteNumber(value_.Month, length);
    DayNumber();  // throws unless there is such a month
    out_ += (length == 3 ? settings_.ShortMonthNames
                         : settings_.LongMonthNames)[std::size_t{value_.Month} - 1];
  }

  void WriteHour(std::size_t length, std::string_view rest) {
    unsigned hour = value_.Hour;
    if (halfDay_ || HalfDayFollows(rest)) {
      if (hour == 0) hour = 12;
      if (hour > 12) hour -= 12;
    }
    WriteNumber(hour, length);
  }

  void WriteFraction(std::size_t length) {
    const std::size_t start = out_.size();
    WriteDigits(value_.Fractions, 6);
    out_ += '0';
    out_.resize(start + std::min<std::size_t>(length, 7));
  }

  // The settings' own formats are written by the same rules, but only once.
  void WriteNested(std::string_view format) {
    if (!nested_) TTimeStampWriter(out_, value_, settings_, true).Write(format);
  }

  void WriteSeparator(char separator) {
    if (separator != '\0') out_ += separator;
  }

  void WriteNumber(unsigned number, std::size_t width) {
    WriteDigits(number, std::min<std::size_t>(width, 2));
  }

  void WriteDigits(unsigned number, std::size_t width) {
    std::array<char, 16> text{};
    const char* end = std::to_chars(text.data(), text.data() + text.size(), number).ptr;
    const auto length = static_cast<std::size_t>(end - text.data());
    if (length < width) out_.append(width - length, '0');
    out_.append(text.data(), length);
  }

  std::int32_t DayNumber() const {
    return DateToDayNumber({value_.Year, value_.Month, value_.Day});
  }
  std::size_t Weekday() const { return static_cast<std::size_t>(DayOfWeek(DayNumber())) - 1; }

  std::string& out_;
  const TSQLTimeStamp& value_;
  const TFormatSettings& settings_;
  const bool nested_;
  bool afterHour_ = false;  // the last letter item was an hour
  bool halfDay_ = false;    // an am/pm item came by
};

}  // namespace

std::string SQLTimeStampToStr(std::string_view format, const TSQLTimeStamp& value,
                              const TFormatSettings& settings) {
  std::string text;
  TTimeStampWriter(text, value, settings, false).Write(format.empty() ? "c" : format);
  return text;
}

}  // namespace vornask
