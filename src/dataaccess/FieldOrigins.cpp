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

const TQXTableInfo* FindTable(const TSQLInfo& dialect, const TQXTablesInfo& tables,
                              const TQXColumnInfo& column) {
  if (!column.Expr.empty()) return nullptr;
  if (column.Table.empty()) return tables.GetCount() == 1 ? &*tables.begin() : nullptr;
  const auto found = std::ranges::find_if(
      tables, [&](const TQXTableInfo& table) { return IsMeant(dialect, table, column.Table); });
  if (found == tables.end()) return nullptr;
  // Of a table that is read twice, nobody can tell in which row a column's value lies.
  const auto isFound = [&](const TQXTableInfo& t) { return t.TableName == found->TableName; };
  return std::ranges::count_if(tables, isFound) > 1 ? nullptr : &*found;
}

}  // namespace

void FillFieldsInfo(const TSQLInfo& dialect, std::string_view sql, TQXTablesInfo& tables,
                    const TFieldDescs& fields) {
  ParseTablesInfo(dialect, sql, tables);
  TQXColumnsInfo columns;
  ParseColumnsInfo(dialect, sql, columns);
  // The rows of a UNION come from any of its tables.
  const bool isUnion = !GetStatementClause(sql, lxUNION).empty();
  const auto stars = std::ranges::count_if(columns, IsStar);
  const int count = static_cast<int>(columns.size());
  const bool fits = stars == 0 ? fields.Count() == count : fields.Count() >= count - stars;
  if (isUnion || !fits) return;

  // A "*" takes what the columns before it and behind it leave.
  const auto firstStar = static_cast<int>(std::ranges::find_if(columns, IsStar) - columns.begin());
  const int behind = fields.Count() - count;  // how much further a column's field is then
  for (int i = 0; i < fields.Count(); ++i) {
    if (stars > 1 && i >= firstStar) return;
    const int place = i - behind > firstStar ? i - behind : std::min(i, firstStar);
    const TQXColumnInfo& column = columns[static_cast<std::size_t>(place)];
    auto& field = static_cast<TQXFieldDesc&>(fields[i]);
    field.TableInfo = FindTable(dialect, tables, column);
    if (field.TableInfo && !IsStar(column)) field.ActualName = column.Name;
  }
}

}  // namespace vornask
