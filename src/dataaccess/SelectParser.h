// The tables and the columns of a SELECT, as far as they can be told from its text.
#pragma once

#include <string_view>

#include "dataaccess/QXTablesInfo.h"

namespace vornask {

class TSQLInfo;

// Add what the outermost SELECT of the text reads and returns. Of a text that is no SELECT, they
// find nothing or less.
void ParseTablesInfo(const TSQLInfo& dialect, std::string_view sql, TQXTablesInfo& tables);
void ParseColumnsInfo(const TSQLInfo& dialect, std::string_view sql, TQXColumnsInfo& columns);

}  // namespace vornask
