// The patterns of LIKE: "%" and "*" are any text, "_" is any one character, and a "\" takes the
// meaning of these and of "\" itself away. Everything else stands for itself, in its very case.
#pragma once

#include <string_view>

namespace vornask {

// Whether the pattern covers the whole text, in time of at most their lengths multiplied.
bool MatchesPattern(std::string_view text, std::string_view pattern);

}  // namespace vornask
