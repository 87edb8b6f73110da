#include "engine/bridge/IAdoNetDataReader.h"

#include "engine/bridge/EngineCall.h"

namespace vornask {

using Api = TAdoNetApi;

// ---- IAdoNetColumn

bool IAdoNetColumn::GetColumnAllowDBNull() { return Call<&Api::GetColumnAllowDBNull>(*this); }
bool IAdoNetColumn::GetColumnAutoIncrement() { return Call<&Api::GetColumnAutoIncrement>(*this); }
std::int64_t IAdoNetColumn::GetColumnAutoIncrementSeed() {
  return Call<&Api::GetColumnAutoIncrementSeed>(*this);
}
std::int64_t IAdoNetColumn::GetColumnAutoIncrementStep() {
  return Call<&Api::GetColumnAutoIncrementStep>(*this);
}
std::string IAdoNetColumn::GetColumnCaption() { return Call<&Api::GetColumnCaption>(*this); }
std::string IAdoNetColumn::GetColumnName() { return Call<&Api::GetColumnName>(*this); }
TAdoNetType IAdoNetColumn::GetColumnDataType() { return Call<&Api::GetColumnDataType>(*this); }
TAdoNetDateTimeMode IAdoNetColumn::GetColumnDateTimeMode() {
  return Call<&Api::GetColumnDateTimeMode>(*this);
}
std::string IAdoNetColumn::GetColumnDefaultValue() {
  return Call<&Api::GetColumnDefaultValue>(*this);
}
std::string IAdoNetColumn::GetColumnExpression() { return Call<&Api::GetColumnExpression>(*this); }
std::int32_t IAdoNetColumn::GetColumnMaxLength() { return Call<&Api::GetColumnMaxLength>(*this); }
std::int32_t IAdoNetColumn::GetColumnOrdinal() { return Call<&Api::GetColumnOrdinal>(*this); }
std::string IAdoNetColumn::GetColumnPrefix() { return Call<&Api::GetColumnPrefix>(*this); }
bool IAdoNetColumn::GetColumnReadOnly() { return Call<&Api::GetColumnReadOnly>(*this); }
bool IAdoNetColumn::GetColumnUnique() { return Call<&Api::GetColumnUnique>(*this); }

// ---- IAdoNetColumnCollection

std::int32_t IAdoNetColumnCollection::GetColumnsCount() {
  return Call<&Api::GetColumnsCount>(*this);
}
std::shared_ptr<IAdoNetColumn> IAdoNetColumnCollection::GetColumnByIndex(std::int32_t index) {
  return Call<&Api::GetColumnByIndex>(*this, index);
}
std::shared_ptr<IAdoNetColumn> IAdoNetColumnCollection::GetColumnByName(
    std::string_view columnName) {
  return Call<&Api::GetColumnByName>(*this, columnName);
}
bool IAdoNetColumnCollection::ContainsColumnName(std::string_view columnName) {
  return Call<&Api::ContainsColumnName>(*this, columnName);
}
std::int32_t IAdoNetColumnCollection::IndexOfColumnName(std::string_view columnName) {
  return Call<&Api::IndexOfColumnName>(*this, columnName);
}

// ---- IAdoNetDataTable

std::shared_ptr<IAdoNetDataReader> IAdoNetDataTable::CreateDataTableReader() {
  return Call<&Api::CreateDataTableReader>(*this);
}
std::shared_ptr<IAdoNetColumnCollection> IAdoNetDataTable::GetDataTableColumns() {
  return Call<&Api::GetDataTableColumns>(*this);
}
void IAdoNetDataTable::ApplyDataTableFilter(std::string_view columnName, std::string_view pattern) {
  Call<&Api::ApplyDataTableFilter>(*this, columnName, pattern);
}

// ---- IAdoNetDataRecord

std::string IAdoNetDataRecord::GetFieldName(std::int32_t column) {
  return Call<&Api::GetFieldName>(*this, column);
}
std::int32_t IAdoNetDataRecord::GetFieldOrdinal(std::string_view value) {
  return Call<&Api::GetFieldOrdinal>(*this, value);
}
bool IAdoNetDataRecord::GetFieldIsDBNull(std::int32_t column) {
  return Call<&Api::GetFieldIsDBNull>(*this, column);
}
bool IAdoNetDataRecord::GetFieldAsBoolean(std::int32_t column) {
  return Call<&Api::GetFieldAsBoolean>(*this, column);
}
std::uint8_t IAdoNetDataRecord::GetFieldAsByte(std::int32_t column) {
  return Call<&Api::GetFieldAsByte>(*this, column);
}
std::int16_t IAdoNetDataRecord::GetFieldAsInt16(std::int32_t column) {
  return Call<&Api::GetFieldAsInt16>(*this, column);
}
std::int32_t IAdoNetDataRecord::GetFieldAsInt32(std::int32_t column) {
  return Call<&Api::GetFieldAsInt32>(*this, column);
}
std::int64_t IAdoNetDataRecord::GetFieldAsInt64(std::int32_t column) {
  return Call<&Api::GetFieldAsInt64>(*this, column);
}
float IAdoNetDataRecord::GetFieldAsFloat(std::int32_t column) {
  return Call<&Api::GetFieldAsFloat>(*this, column);
}
double IAdoNetDataRecord::GetFieldAsDouble(std::int32_t column) {
  return Call<&Api::GetFieldAsDouble>(*this, column);
}
std::string IAdoNetDataRecord::GetFieldAsDecimal(std::int32_t column) {
  return Call<&Api::GetFieldAsDecimal>(*this, column);
}
TDateTime IAdoNetDataRecord::GetFieldAsDateTime(std::int32_t column) {
  return Call<&Api::GetFieldAsDateTime>(*this, column);
}
std::int64_t IAdoNetDataRecord::GetFieldAsCharpTicks(std::int32_t column) {
  return Call<&Api::GetFieldAsCharpTicks>(*this, column);
}
TDateTime IAdoNetDataRecord::GetFieldAsUtcDateTime(std::int32_t column) {
  return Call<&Api::GetFieldAsUtcDateTime>(*this, column);
}
std::int64_t IAdoNetDataRecord::GetFieldAsUtcCharpTicks(std::int32_t column) {
  return Call<&Api::GetFieldAsUtcCharpTicks>(*this, column);
}
TDateTimeOffset IAdoNetDataRecord::GetFieldAsDateTimeOffset(std::int32_t column) {
  return Call<&Api::GetFieldAsDateTimeOffset>(*this, column);
}
TTicksOffset IAdoNetDataRecord::GetFieldAsCharpTicksOffset(std::int32_t column) {
  return Call<&Api::GetFieldAsCharpTicksOffset>(*this, column);
}
std::string IAdoNetDataRecord::GetFieldAsString(std::int32_t column) {
  return Call<&Api::GetFieldAsString>(*this, column);
}
std::string IAdoNetDataRecord::GetFieldAsGuid(std::int32_t column) {
  return Call<&Api::GetFieldAsGuid>(*this, column);
}
std::string IAdoNetDataRecord::GetFieldAsXML(std::int32_t column) {
  return Call<&Api::GetFieldAsXML>(*this, column);
}
TBytes IAdoNetDataRecord::GetFieldAsBytes(std::int32_t column) {
  return Call<&Api::GetFieldAsBytes>(*this, column);
}
std::uint16_t IAdoNetDataRecord::GetFieldDBType(std::int32_t column) {
  return Call<&Api::GetFieldDBType>(*this, column);
}
TEngineText IAdoNetDataRecord::ReadFieldName(std::int32_t column) {
  return Call<&Api::GetFieldName>(*this, column);
}
TEngineText IAdoNetDataRecord::ReadFieldText(std::int32_t column) {
  return Call<&Api::GetFieldAsString>(*this, column);
}
TEngineBytes IAdoNetDataRecord::ReadFieldBytes(std::int32_t column) {
  return Call<&Api::GetFieldAsBytes>(*this, column);
}

// ---- IAdoNetDataReader

std::int32_t IAdoNetDataReader::GetDataReaderDepth() {
  return Call<&Api::GetDataReaderDepth>(*this);
}
std::int32_t IAdoNetDataReader::GetDataReaderFieldCount() {
  return Call<&Api::GetDataReaderFieldCount>(*this);
}
bool IAdoNetDataReader::GetDataReaderHasRows() { return Call<&Api::GetDataReaderHasRows>(*this); }
bool IAdoNetDataReader::GetDataReaderIsClosed() { return Call<&Api::GetDataReaderIsClosed>(*this); }
std::int32_t IAdoNetDataReader::GetDataReaderRecordsAffected() {
  return Call<&Api::GetDataReaderRecordsAffected>(*this);
}
std::int32_t IAdoNetDataReader::GetDataReaderVisibleFieldCount() {
  return Call<&Api::GetDataReaderVisibleFieldCount>(*this);
}
std::shared_ptr<IAdoNetDataTable> IAdoNetDataReader::GetDataReaderSchemaTable() {
  return Call<&Api::GetDataReaderSchemaTable>(*this);
}
bool IAdoNetDataReader::NextDataReaderResult() { return Call<&Api::NextDataReaderResult>(*this); }
bool IAdoNetDataReader::ReadDataReader() { return Call<&Api::ReadDataReader>(*this); }
void IAdoNetDataReader::CloseDataReader() { Call<&Api::CloseDataReader>(*this); }

}  // namespace vornask
