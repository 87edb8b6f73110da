/*
 * Answers requests for schema information by reading the engine's schema collections and reshaping
 * their rows. Constant tables drive it: a kind names its columns and collections, and a column
 * names its source and the function that reads it. GetMetaData finds the kind, hands the
 * restrictions to the engine, reads the collections one after the other through TSchemaRows and
 * appends their rows to one result. A kind that the tables don't have goes to the base class.
 */
#include "engine/AdoNetMetaData.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "engine/AdoNetConnection.h"
#include "engine/bridge/AdoNetDataReader.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// ---- Values of the engine's rows. Column -1 is one that the engine doesn't have.

using TReader = TAdoNetMetaDataReader;

TVariant ReadText(TReader& row, std::int32_t column) {
  return column < 0 ? TVariant::Null() : TVariant(row.GetString(column));
}

TVariant ReadInteger(TReader& row, std::int32_t column) {
  return row.IsNull(column) ? TVariant::Null() : TVariant(row.GetInt32(column));
}

TVariant ReadTableType(TReader& row, std::int32_t column) {
  // 1 is a table and 2 a view; any other word gives 0.
  const std::string type = row.GetString(column);
  return SameTextAscii(type, "TABLE") ? 1 : SameTextAscii(type, "VIEW") ? 2 : 0;
}

// A column without a limit in characters may have one in bytes.
TVariant ReadDataLength(TReader& row, std::int32_t column) {
  if (const std::int32_t length = row.GetInt32(column); length > 0) return length;
  // The octet column is looked up by name here, because TSchemaRows resolves only the one source
  // that the table of columns names. An engine that lacks either column gives null.
  const std::int32_t octets = column < 0 ? -1 : row.IndexOfColumn("CHARACTER_OCTET_LENGTH");
  if (octets < 0) return TVariant::Null();
  return row.IsNull(column) ? 0 : std::max(row.GetInt32(octets), 0);
}

TVariant ReadYesNo(TReader& row, std::int32_t column) {
  // 1 for YES and 0 for NO; any other answer is null, so that unknown isn't taken for one of the
  // two.
  const std::string answer = row.GetString(column);
  return SameTextAscii(answer, "YES")  ? TVariant(1)
         : SameTextAscii(answer, "NO") ? TVariant(0)
                                       : TVariant::Null();
}

TVariant ReadIsUnique(TReader& row, std::int32_t column) {
  // The text is compared exactly; any other constraint type, such as FOREIGN KEY, gives 0.
  const std::string type = row.GetString(column);
  return type == "PRIMARY KEY" || type == "UNIQUE" ? 1 : 0;
}

// ---- The columns of each kind

struct TSchemaColumn {
  TMetaDataColumn Column;
  std::string_view Source;  // column of the engine's collection; empty: always null
  // Gets the row and the index of Source in it, or -1 when Source is empty or the engine lacks
  // that column, so a reader must cope with -1.
  TVariant (*Read)(TReader& row, std::int32_t column) = ReadText;
};

constexpr TMetaDataColumn Text(std::string_view name, std::uint16_t length = 128) {
  return {name, dkString, length};
}
constexpr TMetaDataColumn Integer(std::string_view name) { return {name, dkInt32}; }

constexpr TSchemaColumn kTableCatalog = {Text("TABLE_CATALOG"), "TABLE_CATALOG"};
constexpr TSchemaColumn kTableSchema = {Text("TABLE_SCHEMA"), "TABLE_SCHEMA"};
constexpr TSchemaColumn kTableName = {Text("TABLE_NAME"), "TABLE_NAME"};
constexpr TSchemaColumn kColumnName = {Text("COLUMN_NAME"), "COLUMN_NAME"};
constexpr TSchemaColumn kConstraintName = {Text("CONSTRAINT_NAME"), "CONSTRAINT_NAME"};
constexpr TSchemaColumn kColumnPosition = {Integer("COLUMN_POSITION"), "ORDINAL_POSITION",
                                           ReadInteger};

// The order here is the order of the result's columns. The engine's table collection names catalog
// and schema differently from the other collections, so the shared kTableCatalog and kTableSchema
// don't fit.
constexpr TSchemaColumn kTables[] = {
    {Text("TABLE_CATALOG"), "CATALOG_NAME"},
    {Text("TABLE_SCHEMA"), "SCHEMA_NAME"},
    kTableName,
    {Integer("TABLE_TYPE"), "TABLE_TYPE", ReadTableType},
};

constexpr TSchemaColumn kColumns[] = {
    kTableCatalog,
    kTableSchema,
    kTableName,
    kColumnName,
    {Integer("POSITION"), "ORDINAL_POSITION", ReadInteger},
    {Text("DATA_TYPE"), "DATA_TYPE"},
    {Integer("DATA_LENGTH"), "CHARACTER_MAXIMUM_LENGTH", ReadDataLength},
    {Integer("DATA_PRECISION"), "NUMERIC_PRECISION", ReadInteger},
    {Integer("DATA_SCALE"), "NUMERIC_SCALE", ReadInteger},
    {Integer("NULLABLE"), "IS_NULLABLE", ReadYesNo},
    {{"DEFAULT_VALUE", dkMemo}, "COLUMN_DEFAULT"},
};

// Made from key constraints: the constraint's name serves as the index name, and the catalog and
// schema of the index stay null because their source is empty.
constexpr TSchemaColumn kIndexes[] = {
    kTableCatalog,
    kTableSchema,
    kTableName,
    {Text("INDEX_CATALOG"), ""},
    {Text("INDEX_SCHEMA"), ""},
    {Text("INDEX_NAME"), "CONSTRAINT_NAME"},
    {Integer("UNIQUE"), "CONSTRAINT_TYPE", ReadIsUnique},
};

// Unlike kIndexes, this takes the catalog and schema of the index from the constraint; only
// SORT_ORDER has no source.
constexpr TSchemaColumn kIndexColumns[] = {
    kTableCatalog,
    kTableSchema,
    kTableName,
    {Text("INDEX_CATALOG"), "CONSTRAINT_CATALOG"},
    {Text("INDEX_SCHEMA"), "CONSTRAINT_SCHEMA"},
    {Text("INDEX_NAME"), "CONSTRAINT_NAME"},
    kColumnName,
    kColumnPosition,
    {Text("SORT_ORDER", 4), ""},
};

// CONSTRAINT_TYPE has room for 11 characters, the length of PRIMARY KEY and of FOREIGN KEY. The
// index columns have no source and are null.
constexpr TSchemaColumn kConstraints[] = {
    kTableCatalog,
    kTableSchema,
    kTableName,
    kConstraintName,
    {Text("CONSTRAINT_TYPE", 11), "CONSTRAINT_TYPE"},
    {Text("INDEX_CATALOG"), ""},
    {Text("INDEX_SCHEMA"), ""},
    {Text("INDEX_NAME"), ""},
};

constexpr TSchemaColumn kConstraintColumns[] = {
    kTableCatalog, kTableSchema, kTableName, kConstraintName, kColumnName, kColumnPosition,
};

// ---- The kinds

constexpr std::string_view kOfTable[] = {"TABLE_NAME"};
constexpr std::string_view kOfColumn[] = {"TABLE_NAME", "COLUMN_NAME"};
constexpr std::string_view kOfIndex[] = {"TABLE_NAME", "INDEX_NAME"};
constexpr std::string_view kConstraintType = "CONSTRAINT_TYPE";
// The last one isn't sent to the engine: EngineRestrictions drops it, and GetMetaData uses it to
// choose among the collections.
constexpr std::string_view kOfConstraint[] = {"TABLE_NAME", "CONSTRAINT_NAME", kConstraintType};

struct TCollection {
  std::string_view Name;
  std::string_view ConstraintType = {};  // that a restriction may leave out
};

constexpr TCollection kTableCollection[] = {{"Tables"}};
constexpr TCollection kColumnCollection[] = {{"Columns"}};
constexpr TCollection kIndexCollections[] = {{"PrimaryKeys"}, {"UniqueKeys"}};
// The order counts: with OneIndex the unique keys are read only if the primary keys gave no rows.
constexpr TCollection kIndexColumnCollections[] = {{"PrimaryKeyColumns"}, {"UniqueKeyColumns"}};
constexpr TCollection kConstraintCollections[] = {
    {"PrimaryKeys", "PRIMARY KEY"}, {"UniqueKeys", "UNIQUE"}, {"ForeignKeys", "FOREIGN KEY"}};
constexpr TCollection kConstraintColumnCollections[] = {{"PrimaryKeyColumns", "PRIMARY KEY"},
                                                        {"UniqueKeyColumns", "UNIQUE"},
                                                        {"ForeignKeyColumns", "FOREIGN KEY"}};

struct TSchemaKind {
  TMetaDataKind Kind;
  std::span<const TSchemaColumn> Columns;
  std::span<const TCollection> Collections;
  // A kind that isn't listed is still answered by GetMetaData, but GetKinds doesn't add it.
  bool IsListed = true;
  bool OneIndex = false;  // the rows of the first collection that has some, and only if UNIQUE=1
};

constexpr TSchemaKind kSchemaKinds[] = {
    {{"Tables", kOfTable}, kTables, kTableCollection},
    {{"Columns", kOfColumn}, kColumns, kColumnCollection},
    {{"Constraints", kOfConstraint}, kConstraints, kConstraintCollections},
    {{"ConstraintColumns", kOfConstraint}, kConstraintColumns, kConstraintColumnCollections},
    {{"Indexes", kOfIndex}, kIndexes, kIndexCollections, false},
    {{"IndexColumns", kOfTable}, kIndexColumns, kIndexColumnCollections, false, true},
};

// ---- Reading them

// The rows of one of the engine's collections, as one of the kinds shows them.
class TSchemaRows {
 public:
  // Looks up the source columns once per collection, as a column may stand at another place in the
  // next one. The reader is only referred to and must outlive this object.
  TSchemaRows(TReader& rows, std::span<const TSchemaColumn> columns)
      : rows_(rows), columns_(columns) {
    for (const TSchemaColumn& column : columns)
      sources_.push_back(column.Source.empty() ? -1 : rows_.IndexOfColumn(column.Source));
  }

  bool Read() { return rows_.Read(); }
  std::vector<TVariant> GetValues() {
    // One value per column, in the order of the table, from the current row; Read must have
    // returned true before.
    std::vector<TVariant> values;
    for (std::size_t i = 0; i < columns_.size(); ++i)
      values.push_back(columns_[i].Read(rows_, sources_[i]));
    return values;
  }

 private:
  TReader& rows_;
  std::span<const TSchemaColumn> columns_;
  std::vector<std::int32_t> sources_;
};

// What the engine is told: a name, or an empty text, for each restriction that it knows.
std::vector<std::string> EngineRestrictions(const TSchemaKind& kind,
                                            const TStrValueStringList& restrictions) {
  std::vector<std::string> values;
  // An empty text holds the place of a restriction that wasn't given, so that later ones keep
  // their position: INDEX_NAME=PK_A alone gives an empty text and then PK_A.
  for (const std::string_view name : kind.Kind.Restrictions)
    if (name != kConstraintType) values.emplace_back(Trim(restrictions.GetValue(name)));
  return values;
}

}  // namespace

std::vector<TMetaDataKind> TAdoNetMetaData::GetKinds() const {
  std::vector<TMetaDataKind> kinds = TQXMetaData::GetKinds();
  for (const TSchemaKind& kind : kSchemaKinds)
    if (kind.IsListed) kinds.push_back(kind.Kind);
  return kinds;
}

std::unique_ptr<TMemData> TAdoNetMetaData::GetMetaData(
    std::string_view name, const TStrValueStringList& restrictions) const {
  const auto* kind = std::ranges::find_if(kSchemaKinds, [&](const TSchemaKind& known) {
    return SameTextAscii(known.Kind.Name, Trim(name));
  });
  // The kinds here are searched first, so they take precedence over a kind of the same name in the
  // base class.
  if (kind == std::end(kSchemaKinds)) return TQXMetaData::GetMetaData(name, restrictions);

  std::vector<TMetaDataColumn> columns;
  for (const TSchemaColumn& column : kind->Columns) columns.push_back(column.Column);
  auto result = CreateResult(columns);
  // IndexColumns without UNIQUE=1 gives the columns but no rows, and the engine isn't asked.
  if (kind->OneIndex && Trim(restrictions.GetValue("UNIQUE")) != "1") return result;
  const std::vector<std::string> names = EngineRestrictions(*kind, restrictions);
  for (const TCollection& collection : kind->Collections) {
    const std::string_view type = collection.ConstraintType;
    // ParseTypes is given this one type and answers with one flag, so a collection is skipped when
    // the caller's types leave it out.
    if (!type.empty() && !ParseTypes(restrictions.GetValue(kConstraintType), {&type, 1})[0])
      continue;
    const auto schema = connection_.GetSchema(collection.Name, names);
    // A collection for which no reader comes back adds nothing; the others are still read.
    if (!schema) continue;
    for (TSchemaRows rows(*schema, kind->Columns); rows.Read();)
      AppendRow(*result, rows.GetValues());
    // A primary key of two columns gives those two rows, and the unique keys are left unread.
    if (kind->OneIndex && result->GetRecordCount() > 0) break;
  }
  result->SetToBegin();
  return result;
}

}  // namespace vornask
