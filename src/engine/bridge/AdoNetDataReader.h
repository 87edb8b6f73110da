// Readers of what the engine answers with. A reader owns the engine's and closes it, so that the
// connection is free for the next statement.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/bridge/IAdoNetDataReader.h"

namespace vornask {

class TAdoNetMetaDataReader;

class TAdoNetDataReader {
 public:
  explicit TAdoNetDataReader(std::shared_ptr<IAdoNetDataReader> reader);
  ~TAdoNetDataReader();
  TAdoNetDataReader(const TAdoNetDataReader&) = delete;
  TAdoNetDataReader& operator=(const TAdoNetDataReader&) = delete;

  IAdoNetDataReader& GetEngineReader() { return *reader_; }
  bool Read() { return reader_->ReadDataReader(); }
  void Close();  // once; the destructor does it without reporting a failure

  std::unique_ptr<TAdoNetMetaDataReader> GetSchemaTable();  // a row for each column

 private:
  std::shared_ptr<IAdoNetDataReader> reader_;
  bool isClosed_ = false;
};

// Reads an engine table whose columns are known by name. A value that is null, or whose column the
// table doesn't have (column -1), is the default.
class TAdoNetMetaDataReader final : public TAdoNetDataReader {
 public:
  explicit TAdoNetMetaDataReader(std::shared_ptr<IAdoNetDataTable> table);

  std::int32_t IndexOfColumn(std::string_view name) { return columns_->IndexOfColumnName(name); }

  bool IsNull(std::int32_t column) {
    return column < 0 || GetEngineReader().GetFieldIsDBNull(column);
  }
  std::string GetString(std::int32_t column);
  bool GetBoolean(std::int32_t column, bool defaultValue = false);
  std::int16_t GetInt16(std::int32_t column);
  std::int32_t GetInt32(std::int32_t column, std::int32_t defaultValue = 0);

 private:
  std::shared_ptr<IAdoNetDataTable> table_;  // the engine's reader may need it to the end
  std::shared_ptr<IAdoNetColumnCollection> columns_;
};

}  // namespace vornask
