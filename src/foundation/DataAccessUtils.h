// What field values need: texts trimmed, dates put together.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "foundation/DateTime.h"

namespace vornask {

// Without the blanks and zeros that fill up a fixed-length field: as a part of that field, or as a
// text of its own.
std::string_view RightTrimBuffer(std::string_view text);
std::u16string_view RightTrimBuffer(std::u16string_view text);
inline std::string RightTrimToStr(std::string_view text) {
  return std::string(RightTrimBuffer(text));
}
inline std::u16string RightTrimToStr(std::u16string_view text) {
  return std::u16string(RightTrimBuffer(text));
}

// The units before the zero that ends the text; 0 for a null pointer.
inline std::size_t WideStrLen(const char16_t* text) {
  return text ? std::u16string_view(text).size() : 0;
}

// False, or EConvertError, unless both the date and the time exist.
bool TryEncodeDateTimeMs(const TDateParts& date, const TTimeParts& time, TDateTime& value);
TDateTime EncodeDateTimeChecked(const TDateParts& date, const TTimeParts& time);

}  // namespace vornask
