// What field values need: texts trimmed and compared, dates put together.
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

// The order of the user's language, as the environment names it when the first text is compared.
// Below 0, 0 or above 0; 0 only for equal texts, the Text forms ignoring case.
int AnsiBufCompare(std::string_view a, std::string_view b);
int AnsiBufCompareText(std::string_view a, std::string_view b);
int WideBufCompare(std::u16string_view a, std::u16string_view b);
int WideBufCompareText(std::u16string_view a, std::u16string_view b);

// For who compares a text often: a key whose bytes are in the same order. Texts may stay as they
// are where their UTF-8 is in that order already, as it is without a language.
std::string TextOrderKey(std::u16string_view text, bool ignoreCase);
bool IsTextOrderOfBytes();

// Capitals and small letters by the same language's rules.
std::string UpperText(std::string_view text);
std::u16string UpperText(std::u16string_view text);
std::string LowerText(std::string_view text);

// For names, whose case no language changes: "id" and "ID" are the same in Turkish too.
std::string UpperName(std::string_view name);
bool SameText(std::string_view a, std::string_view b);  // but for their case

// False, or EConvertError, unless both the date and the time exist.
bool TryEncodeDateTimeMs(const TDateParts& date, const TTimeParts& time, TDateTime& value);
TDateTime EncodeDateTimeChecked(const TDateParts& date, const TTimeParts& time);

}  // namespace vornask
