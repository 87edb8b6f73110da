/*
 * Trims the padding off field texts and joins a date and a time into one value. The trimming only
 * shortens the view, so the result points into the caller's buffer.
 */
#include "foundation/DataAccessUtils.h"

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

template <class Text>
Text RightTrimmed(Text text) {
  while (!text.empty() && (text.back() == ' ' || text.back() == 0)) text.remove_suffix(1);
  return text;
}

}  // namespace

std::string_view RightTrimBuffer(std::string_view text) { return RightTrimmed(text); }
std::u16string_view RightTrimBuffer(std::u16string_view text) { return RightTrimmed(text); }

// Both parts are checked before the result is touched: on false, value keeps what it held, and the
// throwing EncodeDateTime gets only parts that exist.
bool TryEncodeDateTimeMs(const TDateParts& date, const TTimeParts& time, TDateTime& value) {
  TDateTime part;
  if (!TryEncodeDate(date.Year, date.Month, date.Day, part) ||
      !TryEncodeTime(time.Hour, time.Minute, time.Second, time.Millisecond, part))
    return false;
  value = EncodeDateTime(date, time);
  return true;
}

TDateTime EncodeDateTimeChecked(const TDateParts& date, const TTimeParts& time) {
  TDateTime value;
  if (!TryEncodeDateTimeMs(date, time, value))
    throw EConvertError("Invalid argument to date encode");
  return value;
}

}  // namespace vornask
