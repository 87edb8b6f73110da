/*
 * Keeps rows in memory and reads them back through the DataReader, with TableRows as its source. A
 * table shares its rows with its readers and doesn't alter them in place: a filter puts a new set
 * in their place, while readers made earlier hold on to the old one.
 */
#include "DataTable.h"

#include <algorithm>

#include "DataReader.h"
#include "RowSource.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

class TableRows : public RowSource {
 public:
  TableRows(std::vector<ColumnInfo> columns, std::shared_ptr<const DataTable::Rows> rows)
      : columns_(std::move(columns)), rows_(std::move(rows)) {}

  const std::vector<ColumnInfo>& Columns() const override { return columns_; }
  std::span<const Cell> Next() override {
    // Past the last row the cells stay empty, which is the sign of the end. Each call overwrites
    // the cells that the one before returned.
    cells_.clear();
    if (next_ < rows_->size())
      for (const Value& value : (*rows_)[next_++]) cells_.push_back(Borrow(value));
    return cells_;
  }

 private:
  std::vector<ColumnInfo> columns_;
  std::shared_ptr<const DataTable::Rows> rows_;
  std::size_t next_ = 0;
  std::vector<Cell> cells_;
};

std::int32_t RequireColumn(std::span<const ColumnInfo> columns, const std::string& name) {
  const std::int32_t index = IndexOfColumn(columns, name);
  if (index < 0) throw Exception("There is no column '" + name + "'.");
  return index;
}

}  // namespace

// Of several columns with the same name, the first is found.
std::int32_t IndexOfColumn(std::span<const ColumnInfo> columns, std::string_view name) {
  const auto found = std::find_if(columns.begin(), columns.end(), [&](const ColumnInfo& column) {
    return SameTextAscii(column.name, name);
  });
  return found == columns.end() ? -1 : static_cast<std::int32_t>(found - columns.begin());
}

std::shared_ptr<Column> ColumnCollection::GetColumnByIndex(std::int32_t index) const {
  if (index < 0 || index >= GetColumnsCount()) throw Exception("The column index is out of range.");
  return std::make_shared<Column>(columns_[static_cast<std::size_t>(index)], index);
}

std::shared_ptr<Column> ColumnCollection::GetColumnByName(const std::string& name) const {
  return GetColumnByIndex(RequireColumn(columns_, name));
}

std::int32_t ColumnCollection::IndexOfColumnName(const std::string& name) const {
  return IndexOfColumn(columns_, name);
}

DataTable::DataTable(RowSource& source) {
  auto rows = std::make_shared<Rows>();
  for (auto row = source.Next(); !row.empty(); row = source.Next()) {
    auto& values = rows->emplace_back();
    for (const Cell& cell : row) values.push_back(Own(cell));
  }
  rows_ = std::move(rows);
  // Asked for after the rows: a step can recompile a statement, which then describes its columns
  // anew.
  columns_ = source.Columns();
}

std::shared_ptr<DataReader> DataTable::CreateDataTableReader() const {
  return std::make_shared<DataReader>(std::make_unique<TableRows>(columns_, rows_));
}

void DataTable::ApplyDataTableFilter(const std::string& columnName, const std::string& pattern) {
  const auto column = static_cast<std::size_t>(RequireColumn(columns_, columnName));
  auto kept = std::make_shared<Rows>();
  std::string built;
  std::copy_if(rows_->begin(), rows_->end(), std::back_inserter(*kept), [&](const auto& row) {
    // sqlite3_strlike needs text that ends in a zero character, which a view doesn't promise.
    const std::string text(ToText(Borrow(row[column]), built));
    // A result of 0 means a match, and ASCII case doesn't count: "t%" keeps both "Track" and
    // "tag". The last argument sets no escape character, so "%" and "_" can't be matched
    // literally.
    return sqlite3_strlike(pattern.c_str(), text.c_str(), 0) == 0;
  });
  rows_ = std::move(kept);
}

}  // namespace vornask::local_engine
