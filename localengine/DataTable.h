// Tables in memory: what the engine knows of a result's columns, and the schema collections.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "ColumnInfo.h"
#include "Registry.h"
#include "Value.h"

namespace vornask::local_engine {

class DataReader;
class RowSource;

// One column of a table. What SQLite has no notion of answers as an ordinary column does.
class Column {
 public:
  Column(ColumnInfo info, std::int32_t ordinal) : info_(std::move(info)), ordinal_(ordinal) {}

  static Status ReleaseColumn(Handle handle) { return Registry::Get().Release<Column>(handle); }
  bool GetColumnAllowDBNull() const { return info_.allowNull; }
  bool GetColumnAutoIncrement() const { return info_.autoIncrement; }
  std::int64_t GetColumnAutoIncrementSeed() const { return 0; }
  std::int64_t GetColumnAutoIncrementStep() const { return 1; }
  const std::string& GetColumnCaption() const { return info_.name; }
  const std::string& GetColumnName() const { return info_.name; }
  std::int32_t GetColumnDataType() const { return static_cast<std::int32_t>(info_.type); }
  std::int32_t GetColumnDateTimeMode() const { return 3; }  // unspecified, written as local time
  std::string GetColumnDefaultValue() const { return {}; }
  std::string GetColumnExpression() const { return {}; }
  std::int32_t GetColumnMaxLength() const { return info_.size.value_or(-1); }
  std::int32_t GetColumnOrdinal() const { return ordinal_; }
  std::string GetColumnPrefix() const { return {}; }
  bool GetColumnReadOnly() const { return true; }
  bool GetColumnUnique() const { return false; }

 private:
  ColumnInfo info_;
  std::int32_t ordinal_;
};

class ColumnCollection {
 public:
  explicit ColumnCollection(std::vector<ColumnInfo> columns) : columns_(std::move(columns)) {}

  static Status ReleaseColumnCollection(Handle handle) {
    return Registry::Get().Release<ColumnCollection>(handle);
  }
  std::int32_t GetColumnsCount() const { return static_cast<std::int32_t>(columns_.size()); }
  std::shared_ptr<Column> GetColumnByIndex(std::int32_t index) const;
  std::shared_ptr<Column> GetColumnByName(const std::string& name) const;
  bool ContainsColumnName(const std::string& name) const { return IndexOfColumnName(name) >= 0; }
  std::int32_t IndexOfColumnName(const std::string& name) const;  // -1: none

 private:
  std::vector<ColumnInfo> columns_;
};

// The index of the column of that name, without regard to case; -1 when there is none.
std::int32_t IndexOfColumn(std::span<const ColumnInfo> columns, std::string_view name);

class DataTable {
 public:
  using Rows = std::vector<std::vector<Value>>;

  DataTable(std::vector<ColumnInfo> columns, Rows rows)
      : columns_(std::move(columns)), rows_(std::make_shared<Rows>(std::move(rows))) {}
  // Copies all rows of a source.
  explicit DataTable(RowSource& source);

  static Status ReleaseDataTable(Handle handle) {
    return Registry::Get().Release<DataTable>(handle);
  }
  std::shared_ptr<DataReader> CreateDataTableReader() const;
  std::shared_ptr<ColumnCollection> GetDataTableColumns() const {
    return std::make_shared<ColumnCollection>(columns_);
  }
  // Keeps the rows whose value is like the pattern, "%" standing for any text and "_" for one
  // character. Readers made before still see all rows.
  void ApplyDataTableFilter(const std::string& columnName, const std::string& pattern);

 private:
  std::vector<ColumnInfo> columns_;
  std::shared_ptr<const Rows> rows_;
};

}  // namespace vornask::local_engine
