// Dates as mail and HTTP headers write them: "Sun, 06 Nov 1994 08:49:37 GMT" and its older forms.
#pragma once

#include <string>
#include <string_view>

#include "foundation/DateTime.h"

namespace vornask {

// 1 (Sunday) to 7 and 1 to 12 for a short English name in either case, 0 for none. Months are known
// by some other languages' short names too.
int DayNameIndex(std::string_view name);
int MonthNameIndex(std::string_view name);

// Reads the forms of RFC 822, RFC 850, RFC 1123 and asctime as they are written and leaves in
// `text` what follows, normally the zone. False and day 0 when it can't be read.
bool TryParseDateText(std::string& text, TDateTime& value);

// The date without regard to its zone, or moved from it to the local one; day 0 if unreadable.
TDateTime Rfc1123StrToDateTime(std::string_view text);
TDateTime Rfc1123StrToLocalDateTime(std::string_view text);

// A local time with its zone, "Sun, 6 Nov 1994 08:49:37 +0100", and a time in UTC with "GMT".
std::string DateTimeToRfc822Str(TDateTime local, bool useGmt);
std::string DateTimeToRfc1123Str(TDateTime utc);

}  // namespace vornask
