// Moments as BSON counts them, in milliseconds since 1970 in UTC, and their text forms.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/DateTime.h"

namespace vornask {

// EConvertError outside the years 1 to 9999, which a date-time can't hold.
TDateTime MillisecondsToDateTime(std::int64_t milliseconds);
std::int64_t DateTimeToMilliseconds(TDateTime value);

// 2024-01-31T12:34:56.789Z; empty outside those years.
std::string MillisecondsToIsoText(std::int64_t milliseconds);
// Such a text, also with a blank for the "T", with another zone or without one (then it is UTC).
std::optional<std::int64_t> TextToMilliseconds(std::string_view text);

// The form in which objects are exchanged: 2024-01-31T12:34:56.000, without fraction and zone. What
// stands behind the seconds isn't read, and an empty text is day 0.
std::string DateTimeToJSONText(TDateTime value);
std::optional<TDateTime> JSONTextToDateTime(std::string_view text);

}  // namespace vornask
