/*
 * Hands out the cells of the current row and describes the columns of a result. The rows lie in
 * the RowSource and the reader holds only a view of one, so ReadDataReader replaces that view and
 * CloseDataReader drops it before the source goes. Columns are reached through Source(), which
 * fails once the reader is closed.
 */
#include "DataReader.h"

#include <utility>

#include "foundation/Exceptions.h"

namespace vornask::local_engine {
namespace {

template <class T>
Value OrNull(const std::optional<T>& value) {
  return value ? Value(std::int64_t{*value}) : Value();
}

Value OrNull(const std::string& text) { return text.empty() ? Value() : Value(text); }

// The columns of the table that describes a result, and what each says of one result column.
struct SchemaColumn {
  const char* name;
  DbType type;
  Value (*value)(const ColumnInfo& column, std::int64_t ordinal);
};

// The order here is the order of the columns in the table. Each lambda must return exactly Value
// to convert to the function pointer, hence the spelled-out return types.
constexpr SchemaColumn kSchemaColumns[] = {
    {"ColumnName", DbType::String, [](auto& column, auto) -> Value { return column.name; }},
    {"BaseColumnName", DbType::String,
     [](auto& column, auto) { return OrNull(column.baseColumn); }},
    {"BaseTableName", DbType::String, [](auto& column, auto) { return OrNull(column.baseTable); }},
    {"ColumnOrdinal", DbType::Int32, [](auto&, auto ordinal) -> Value { return ordinal; }},
    {"ColumnSize", DbType::Int32, [](auto& column, auto) { return OrNull(column.size); }},
    {"NumericPrecision", DbType::Int16,
     [](auto& column, auto) { return OrNull(column.precision); }},
    {"NumericScale", DbType::Int16, [](auto& column, auto) { return OrNull(column.scale); }},
    {"ProviderType", DbType::Int32,
     [](auto& column, auto) -> Value { return static_cast<std::int64_t>(column.type); }},
    {"AllowDBNull", DbType::Boolean,
     [](auto& column, auto) -> Value { return std::int64_t{column.allowNull}; }},
    {"IsKey", DbType::Boolean,
     [](auto& column, auto) -> Value { return std::int64_t{column.key}; }},
    {"IsAutoIncrement", DbType::Boolean,
     [](auto& column, auto) -> Value { return std::int64_t{column.autoIncrement}; }},
};

}  // namespace

std::int32_t DataReader::GetFieldOrdinal(const std::string& name) const {
  const std::int32_t index = IndexOfColumn(Columns(), name);
  if (index < 0) throw Exception("There is no column '" + name + "'.");
  return index;
}

std::span<const std::uint8_t> DataReader::GetFieldAsBytes(std::int32_t i) const {
  const Cell& value = Field(i);
  if (std::holds_alternative<std::span<const std::uint8_t>>(value)) return ToBytes(value);
  // Other values stand among bytes as their text.
  const ColumnInfo& column = ColumnAt(i);
  // Only a Binary column whose type follows its values takes this way. The bytes may then lie in
  // built_, which the next getter that builds a text overwrites.
  const bool isAmongBytes = column.type == DbType::Binary && column.typeFollowsValues;
  return ToBytes(isAmongBytes ? ToText(value, built_) : value);
}

std::uint16_t DataReader::GetFieldDBType(std::int32_t i) const {
  const ColumnInfo& column = ColumnAt(i);
  DbType type = column.type;
  // Without a current row, the column's own type is the answer. On a row, a value that doesn't fit
  // an Int32 column is reported as String, and one that doesn't fit a String column as Binary.
  if (!row_.empty() && !column.typeFollowsValues && !Fits(Field(i), type)) {
    source_->NoteMisfit();
    type = type == DbType::String ? DbType::Binary : DbType::String;
  }
  return static_cast<std::uint16_t>(type);
}

std::shared_ptr<DataTable> DataReader::GetDataReaderSchemaTable() const {
  std::vector<ColumnInfo> columns;
  for (const SchemaColumn& schemaColumn : kSchemaColumns) {
    ColumnInfo& column = columns.emplace_back();
    column.name = schemaColumn.name;
    column.type = schemaColumn.type;
  }
  DataTable::Rows rows;
  for (const ColumnInfo& column : Columns()) {
    // Taken before the row is added, so that ordinals start at 0.
    const auto ordinal = static_cast<std::int64_t>(rows.size());
    auto& row = rows.emplace_back();
    for (const SchemaColumn& schemaColumn : kSchemaColumns)
      row.push_back(schemaColumn.value(column, ordinal));
  }
  return std::make_shared<DataTable>(std::move(columns), std::move(rows));
}

bool DataReader::ReadDataReader() {
  RowSource& source = Source();
  // The source may reuse the memory behind the old row, so the view is dropped first: if Next()
  // throws, the reader stands on no row.
  row_ = {};
  row_ = ahead_ ? *std::exchange(ahead_, std::nullopt) : source.Next();
  return !row_.empty();
}

void DataReader::CloseDataReader() {
  row_ = {};
  ahead_.reset();
  // The count must be saved while the source still exists. A second close finds no source and
  // keeps the saved count.
  if (source_) recordsAffected_ = source_->RecordsAffected();
  source_.reset();
}

RowSource& DataReader::Source() const {
  if (!source_) throw Exception("The reader is closed.");
  return *source_;
}

const ColumnInfo& DataReader::ColumnAt(std::int32_t i) const {
  const auto& columns = Columns();
  // The cast makes a negative index a huge one, so one comparison catches both ends.
  if (static_cast<std::size_t>(i) >= columns.size())
    throw Exception("There is no column " + std::to_string(i) + ".");
  return columns[static_cast<std::size_t>(i)];
}

void DataReader::NoField(std::int32_t i) const {
  // Called for its failure alone: a closed reader has an empty row too, and would otherwise be
  // reported as standing on none.
  Source();
  if (row_.empty()) throw Exception("The reader stands on no row.");
  throw Exception("There is no column " + std::to_string(i) + ".");
}

// 2 counts as true, but a column of truth values would lose it.
bool DataReader::UnusualBoolean(std::int32_t i) const {
  // NULL and the values of other columns go on to ToBoolean: 2 fails in a Boolean column, but
  // passes this check in an Int32 one.
  if (!IsNull(Field(i)) && ColumnAt(i).type == DbType::Boolean)
    throw Exception("The value is neither true nor false.");
  return ToBoolean(Field(i));
}

// A column of times without offsets would lose it.
void DataReader::CheckKeepsZone(std::int32_t i) const {
  const DbType type = ColumnAt(i).type;
  if (type != WithOffset(type)) throw Exception("The time has an offset from UTC.");
}

}  // namespace vornask::local_engine
