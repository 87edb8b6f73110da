// Rows that the engine answers with, and the tables and columns that describe them. Columns count
// from 0.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "engine/AdoNetTypes.h"
#include "engine/EngineCall.h"

namespace vornask {

class IAdoNetDataReader;

class IAdoNetColumn final : public TEngineObject<&TAdoNetApi::ReleaseColumn> {
 public:
  using TEngineObject::TEngineObject;

  bool GetColumnAllowDBNull() { return Call<&Api::GetColumnAllowDBNull>(); }
  bool GetColumnAutoIncrement() { return Call<&Api::GetColumnAutoIncrement>(); }
  std::int64_t GetColumnAutoIncrementSeed() { return Call<&Api::GetColumnAutoIncrementSeed>(); }
  std::int64_t GetColumnAutoIncrementStep() { return Call<&Api::GetColumnAutoIncrementStep>(); }
  std::string GetColumnCaption() { return Call<&Api::GetColumnCaption>(); }
  std::string GetColumnName() { return Call<&Api::GetColumnName>(); }
  TAdoNetType GetColumnDataType() { return Call<&Api::GetColumnDataType>(); }
  TAdoNetDateTimeMode GetColumnDateTimeMode() { return Call<&Api::GetColumnDateTimeMode>(); }
  std::string GetColumnDefaultValue() { return Call<&Api::GetColumnDefaultValue>(); }
  std::string GetColumnExpression() { return Call<&Api::GetColumnExpression>(); }
  std::int32_t GetColumnMaxLength() { return Call<&Api::GetColumnMaxLength>(); }
  std::int32_t GetColumnOrdinal() { return Call<&Api::GetColumnOrdinal>(); }
  std::string GetColumnPrefix() { return Call<&Api::GetColumnPrefix>(); }
  bool GetColumnReadOnly() { return Call<&Api::GetColumnReadOnly>(); }
  bool GetColumnUnique() { return Call<&Api::GetColumnUnique>(); }
};

class IAdoNetColumnCollection final : public TEngineObject<&TAdoNetApi::ReleaseColumnCollection> {
 public:
  using TEngineObject::TEngineObject;

  std::int32_t GetColumnsCount() { return Call<&Api::GetColumnsCount>(); }
  std::shared_ptr<IAdoNetColumn> GetColumnByIndex(std::int32_t index) {
    return Call<&Api::GetColumnByIndex>(index);
  }
  std::shared_ptr<IAdoNetColumn> GetColumnByName(std::string_view columnName) {
    return Call<&Api::GetColumnByName>(columnName);
  }
  bool ContainsColumnName(std::string_view columnName) {
    return Call<&Api::ContainsColumnName>(columnName);
  }
  std::int32_t IndexOfColumnName(std::string_view columnName) {
    return Call<&Api::IndexOfColumnName>(columnName);
  }
};

// A result that the engine holds whole: a schema collection, or the description of a reader.
class IAdoNetDataTable final : public TEngineObject<&TAdoNetApi::ReleaseDataTable> {
 public:
  using TEngineObject::TEngineObject;
  static constexpr bool kMayBeMissing = true;

  std::shared_ptr<IAdoNetDataReader> CreateDataTableReader();
  std::shared_ptr<IAdoNetColumnCollection> GetDataTableColumns() {
    return Call<&Api::GetDataTableColumns>();
  }
  void ApplyDataTableFilter(std::string_view columnName, std::string_view pattern) {
    Call<&Api::ApplyDataTableFilter>(columnName, pattern);
  }
};

// The current row of a reader. Who keeps a std::shared_ptr to it keeps the reader alive.
class IAdoNetDataRecord : public TEngineObject<&TAdoNetApi::ReleaseDataReader> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetFieldName(std::int32_t column) { return Call<&Api::GetFieldName>(column); }
  std::int32_t GetFieldOrdinal(std::string_view value) {
    return Call<&Api::GetFieldOrdinal>(value);
  }
  bool GetFieldIsDBNull(std::int32_t column) { return Call<&Api::GetFieldIsDBNull>(column); }
  bool GetFieldAsBoolean(std::int32_t column) { return Call<&Api::GetFieldAsBoolean>(column); }
  std::uint8_t GetFieldAsByte(std::int32_t column) { return Call<&Api::GetFieldAsByte>(column); }
  std::int16_t GetFieldAsInt16(std::int32_t column) { return Call<&Api::GetFieldAsInt16>(column); }
  std::int32_t GetFieldAsInt32(std::int32_t column) { return Call<&Api::GetFieldAsInt32>(column); }
  std::int64_t GetFieldAsInt64(std::int32_t column) { return Call<&Api::GetFieldAsInt64>(column); }
  float GetFieldAsFloat(std::int32_t column) { return Call<&Api::GetFieldAsFloat>(column); }
  double GetFieldAsDouble(std::int32_t column) { return Call<&Api::GetFieldAsDouble>(column); }
  std::string GetFieldAsDecimal(std::int32_t column) {
    return Call<&Api::GetFieldAsDecimal>(column);
  }
  TDateTime GetFieldAsDateTime(std::int32_t column) {
    return Call<&Api::GetFieldAsDateTime>(column);
  }
  std::int64_t GetFieldAsCharpTicks(std::int32_t column) {
    return Call<&Api::GetFieldAsCharpTicks>(column);
  }
  TDateTime GetFieldAsUtcDateTime(std::int32_t column) {
    return Call<&Api::GetFieldAsUtcDateTime>(column);
  }
  std::int64_t GetFieldAsUtcCharpTicks(std::int32_t column) {
    return Call<&Api::GetFieldAsUtcCharpTicks>(column);
  }
  TDateTimeOffset GetFieldAsDateTimeOffset(std::int32_t column) {
    return Call<&Api::GetFieldAsDateTimeOffset>(column);
  }
  TTicksOffset GetFieldAsCharpTicksOffset(std::int32_t column) {
    return Call<&Api::GetFieldAsCharpTicksOffset>(column);
  }
  std::string GetFieldAsString(std::int32_t column) { return Call<&Api::GetFieldAsString>(column); }
  std::string GetFieldAsGuid(std::int32_t column) { return Call<&Api::GetFieldAsGuid>(column); }
  std::string GetFieldAsXML(std::int32_t column) { return Call<&Api::GetFieldAsXML>(column); }
  TBytes GetFieldAsBytes(std::int32_t column) { return Call<&Api::GetFieldAsBytes>(column); }
  std::uint16_t GetFieldDBType(std::int32_t column) { return Call<&Api::GetFieldDBType>(column); }

  // The text of a column as UTF-16 in the engine's memory, for callers that copy it to its place or
  // convert it into a buffer of their own: use(std::u16string_view), valid only during the call.
  template <class Use>
  void ReadFieldText(std::int32_t column, Use&& use) {
    const TEngineText text = Call<&Api::GetFieldAsString>(column);
    use(text.Get());
  }
  // The same for bytes: use(std::span<const std::uint8_t>).
  template <class Use>
  void ReadFieldBytes(std::int32_t column, Use&& use) {
    const TEngineBytes bytes = Call<&Api::GetFieldAsBytes>(column);
    use(bytes.Get());
  }

 protected:
  ~IAdoNetDataRecord() = default;
};

// Stands before the first row until ReadDataReader, which answers false after the last.
class IAdoNetDataReader final : public IAdoNetDataRecord {
 public:
  using IAdoNetDataRecord::IAdoNetDataRecord;

  std::int32_t GetDataReaderDepth() { return Call<&Api::GetDataReaderDepth>(); }
  std::int32_t GetDataReaderFieldCount() { return Call<&Api::GetDataReaderFieldCount>(); }
  bool GetDataReaderHasRows() { return Call<&Api::GetDataReaderHasRows>(); }
  bool GetDataReaderIsClosed() { return Call<&Api::GetDataReaderIsClosed>(); }
  std::int32_t GetDataReaderRecordsAffected() { return Call<&Api::GetDataReaderRecordsAffected>(); }
  std::int32_t GetDataReaderVisibleFieldCount() {
    return Call<&Api::GetDataReaderVisibleFieldCount>();
  }
  std::shared_ptr<IAdoNetDataTable> GetDataReaderSchemaTable() {
    return Call<&Api::GetDataReaderSchemaTable>();
  }
  bool NextDataReaderResult() { return Call<&Api::NextDataReaderResult>(); }
  bool ReadDataReader() { return Call<&Api::ReadDataReader>(); }
  void CloseDataReader() { Call<&Api::CloseDataReader>(); }
};

inline std::shared_ptr<IAdoNetDataReader> IAdoNetDataTable::CreateDataTableReader() {
  return Call<&Api::CreateDataTableReader>();
}

}  // namespace vornask
