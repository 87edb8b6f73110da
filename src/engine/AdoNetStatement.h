// What a provider must know of a statement before the engine sees it: its parameters and its kind.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/QXCommand.h"

namespace vornask {

struct TAdoNetStatement {
  std::string SQL;                      // every "?" has become a named marker
  std::vector<std::string> ParamNames;  // once each, in the order of the text
  TParsedSQLType Kind = TParsedSQLType::qtUnknown;
};

// Markers are "?" and ":name"; the engine knows only named ones. A "?" is named after its place in
// the list of parameters, p1, p2 and so on, and never takes a name that the text uses itself.
// Without `readNames`, ":name" stays unread and every "?" is numbered.
TAdoNetStatement ParseStatement(std::string_view sql, const TSQLInfo& dialect, bool readNames);

}  // namespace vornask
