// The names under which people know object identifiers: "CN" for 2.5.4.3.
#pragma once

#include <string_view>

namespace vornask {

// Empty for an identifier without a name, and for a name without an identifier. Names are found in
// either case; where several identifiers share one, the first in the table has it.
std::string_view OidToName(std::string_view oid);
std::string_view NameToOid(std::string_view name);

}  // namespace vornask
