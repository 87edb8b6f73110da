#include "engine/bridge/AdoNetDataReader.h"

#include <exception>
#include <utility>

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/Messages.h"

namespace vornask {

TAdoNetDataReader::TAdoNetDataReader(std::shared_ptr<IAdoNetDataReader> reader)
    : reader_(std::move(reader)) {}

TAdoNetDataReader::~TAdoNetDataReader() {
  try {
    Close();
  } catch (const std::exception&) {
    // Its rows aren't wanted any more.
  }
}

void TAdoNetDataReader::Close() {
  if (!std::exchange(isClosed_, true)) reader_->CloseDataReader();
}

std::unique_ptr<TAdoNetMetaDataReader> TAdoNetDataReader::GetSchemaTable() {
  std::shared_ptr<IAdoNetDataTable> table = reader_->GetDataReaderSchemaTable();
  if (!table) throw EAdoNetError(0, adonetconsts::sReturnsNoRows);
  return std::make_unique<TAdoNetMetaDataReader>(std::move(table));
}

TAdoNetMetaDataReader::TAdoNetMetaDataReader(std::shared_ptr<IAdoNetDataTable> table)
    : TAdoNetDataReader(table->CreateDataTableReader()),
      table_(std::move(table)),
      columns_(table_->GetDataTableColumns()) {}

std::string TAdoNetMetaDataReader::GetString(std::int32_t column) {
  return IsNull(column) ? std::string() : GetEngineReader().GetFieldAsString(column);
}

bool TAdoNetMetaDataReader::GetBoolean(std::int32_t column, bool defaultValue) {
  return IsNull(column) ? defaultValue : GetEngineReader().GetFieldAsBoolean(column);
}

std::int16_t TAdoNetMetaDataReader::GetInt16(std::int32_t column) {
  return IsNull(column) ? std::int16_t{0} : GetEngineReader().GetFieldAsInt16(column);
}

std::int32_t TAdoNetMetaDataReader::GetInt32(std::int32_t column, std::int32_t defaultValue) {
  return IsNull(column) ? defaultValue : GetEngineReader().GetFieldAsInt32(column);
}

}  // namespace vornask
