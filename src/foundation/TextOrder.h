// Texts in the order and the case of the user's language.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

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

}  // namespace vornask
