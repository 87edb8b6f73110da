// Taking texts apart. Positions and searches are those of std::string_view.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vornask {

// The part before the first separator, or the whole text. The second form also takes that part and
// the separator off the text.
std::string_view CopyUntil(std::string_view text, std::string_view separator);
std::string ExtractFirstPart(std::string& text, std::string_view separator);

// The parts between the delimiters, each character of `delimiters` being one. Empty parts count, so
// n delimiters give n + 1 parts; an empty text gives none.
std::vector<std::string> SplitAtDelimiters(std::string_view text, std::string_view delimiters);

// The text within quotes, a doubled quote standing for one: 'it''s' gives it's, and what follows
// the closing quote is dropped. A text that doesn't start with a quote or never closes it stays as
// it is.
std::string DequotedStr(std::string_view text, char quote);

}  // namespace vornask
