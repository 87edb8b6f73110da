// The Windows code page that goes with a user's language: 1251 for Russian, 932 for Japanese.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

// `lang` as the environment variable LANG has it; 1252 for languages of the West and unknown ones.
int CodePageOfLanguage(std::string_view lang);

// For the user's own LANG, en_US when it isn't set.
int GetLocaleCodePage();
std::string GetLocaleName();  // de_DE.utf8 for de_DE.UTF-8

}  // namespace vornask
