// Puts many rows into one table. The caller names the table and its columns and hands over the
// values cell by cell, in the order of the rows; each row goes to the database when the next one
// begins, by one INSERT that is prepared once. Whoever wants all rows or none, or many rows
// quickly, loads them in a transaction.
//
// Life: construct, name table and columns; Prepare; PutColumnData for every value; FlushRows for
// the last row; Finish, or Prepare for another load.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Variant.h"
#include "typemap/DataTypes.h"

namespace vornask {

class TFieldDesc;
class TQXCommand;
class TQXConnection;

struct TQXLoaderColumn {
  TQXLoaderColumn(std::string_view name, TDataType dataType) : Name(name), DataType(dataType) {}
  explicit TQXLoaderColumn(const TFieldDesc& field);  // the column that the field comes from

  std::string Name;
  TDataType DataType;
  TDataType SubDataType = dkUnknown;
  std::int32_t Size = 0;  // of texts and bytes, where it is known
};

class TQXLoader {
 public:
  explicit TQXLoader(TQXConnection& connection);  // which outlives the loader
  ~TQXLoader();

  std::string TableName;  // as in a statement
  std::vector<TQXLoaderColumn> Columns;
  bool NullAfterRow = true;  // else a row takes over what it isn't given from the one before

  // Exception "TableName must be defined".
  void Prepare();
  // Columns count from 0, rows from 1. A row that the database refuses can be changed and loaded
  // again.
  void PutColumnData(std::int32_t column, std::int32_t row, const TVariant& value);
  void FlushRows();
  void Finish();

  std::int32_t ColumnByName(std::string_view name) const;  // Exception "Invalid column name"
  std::int32_t GetLoadedRows() const { return loadedRows_; }

 private:
  TQXConnection& connection_;
  std::unique_ptr<TQXCommand> command_;  // null unless prepared
  std::int32_t currentRow_ = 0;
  std::int32_t loadedRows_ = 0;
};

}  // namespace vornask
