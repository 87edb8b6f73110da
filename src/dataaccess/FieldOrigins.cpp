#include "dataaccess/FieldOrigins.h"

#include <algorithm>
#include <string>

#include "dataaccess/QXFieldDesc.h"
#include "dataaccess/SQLInfo.h"
#include "dataaccess/SelectParser.h"
#include "dataaccess/parser/SQLClauses.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

bool IsStar(const TQXColumnInfo& column) { return column.Name == "*"; }

// Whether a column's prefix means this table: its alias, or else its name with or without a schema.
bool IsMeant(const TSQLInfo& dialect, const TQXTableInfo& table, std::string_view prefix) {
  const auto isPrefix = [&](std::string_view name) {
    return SameTextAscii(dialect.NormalizeName(name, false, true), prefix);
  };
  if (!table.TableAlias.empty()) return isPrefix(table.TableAlias);
  return isPrefix(table.TableName) || isPrefix(dialect.SplitObjectName(table.TableName).front());
}

// Whether the rows are those of one table, which a subquery beside it or in its place prevents.
bool ReadsOneTable(std::string_view sql) {
  const std::string from = GetFromClause(sql);
  TSQLParser parser(from);
  parser.SkipComments = true;
  return parser.GetNext() != lxLeftParen && parser.SkipToAny({lxComma, lxJOIN}) == lxEnd;
}

const TQXTableInfo* FindTable(const TSQLInfo& dialect, const TQXTablesInfo& tables,
                              const TQXTableInfo* onlyTable, const TQXColumnInfo& column) {
  if (!column.Expr.empty()) return nullptr;
  if (column.Table.empty()) return onlyTable;
  const auto isMeant = [&](const TQXTableInfo& t) { return IsMeant(dialect, t, column.Table); };
  const auto found = std::ranges::find_if(tables, isMeant);
  if (found == tables.end()) return nullptr;
  // Of a table that is read twice, nobody can tell in which row a column's value lies.
  const auto isLikeIt = [&](const TQXTableInfo& t) {
    return t.TableName == found->TableName || isMeant(t);
  };
  return std::ranges::count_if(tables, isLikeIt) > 1 ? nullptr : &*found;
}

}  // namespace

void FillFieldsInfo(const TSQLInfo& dialect, std::string_view sql, TQXTablesInfo& tables,
                    const TFieldDescs& fields) {
  ParseTablesInfo(dialect, sql, tables);
  TQXColumnsInfo columns;
  ParseColumnsInfo(dialect, sql, columns);
  // The rows of a UNION come from any of its tables, and a WITH may give a table's name to others.
  const bool isMixed = !GetStatementClause(sql, lxUNION).empty() ||
                       TSQLParser(sql).SkipToAny({lxWITH, lxSELECT}) == lxWITH;
  const auto stars = std::ranges::count_if(columns, IsStar);
  const int count = static_cast<int>(columns.size());
  const bool fits = stars == 0 ? fields.Count() == count : fields.Count() >= count - stars;
  if (isMixed || !fits) return;
  const bool isOne = tables.GetCount() == 1 && ReadsOneTable(sql);
  const TQXTableInfo* const onlyTable = isOne ? &*tables.begin() : nullptr;

  // A "*" takes what the columns before it and behind it leave.
  const auto firstStar = static_cast<int>(std::ranges::find_if(columns, IsStar) - columns.begin());
  const int behind = fields.Count() - count;  // how much further a column's field is then
  for (int i = 0; i < fields.Count(); ++i) {
    if (stars > 1 && i >= firstStar) return;
    const int place = i - behind > firstStar ? i - behind : std::min(i, firstStar);
    const TQXColumnInfo& column = columns[static_cast<std::size_t>(place)];
    auto& field = static_cast<TQXFieldDesc&>(fields[i]);
    field.TableInfo = FindTable(dialect, tables, onlyTable, column);
    if (field.TableInfo && !IsStar(column)) field.ActualName = column.Name;
  }
}

}  // namespace vornask
