// Numbers as JSON text. One rule says what kind a number is, for whoever reads, keeps or writes it.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "json/JSONTags.h"

namespace vornask {

// jtInt32 or jtInt64 for a whole number that fits, else jtDouble; jtNone for text that JSON doesn't
// take for a number.
TJSONTag NumberKindOf(std::string_view text);

// Nothing unless the whole text is such a number and in range.
std::optional<std::int64_t> TextToInteger(std::string_view text);
// The nearest double: 0 for what is too small, nothing for what is too large.
std::optional<double> TextToDouble(std::string_view text);
// The same, but a whole number without point and exponent must be a double exactly.
std::optional<double> TextToExactDouble(std::string_view text);

}  // namespace vornask
