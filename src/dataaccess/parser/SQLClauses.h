// Reads and rewrites one clause of a SELECT statement given as text. Strings, quoted names,
// comments, subqueries and the tables of a WITH are passed over; of a UNION, FROM and WHERE are
// those of its first SELECT. A keyword right after "&" is the name of a macro. Any text that is no
// SELECT comes back unchanged.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

// The text of the clause without its keyword (lxORDER is ORDER BY); empty when there is none.
std::string GetStatementClause(std::string_view sql, int keyword);
std::string GetFromClause(std::string_view sql);
std::string GetWhereClause(std::string_view sql);

// Whether each row is one of the tables' rows: the text is a single SELECT that calls no function,
// since that could be an aggregate.
bool IsPlainSelect(std::string_view sql);

std::string SetSelectList(std::string_view sql, std::string_view list);

// Both do nothing for an empty condition.
std::string AddWhereCondition(std::string_view sql, std::string_view condition);
std::string SetWhereCondition(std::string_view sql, std::string_view condition);

// Expressions separated by "," or ";"; an empty list removes the clause.
std::string SetOrderByClause(std::string_view sql, std::string_view list);
// Whether it has a column's number in place of its name.
bool OrdersByNumber(std::string_view sql);

// Without LIMIT, OFFSET and what else follows the clauses.
std::string RemoveRowLimit(std::string_view sql);

}  // namespace vornask
