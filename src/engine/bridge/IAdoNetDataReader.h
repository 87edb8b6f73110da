// Rows that the engine answers with, and the tables and columns that describe them. Columns count
// from 0.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "engine/bridge/AdoNetTypes.h"
#include "engine/bridge/EngineHandle.h"

namespace vornask {

class IAdoNetDataReader;

class IAdoNetColumn final : public TEngineObject<&TAdoNetApi::ReleaseColumn> {
 public:
  using TEngineObject::TEngineObject;

  bool GetColumnAllowDBNull();
  bool GetColumnAutoIncrement();
  std::int64_t GetColumnAutoIncrementSeed();
  std::int64_t GetColumnAutoIncrementStep();
  std::string GetColumnCaption();
  std::string GetColumnName();
  TAdoNetType GetColumnDataType();
  TAdoNetDateTimeMode GetColumnDateTimeMode();
  std::string GetColumnDefaultValue();
  std::string GetColumnExpression();
  std::int32_t GetColumnMaxLength();
  std::int32_t GetColumnOrdinal();
  std::string GetColumnPrefix();
  bool GetColumnReadOnly();
  bool GetColumnUnique();
};

class IAdoNetColumnCollection final : public TEngineObject<&TAdoNetApi::ReleaseColumnCollection> {
 public:
  using TEngineObject::TEngineObject;

  std::int32_t GetColumnsCount();
  std::shared_ptr<IAdoNetColumn> GetColumnByIndex(std::int32_t index);
  std::shared_ptr<IAdoNetColumn> GetColumnByName(std::string_view columnName);
  bool ContainsColumnName(std::string_view columnName);
  std::int32_t IndexOfColumnName(std::string_view columnName);
};

// A result that the engine holds whole: a schema collection, or the description of a reader.
class IAdoNetDataTable final : public TEngineObject<&TAdoNetApi::ReleaseDataTable> {
 public:
  using TEngineObject::TEngineObject;
  static constexpr bool kMayBeMissing = true;

  std::shared_ptr<IAdoNetDataReader> CreateDataTableReader();
  std::shared_ptr<IAdoNetColumnCollection> GetDataTableColumns();
  void ApplyDataTableFilter(std::string_view columnName, std::string_view pattern);
};

// The current row of a reader. Who keeps a std::shared_ptr to it keeps the reader alive.
class IAdoNetDataRecord : public TEngineObject<&TAdoNetApi::ReleaseDataReader> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetFieldName(std::int32_t column);
  std::int32_t GetFieldOrdinal(std::string_view value);
  bool GetFieldIsDBNull(std::int32_t column);
  bool GetFieldAsBoolean(std::int32_t column);
  std::uint8_t GetFieldAsByte(std::int32_t column);
  std::int16_t GetFieldAsInt16(std::int32_t column);
  std::int32_t GetFieldAsInt32(std::int32_t column);
  std::int64_t GetFieldAsInt64(std::int32_t column);
  float GetFieldAsFloat(std::int32_t column);
  double GetFieldAsDouble(std::int32_t column);
  std::string GetFieldAsDecimal(std::int32_t column);
  TDateTime GetFieldAsDateTime(std::int32_t column);
  std::int64_t GetFieldAsCharpTicks(std::int32_t column);
  TDateTime GetFieldAsUtcDateTime(std::int32_t column);
  std::int64_t GetFieldAsUtcCharpTicks(std::int32_t column);
  TDateTimeOffset GetFieldAsDateTimeOffset(std::int32_t column);
  TTicksOffset GetFieldAsCharpTicksOffset(std::int32_t column);
  std::string GetFieldAsString(std::int32_t column);
  std::string GetFieldAsGuid(std::int32_t column);
  std::string GetFieldAsXML(std::int32_t column);
  TBytes GetFieldAsBytes(std::int32_t column);
  std::uint16_t GetFieldDBType(std::int32_t column);

  // Text and bytes in the engine's own memory, for callers that copy them to their place or convert
  // them into a buffer of their own. They stay there as long as the result lives.
  TEngineText ReadFieldName(std::int32_t column);
  TEngineText ReadFieldText(std::int32_t column);
  TEngineBytes ReadFieldBytes(std::int32_t column);

 protected:
  ~IAdoNetDataRecord() = default;
};

// Stands before the first row until ReadDataReader, which answers false after the last.
class IAdoNetDataReader final : public IAdoNetDataRecord {
 public:
  using IAdoNetDataRecord::IAdoNetDataRecord;

  std::int32_t GetDataReaderDepth();
  std::int32_t GetDataReaderFieldCount();
  bool GetDataReaderHasRows();
  bool GetDataReaderIsClosed();
  std::int32_t GetDataReaderRecordsAffected();
  std::int32_t GetDataReaderVisibleFieldCount();
  std::shared_ptr<IAdoNetDataTable> GetDataReaderSchemaTable();
  bool NextDataReaderResult();
  bool ReadDataReader();
  void CloseDataReader();
};

}  // namespace vornask
