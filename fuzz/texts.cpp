// Reads the input as a date, a number, a mask and bytes of every charset. A moment or number that
// was understood must come out the same when it is written and read once more.
#include <cstdlib>

#include "foundation/Bcd.h"
#include "foundation/Charsets.h"
#include "foundation/Mask.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/RfcDate.h"

using namespace vornask;

namespace {

void Check(bool isRight) {
  if (!isRight) std::abort();
}

void ReadDate(const std::string& text) {
  std::string zone = text;
  TDateTime date;
  if (TryParseDateText(zone, date) && date.Days > 0)
    Check(Rfc1123StrToDateTime(DateTimeToRfc1123Str(date)) == date);
  Rfc1123StrToLocalDateTime(text);
}

void ReadTimeStamp(std::string_view text) {
  TSQLTimeStampOffset withOffset;
  TryStrToSQLTimeStampOffset(text, withOffset);
  TSQLTimeStamp value, again;
  if (!TryStrToSQLTimeStamp(text, value)) return;
  Check(IsValidSQLTimeStamp(value));
  const std::string written = SQLTimeStampToStr("yyyy-mm-dd hh:nn:ss", value);
  Check(TryStrToSQLTimeStamp(written, again));
  again.Fractions = value.Fractions;
  Check(again == value);
}

void ReadNumber(std::string_view text) {
  TBcd value, again;
  if (TryStrToBcd(text, value))
    Check(TryStrToBcd(BcdToStr(value), again) && CompareBcd(value, again) == 0);
}

// The first line is the mask or the charset's name, the rest the text.
void ReadInTwoParts(std::string_view input) {
  const std::size_t end = std::min(input.find('\n'), input.size());
  const std::string_view first = input.substr(0, end);
  const std::string_view rest = input.substr(std::min(end + 1, input.size()));
  try {
    TVlMask(first).Matches(rest);
  } catch (const Exception&) {
  }
  const Encoding& encoding = GetEncodingByName(first);
  try {
    encoding.GetAnsiBytes(encoding.GetString(AsBytes(rest)));
  } catch (const EEncodingError&) {  // this machine lacks the charset
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string text(data, data + size);
  ReadDate(text);
  ReadTimeStamp(text);
  ReadNumber(text);
  ReadInTwoParts(text);
  return 0;
}
