// Values with parameters, as in "text/html; charset=utf-8".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vornask {

// Which characters a value must be quoted for.
enum class TVlHeaderQuotingType : std::uint8_t { qtPlain, qtRFC822, qtMIME, qtHTTP };

std::string HeaderMainValue(std::string_view header);  // what stands before the parameters

// As it stands there, perhaps in quotes; empty when absent.
std::string GetHeaderParam(std::string_view header, std::string_view name,
                           TVlHeaderQuotingType quoting);
// The header with the new value, quoted if need be; an empty one removes the parameter. What isn't
// well formed is left out.
std::string SetHeaderParam(std::string_view header, std::string_view name,
                           std::string_view newValue, std::string& oldValue,
                           TVlHeaderQuotingType quoting);

// Whether it is that type, or one of that kind: "text" stands for "text/plain" and others.
bool MediaTypeMatches(std::string_view mediaType, std::string_view type);

}  // namespace vornask
