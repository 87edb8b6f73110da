/*
 * Describes a database by running one query put together from fixed pieces. kTables opens a WITH
 * clause, a source may add a table named keys to it, and a selection ends it with the SELECT that
 * names the result's columns. ReadSchema() finds the pieces in kCollections, binds the
 * restrictions as ?1 and ?2 and makes a table of the rows. ReadSchemaCollections() lists the same
 * array and needs no database, and UnpackRestrictions() turns a host's buffer into the list that
 * ReadSchema() takes.
 */
#include "Schema.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "RowSource.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

// Each collection is a selection from one of these sources. ?1 restricts the table.
constexpr std::string_view kTables = R"sql(
  WITH tables AS (
    SELECT name, upper(type) AS type FROM sqlite_master
    WHERE type IN ('table', 'view') AND name NOT LIKE 'sqlite\_%' ESCAPE '\'
      AND coalesce(?1, '') COLLATE NOCASE IN ('', name)) )sql";

// SQLite names neither primary nor foreign keys, so they are called after their tables.
constexpr std::string_view kPrimaryKeys = R"sql(, keys AS (
    SELECT t.name AS table_name, 'PK_' || t.name AS name, 'PRIMARY KEY' AS type,
           c.name AS column_name, c.pk AS position
    FROM tables t, pragma_table_info(t.name) c WHERE c.pk > 0) )sql";

// SQLite also keeps an index for some primary keys. Those have the origin 'pk' and are left out
// here, as kPrimaryKeys has them already. seqno counts from 0, positions from 1.
constexpr std::string_view kUniqueKeys = R"sql(, keys AS (
    SELECT t.name AS table_name, i.name AS name, 'UNIQUE' AS type,
           c.name AS column_name, c.seqno + 1 AS position
    FROM tables t, pragma_index_list(t.name) i, pragma_index_info(i.name) c
    WHERE i."unique" AND i.origin <> 'pk') )sql";

// The id numbers the foreign keys of a table from 0, and seq the columns within one key. A first
// key of two columns in the table Orders gives two rows named FK_Orders_0, at the positions 1 and
// 2.
constexpr std::string_view kForeignKeys = R"sql(, keys AS (
    SELECT t.name AS table_name, 'FK_' || t.name || '_' || f.id AS name, 'FOREIGN KEY' AS type,
           f."from" AS column_name, f.seq + 1 AS position
    FROM tables t, pragma_foreign_key_list(t.name) f) )sql";

constexpr std::string_view kSelectTables = R"sql(
  SELECT 'main' AS CATALOG_NAME, NULL AS SCHEMA_NAME, name AS TABLE_NAME, type AS TABLE_TYPE
  FROM tables ORDER BY name)sql";

// The declared type is "NAME", "NAME(length)" or "NAME(precision, scale)".
constexpr std::string_view kSelectColumns = R"sql(, columns AS (
    SELECT t.name AS table_name, c.*,
           trim(substr(c.type, 1, instr(c.type || '(', '(') - 1)) AS type_name,
           CASE WHEN c.type LIKE '%(%' THEN
             CAST(substr(c.type, instr(c.type, '(') + 1) AS INTEGER) END AS size,
           CASE WHEN c.type LIKE '%(%,%' THEN
             CAST(substr(c.type, instr(c.type, ',') + 1) AS INTEGER) END AS scale
    FROM tables t, pragma_table_info(t.name) c)
  SELECT 'main' AS TABLE_CATALOG, NULL AS TABLE_SCHEMA, table_name AS TABLE_NAME,
         name AS COLUMN_NAME, cid + 1 AS ORDINAL_POSITION, type_name AS DATA_TYPE,
         iif(is_text, size, NULL) AS CHARACTER_MAXIMUM_LENGTH,
         iif(is_text, NULL, size) AS NUMERIC_PRECISION, scale AS NUMERIC_SCALE,
         iif("notnull" OR pk, 'NO', 'YES') AS IS_NULLABLE, dflt_value AS COLUMN_DEFAULT
  FROM (SELECT *, type_name LIKE '%CHAR%' OR type_name LIKE '%TEXT%' OR type_name LIKE '%STRING%'
               OR type_name LIKE '%BINARY%' OR type_name LIKE '%BLOB%' AS is_text FROM columns)
  WHERE coalesce(?2, '') COLLATE NOCASE IN ('', name) ORDER BY table_name, cid)sql";

// The table keys has a row for each column of a key, so without DISTINCT a key of two columns
// would be listed twice.
constexpr std::string_view kSelectKeys = R"sql(
  SELECT DISTINCT 'main' AS TABLE_CATALOG, NULL AS TABLE_SCHEMA, table_name AS TABLE_NAME,
         name AS CONSTRAINT_NAME, type AS CONSTRAINT_TYPE
  FROM keys WHERE coalesce(?2, '') COLLATE NOCASE IN ('', name) ORDER BY table_name, name)sql";

constexpr std::string_view kSelectKeyColumns = R"sql(
  SELECT 'main' AS TABLE_CATALOG, NULL AS TABLE_SCHEMA, table_name AS TABLE_NAME,
         'main' AS CONSTRAINT_CATALOG, NULL AS CONSTRAINT_SCHEMA, name AS CONSTRAINT_NAME,
         type AS CONSTRAINT_TYPE, column_name AS COLUMN_NAME, position AS ORDINAL_POSITION
  FROM keys WHERE coalesce(?2, '') COLLATE NOCASE IN ('', name)
  ORDER BY table_name, name, position)sql";

// The source and the selection follow kTables directly, so whichever adds a table to the WITH
// clause has to begin with a comma.
struct Collection {
  const char* name;
  // The most that a caller may give. It has to match the highest parameter in the SQL: ?1 is in
  // kTables, ?2 only in the selections for columns and keys.
  std::size_t restrictions;
  std::string_view source, selection;
};

constexpr Collection kCollections[] = {
    {"Tables", 1, "", kSelectTables},
    {"Columns", 2, "", kSelectColumns},
    {"PrimaryKeys", 2, kPrimaryKeys, kSelectKeys},
    {"PrimaryKeyColumns", 2, kPrimaryKeys, kSelectKeyColumns},
    {"UniqueKeys", 2, kUniqueKeys, kSelectKeys},
    {"UniqueKeyColumns", 2, kUniqueKeys, kSelectKeyColumns},
    {"ForeignKeys", 2, kForeignKeys, kSelectKeys},
    {"ForeignKeyColumns", 2, kForeignKeys, kSelectKeyColumns},
};

}  // namespace

std::shared_ptr<DataTable> ReadSchemaCollections() {
  std::vector<ColumnInfo> columns(2);
  columns[0].name = "CollectionName";
  columns[1].name = "NumberOfRestrictions";
  // The type that the column reports; the counts themselves are stored as 64-bit integers.
  columns[1].type = DbType::Int32;
  DataTable::Rows rows;
  for (const Collection& collection : kCollections)
    rows.push_back({collection.name, static_cast<std::int64_t>(collection.restrictions)});
  return std::make_shared<DataTable>(std::move(columns), std::move(rows));
}

std::shared_ptr<DataTable> ReadSchema(const std::shared_ptr<Database>& database,
                                      const Limits& limits, const std::string& collection,
                                      const std::vector<std::string>& restrictions) {
  const auto* found =
      std::find_if(std::begin(kCollections), std::end(kCollections),
                   [&](const Collection& known) { return SameTextAscii(known.name, collection); });
  if (found == std::end(kCollections))
    throw Exception("There is no schema collection '" + collection + "'.");
  // A further restriction would have no parameter to be bound to. Fewer are fine, see below.
  if (restrictions.size() > found->restrictions)
    throw Exception("There are too many restrictions for '" + collection + "'.");
  std::string sql(kTables);
  sql.append(found->source).append(found->selection);
  const auto statement = std::make_shared<Statement>(database, sql, limits);
  // SQLite counts parameters from 1 and takes an unbound one as NULL, which the queries turn into
  // ''. That is in the list ('', name) for every row, so it restricts nothing. For "Columns", the
  // restrictions "" and "id" give the columns called id, ID or Id of all tables.
  for (std::size_t i = 0; i < restrictions.size(); ++i)
    statement->Bind(static_cast<int>(i) + 1, std::string_view(restrictions[i]));
  StatementRows rows(statement, std::make_shared<Limits>(limits.time));
  return std::make_shared<DataTable>(rows);
}

// Both the lambda and the loop move the pointer on, so the order of the reads is the format. The
// restrictions "" and "Id" take 16 bytes: the count 2, the length 0, the length 2 and two units of
// 2 bytes.
std::vector<std::string> UnpackRestrictions(const std::uint8_t* buffer) {
  constexpr std::int32_t kMostRestrictions = 16;
  constexpr std::int32_t kLongestName = 1'000'000;
  if (!buffer) throw Exception("There are no restrictions.");
  // The numbers stand wherever the text before them ends, so they aren't aligned.
  const auto readNumber = [&buffer](std::int32_t most) {
    std::int32_t number;
    std::memcpy(&number, buffer, sizeof number);
    buffer += sizeof number;
    // This comes before the conversion, which would make a huge size of a negative number.
    if (number < 0 || number > most) throw Exception("The restrictions are malformed.");
    return static_cast<std::size_t>(number);
  };
  std::vector<std::string> restrictions(readNumber(kMostRestrictions));
  for (std::string& restriction : restrictions) {
    std::u16string text(readNumber(kLongestName), u'\0');
    std::memcpy(text.data(), buffer, text.size() * sizeof(char16_t));
    buffer += text.size() * sizeof(char16_t);
    restriction = Utf16ToUtf8(text);
  }
  return restrictions;
}

}  // namespace vornask::local_engine
