// What comparing and trimming field values need from text.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

// Without the blanks and zeros that fill up a fixed-length field.
std::string_view RightTrim(std::string_view text);
std::u16string_view RightTrim(std::u16string_view text);

// The order of the user's language, as the environment names it when the first text is compared.
// Below 0, 0 or above 0; 0 only for equal texts, the Text forms ignoring case.
int AnsiBufCompare(std::string_view a, std::string_view b);
int AnsiBufCompareText(std::string_view a, std::string_view b);
int WideBufCompare(std::u16string_view a, std::u16string_view b);
int WideBufCompareText(std::u16string_view a, std::u16string_view b);

// Capitals by the same language's rules.
std::string UpperText(std::string_view text);
std::u16string UpperText(std::u16string_view text);

}  // namespace vornask
