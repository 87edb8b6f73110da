#include "ColumnInfo.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

struct TypeName {
  std::string_view name;
  DbType type;
};

constexpr TypeName kTypeNames[] = {
    {"AnsiString", DbType::AnsiString},
    {"Binary", DbType::Binary},
    {"Byte", DbType::Byte},
    {"Boolean", DbType::Boolean},
    {"Currency", DbType::Currency},
    {"Date", DbType::Date},
    {"DateTime", DbType::DateTime},
    {"Decimal", DbType::Decimal},
    {"Double", DbType::Double},
    {"Guid", DbType::Guid},
    {"Int16", DbType::Int16},
    {"Int32", DbType::Int32},
    {"Int64", DbType::Int64},
    {"Object", DbType::Object},
    {"SByte", DbType::SByte},
    {"Single", DbType::Single},
    {"String", DbType::String},
    {"Time", DbType::Time},
    {"UInt16", DbType::UInt16},
    {"UInt32", DbType::UInt32},
    {"UInt64", DbType::UInt64},
    {"VarNumeric", DbType::VarNumeric},
    {"AnsiStringFixedLength", DbType::AnsiStringFixedLength},
    {"StringFixedLength", DbType::StringFixedLength},
    {"Xml", DbType::Xml},
    {"DateTime2", DbType::DateTime2},
    {"DateTimeOffset", DbType::DateTimeOffset},
    // Names of the usual SQL dialects.
    {"INTEGER", DbType::Int64},
    {"BIGINT", DbType::Int64},
    {"INT", DbType::Int32},
    {"SMALLINT", DbType::Int16},
    {"TINYINT", DbType::Byte},
    {"BIT", DbType::Boolean},
    {"BOOL", DbType::Boolean},
    {"REAL", DbType::Double},
    {"FLOAT", DbType::Double},
    {"NUMERIC", DbType::Decimal},
    {"MONEY", DbType::Currency},
    {"TEXT", DbType::String},
    {"VARCHAR", DbType::String},
    {"NVARCHAR", DbType::String},
    {"CHAR", DbType::StringFixedLength},
    {"BLOB", DbType::Binary},
    {"VARBINARY", DbType::Binary},
    {"TIMESTAMP", DbType::DateTime},
    {"UUID", DbType::Guid},
};

std::optional<DbType> FindType(std::string_view word) {
  const auto* found = std::find_if(std::begin(kTypeNames), std::end(kTypeNames),
                                   [&](const auto& row) { return SameTextAscii(row.name, word); });
  if (found == std::end(kTypeNames)) return {};
  return found->type;
}

std::optional<std::int32_t> ReadSize(std::string_view text) {
  text = Trim(text);
  std::int32_t size;
  if (std::from_chars(text.data(), text.data() + text.size(), size).ec != std::errc()) return {};
  return size;
}

bool HasLength(DbType type) {
  switch (type) {
    case DbType::AnsiString:
    case DbType::Binary:
    case DbType::String:
    case DbType::AnsiStringFixedLength:
    case DbType::StringFixedLength:
      return true;
    default:
      return false;
  }
}

bool IsInteger(DbType type) {
  switch (type) {
    case DbType::Byte:
    case DbType::Int16:
    case DbType::Int32:
    case DbType::Int64:
    case DbType::SByte:
    case DbType::UInt16:
    case DbType::UInt32:
    case DbType::UInt64:
      return true;
    default:
      return false;
  }
}

std::string TextOrEmpty(const char* text) { return text ? text : ""; }

void AddKeyInformation(sqlite3* database, const char* schema, ColumnInfo& column) {
  int notNull = 0, key = 0, autoIncrement = 0;
  const int result = sqlite3_table_column_metadata(database, schema, column.baseTable.c_str(),
                                                   column.baseColumn.c_str(), nullptr, nullptr,
                                                   &notNull, &key, &autoIncrement);
  if (result != SQLITE_OK) return;
  column.allowNull = !notNull && !key;
  column.key = key != 0;
  column.autoIncrement = autoIncrement != 0;
}

}  // namespace

std::optional<DeclaredType> ParseDeclaredType(std::string_view declared) {
  const auto open = declared.find('(');
  std::string_view words = Trim(declared.substr(0, open));
  std::optional<DbType> type;
  while (!type && !words.empty()) {
    const auto blank = words.find_last_of(" \t\r\n");
    type = FindType(words.substr(blank + 1));  // without a blank: the whole text
    words = blank == std::string_view::npos ? "" : Trim(words.substr(0, blank));
  }
  if (!type) return {};

  DeclaredType result{*type, {}, {}, {}};
  if (open == std::string_view::npos) return result;
  const std::string_view numbers = declared.substr(open + 1);
  const auto comma = numbers.find(',');
  (HasLength(*type) ? result.size : result.precision) = ReadSize(numbers);
  if (comma != std::string_view::npos) result.scale = ReadSize(numbers.substr(comma + 1));
  return result;
}

std::vector<ColumnInfo> DescribeColumns(const Statement& statement) {
  if (statement.ColumnCount() == 0) return {};
  sqlite3_stmt* compiled = statement.Get();
  sqlite3* database = statement.GetDatabase()->Get();
  // SQLite declares the columns of a union as its first query has them, while the others may add
  // fractions. That the word may stand in a name or a text does no harm.
  const bool maybeUnion = sqlite3_strlike("%union%", sqlite3_sql(compiled), 0) == 0;
  std::vector<ColumnInfo> columns;
  for (int i = 0; i < statement.ColumnCount(); ++i) {
    ColumnInfo column;
    const auto declared = ParseDeclaredType(TextOrEmpty(sqlite3_column_decltype(compiled, i)));
    if (declared) static_cast<DeclaredType&>(column) = *declared;
    column.typeFollowsValues = !declared || (maybeUnion && IsInteger(declared->type));
    column.name = TextOrEmpty(sqlite3_column_name(compiled, i));
    column.baseTable = TextOrEmpty(sqlite3_column_table_name(compiled, i));
    column.baseColumn = TextOrEmpty(sqlite3_column_origin_name(compiled, i));
    if (!column.baseTable.empty())
      AddKeyInformation(database, sqlite3_column_database_name(compiled, i), column);
    columns.push_back(std::move(column));
  }
  return columns;
}

}  // namespace vornask::local_engine
