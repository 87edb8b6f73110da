// Where the columns of a result come from, for a provider whose driver doesn't say.
#pragma once

#include <string_view>

#include "dataaccess/QXTablesInfo.h"

namespace vornask {

class TFieldDescs;
class TSQLInfo;

// Adds the tables that the SELECT reads, and gives each field, described in the order of the
// result, its table and the name that its column has there. What the text doesn't tell for sure
// stays without a table: expressions, and columns without a prefix when there are several tables.
void FillFieldsInfo(const TSQLInfo& dialect, std::string_view sql, TQXTablesInfo& tables,
                    const TFieldDescs& fields);

}  // namespace vornask
