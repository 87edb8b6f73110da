// The local offset from UTC, zone names and offsets as they stand in dates of mail and HTTP
// headers.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

#include "foundation/DateTime.h"

namespace vornask {

// The local zone's offset from UTC at this moment, positive east of Greenwich.
int GetUtcOffsetSeconds();
int GetTimeZoneBiasMinutes();
double GetTimeZoneBiasDays();
// The offset at another moment, summer time included. Local times that come twice have today's.
int GetUtcOffsetSeconds(std::time_t moment);
int GetLocalOffsetMinutes(const TDateParts& date, const TTimeParts& time);
TDateTime UtcToLocalDateTime(TDateTime utc);
TDateTime LocalToUtcDateTime(TDateTime local);

TDateTime UtcNow();
TDateTime Now();  // by the local clock

// Seconds since 1970-01-01: in UTC, and of the local clock as the 32 bits of older protocols.
std::int64_t GetUtcUnixTime();
std::int32_t GetLocalUnixTime();

std::string TwoDigitStr(int number);  // 5 is "05"
// "+0530", or "GMT" for 0 if wanted.
std::string ZoneOffsetText(int minutes, bool useGmt);
// The offset of a zone name in either case as such a text, "-0000" for an unknown one.
std::string ZoneAbbreviationToOffsetText(std::string_view abbreviation);
// In days: of "+01:30", "+0130", "+01" or a zone name at the start of the text; 0 if unusable.
double ZoneTextToOffset(std::string_view text);

}  // namespace vornask
