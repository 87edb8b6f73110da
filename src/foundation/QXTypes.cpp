/*
 * Names cache durations and turns failure codes of variant arrays into exceptions, with a class of
 * their own for bounds and lock errors.
 */
#include "foundation/QXTypes.h"

#include <array>
#include <cstdio>
#include <string>

namespace vornask {
namespace {

std::string SafeArrayMessage(std::int32_t code, std::string_view message) {
  if (!message.empty()) return std::string(message);
  std::array<char, 64> text;
  // The text takes 50 characters and its final zero, so 64 are enough.
  std::snprintf(text.data(), text.size(), "Unexpected variant or safe array error: 0x%.8x",
                static_cast<unsigned>(code));
  return text.data();
}

}  // namespace

std::string_view CacheMetadataToStr(TCacheMetadata value) {
  switch (value) {
    case TCacheMetadata::cmHour:
      return "Hour";
    case TCacheMetadata::cmDay:
      return "Day";
    case TCacheMetadata::cmMonth:
      return "Month";
    case TCacheMetadata::cmTrue:
      return "True";
    // Takes cmFalse and also any value outside the enumeration.
    default:
      return "False";
  }
}

ESafeArrayError::ESafeArrayError(std::int32_t code, std::string_view message)
    : Exception(SafeArrayMessage(code, message)), ErrorCode(code) {}

void RaiseSafeArrayError(std::int32_t code) {
  // The codes below are negative as std::int32_t, so they are compared unsigned.
  switch (static_cast<std::uint32_t>(code)) {
    case 0x8002000B:
      throw ESafeArrayBoundsError(code, "Variant array bounds error");
    case 0x8002000D:
      throw ESafeArrayLockedError(code, "Variant array locked");
    default:
      throw ESafeArrayError(code);
  }
}

}  // namespace vornask
