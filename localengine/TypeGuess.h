// Finds the types of columns that have no declared one, such as expressions, from their values.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "ColumnInfo.h"
#include "Database.h"

namespace vornask::local_engine {

// Gives the untyped columns (their indexes) the types that their values have: those of the row that
// the statement stands on, if it runs, and those that a trial of a query yields. A host asks for
// the types before it binds parameters, so the trial runs with NULL for each. If that leaves a
// column without a value, a second, short trial leaves out the conditions. Without any value a
// column is text.
void GuessTypes(const Statement& statement, std::span<const Cell> firstRow, const Limits& limits,
                std::span<const std::size_t> untyped, std::span<ColumnInfo> columns);

}  // namespace vornask::local_engine
