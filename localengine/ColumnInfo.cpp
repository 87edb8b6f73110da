/*
 * Works out which type a result column has and whether a stored value can be handed over as that
 * type. DescribeColumns asks SQLite for the declaration and the origin of each column;
 * ParseDeclaredType turns the declaration into a type with its numbers, and AddKeyInformation
 * looks up the origin in its table. Fits judges single values, mostly by trying a conversion and
 * taking a failed one for a no. Nothing is kept between calls.
 */
#include "ColumnInfo.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "Database.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

struct TypeName {
  std::string_view name;
  DbType type;
};

// FindType takes the first row whose whole name matches, whatever the case of its ASCII letters:
// INTEGER gives Int64, but INT gives Int32. A name of two words would not be found here, as
// ParseDeclaredType asks word by word.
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
  // from_chars doesn't skip blanks, hence Trim, and it stops at the first character that isn't a
  // digit: "30,10)" gives 30 and "10)" gives 10. "max)" or a number beyond 32 bits gives nothing.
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

template <auto Convert>
bool Converts(const Cell& value, auto isWanted) {
  try {
    return isWanted(Convert(value));
  } catch (const Exception&) {
    return false;
  }
}

template <auto Convert>
bool Converts(const Cell& value) {
  return Converts<Convert>(value, [](const auto&) { return true; });
}

// 5.0 and "007" would convert as well, but they tell of a column with fractions or texts.
template <std::integral T>
bool FitsInteger(const Cell& value) {
  const auto* number = std::get_if<std::int64_t>(&value);
  // in_range compares the true values whatever their signs: -1 fits no unsigned type, and 200 fits
  // std::uint8_t but not std::int8_t.
  return number && std::in_range<T>(*number);
}

// "NaN" or "Infinity", which SQLite leaves as a text among numbers. One with digits tells of texts.
bool IsNotFinite(const Cell& value) {
  return Converts<ToDouble>(value, [](double number) { return !std::isfinite(number); });
}

// That the word may stand in a name or a text does no harm.
bool MaybeUnion(const Statement& statement, const Limits& limits) {
  if (sqlite3_strlike("%union%", sqlite3_sql(statement.Get()), 0) == 0) return true;
  if (!statement.ReadsView()) return false;
  // The text of a view isn't part of the statement's own, so its union shows only in the schema
  // tables. The query doesn't ask which view the statement reads: any view with the word there is
  // enough.
  Statement views(statement.GetDatabase(),
                  "SELECT 1 FROM (SELECT type, sql FROM sqlite_master UNION ALL "
                  "SELECT type, sql FROM sqlite_temp_master) "
                  "WHERE type = 'view' AND sql LIKE '%union%'",
                  limits);
  return !views.Next(limits).empty();
}

// SQLite answers with null where there is no text, as for the table of an expression, and a
// std::string can't be made from null.
std::string TextOrEmpty(const char* text) { return text ? text : ""; }

void AddKeyInformation(sqlite3* database, const char* schema, ColumnInfo& column) {
  int notNull = 0, key = 0, autoIncrement = 0;
  const int result = sqlite3_table_column_metadata(database, schema, column.baseTable.c_str(),
                                                   column.baseColumn.c_str(), nullptr, nullptr,
                                                   &notNull, &key, &autoIncrement);
  // On failure the column keeps the defaults of ColumnInfo: nulls allowed, no key.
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
  // Goes from the last word to the first: in "DOUBLE PRECISION" the last word names no type, so
  // Double is found in the second round. Each round shortens words, which ends the loop.
  while (!type && !words.empty()) {
    const auto blank = words.find_last_of(" \t\r\n");
    type = FindType(words.substr(blank + 1));  // without a blank: the whole text
    words = blank == std::string_view::npos ? "" : Trim(words.substr(0, blank));
  }
  if (!type) return {};

  DeclaredType result{*type, {}, {}, {}};
  if (open == std::string_view::npos) return result;
  // The closing bracket is still in here, but ReadSize stops at it. "String(20)" gets the size 20,
  // "Decimal(30,10)" the precision 30 and the scale 10.
  const std::string_view numbers = declared.substr(open + 1);
  const auto comma = numbers.find(',');
  (HasLength(*type) ? result.size : result.precision) = ReadSize(numbers);
  if (comma != std::string_view::npos) result.scale = ReadSize(numbers.substr(comma + 1));
  return result;
}

DbType WithOffset(DbType type) {
  return type == DbType::DateTime || type == DbType::DateTime2 ? DbType::DateTimeOffset : type;
}

bool Fits(const Cell& value, DbType type) {
  if (IsNull(value)) return true;
  const bool isText = std::holds_alternative<std::string_view>(value);
  const bool isBytes = std::holds_alternative<std::span<const std::uint8_t>>(value);
  switch (type) {
    case DbType::Boolean: {
      const auto* number = std::get_if<std::int64_t>(&value);
      return number && (*number == 0 || *number == 1);
    }
    case DbType::SByte:
      return FitsInteger<std::int8_t>(value);
    case DbType::Int16:
      return FitsInteger<std::int16_t>(value);
    case DbType::Int32:
      return FitsInteger<std::int32_t>(value);
    case DbType::Int64:
      return FitsInteger<std::int64_t>(value);
    case DbType::Byte:
      return FitsInteger<std::uint8_t>(value);
    case DbType::UInt16:
      return FitsInteger<std::uint16_t>(value);
    case DbType::UInt32:
      return FitsInteger<std::uint32_t>(value);
    case DbType::UInt64:
      // SQLite's own integer doesn't hold the upper half, which is kept as digits.
      return FitsInteger<std::uint64_t>(value) ||
             (isText && Converts<ToInteger<std::uint64_t>>(value));
    case DbType::Single:
      // Of the texts only NaN and the infinities go on to ToFloat. "1.5" as a text doesn't fit,
      // since it would come back as a number.
      return (!isText || IsNotFinite(value)) && Converts<ToFloat>(value);
    case DbType::Double:
      return isText ? IsNotFinite(value) : !isBytes;
    case DbType::Currency:
    case DbType::Decimal:
      // Here a text is welcome, as it may hold more digits than a double. The conversion only
      // tests that the value reads as a number; its result is dropped.
      return Converts<ToDouble>(value);
    case DbType::DateTime:
    case DbType::DateTime2:
      // A time with an offset doesn't fit, as these types would lose it; WithOffset names the type
      // that keeps it.
      return Converts<ToMoment>(value, [](const Moment& moment) { return !moment.hasZone; });
    case DbType::Date:
    case DbType::Time:
    case DbType::DateTimeOffset:
      return Converts<ToMoment>(value);
    case DbType::Binary:
      return isBytes || isText;
    default:
      return !isBytes;
  }
}

std::vector<ColumnInfo> DescribeColumns(const Statement& statement, const Limits& limits) {
  if (statement.ColumnCount() == 0) return {};
  sqlite3_stmt* compiled = statement.Get();
  sqlite3* database = statement.GetDatabase()->Get();
  // SQLite declares the columns of a union as one of its queries has them, while the others may add
  // fractions or texts.
  const bool maybeUnion = MaybeUnion(statement, limits);
  std::vector<ColumnInfo> columns;
  for (int i = 0; i < statement.ColumnCount(); ++i) {
    ColumnInfo column;
    const auto declared = ParseDeclaredType(TextOrEmpty(sqlite3_column_decltype(compiled, i)));
    // Copies the part inherited from DeclaredType, the type and its numbers. Without a known type
    // the column stays a String, marked as one whose type follows its values.
    if (declared) static_cast<DeclaredType&>(column) = *declared;
    column.declared = declared.has_value();
    column.typeFollowsValues = !declared || maybeUnion;
    column.name = TextOrEmpty(sqlite3_column_name(compiled, i));
    // For "SELECT a AS b FROM t" the name is b, the table t and the column a. SQLite offers the
    // origin only when built with SQLITE_ENABLE_COLUMN_METADATA.
    column.baseTable = TextOrEmpty(sqlite3_column_table_name(compiled, i));
    column.baseColumn = TextOrEmpty(sqlite3_column_origin_name(compiled, i));
    if (!column.baseTable.empty())
      AddKeyInformation(database, sqlite3_column_database_name(compiled, i), column);
    columns.push_back(std::move(column));
  }
  return columns;
}

}  // namespace vornask::local_engine
