// Decimal numbers of 34 digits, as BSON stores them: IEEE 754 decimal128 with a binary coefficient.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vornask {

struct TDecimal128 {
  std::uint64_t Low = 0, High = 0;
  bool operator==(const TDecimal128&) const = default;
};

// 1.5, -0.25, 1E3, 1E-7, Infinity, NaN.
std::string Decimal128ToString(const TDecimal128& value);
// The same value exactly, or nothing: no digit is rounded away. "inf" and any case will do too.
std::optional<TDecimal128> Decimal128FromString(std::string_view text);

}  // namespace vornask
