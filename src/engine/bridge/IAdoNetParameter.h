// The parameters of an engine command, and the collection that the engine matches with the
// statement. Each operation asks the engine: nothing is cached here.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/bridge/AdoNetTypes.h"
#include "engine/bridge/EngineHandle.h"

namespace vornask {

// A value for the engine or from it: name, type and direction first, then one SetParameterAs...
// Decimals and money are texts with the separator that the factory was given.
class IAdoNetParameter final : public TEngineObject<&TAdoNetApi::ReleaseParameter> {
 public:
  using TEngineObject::TEngineObject;

  bool GetParameterIsNullable();
  std::string GetParameterName();
  void SetParameterName(std::string_view value);
  TAdoNetType GetParameterDbType();
  void SetParameterDbType(TAdoNetType value);
  TAdoNetParameterDirection GetParameterDirection();
  void SetParameterDirection(TAdoNetParameterDirection value);
  std::int16_t GetParameterPrecision();
  void SetParameterPrecision(std::int16_t value);
  std::int16_t GetParameterScale();
  void SetParameterScale(std::int16_t value);
  std::int32_t GetParameterSize();
  void SetParameterSize(std::int32_t value);
  void ClearParameter();
  bool GetParameterIsDBNull();
  bool GetParameterAsBoolean();
  void SetParameterAsBoolean(bool value);
  std::uint8_t GetParameterAsByte();
  void SetParameterAsByte(std::uint8_t value);
  std::uint16_t GetParameterAsUInt16();
  void SetParameterAsUInt16(std::uint16_t value);
  std::uint32_t GetParameterAsUInt32();
  void SetParameterAsUInt32(std::uint32_t value);
  std::uint64_t GetParameterAsUInt64();
  void SetParameterAsUInt64(std::uint64_t value);
  std::int8_t GetParameterAsSByte();
  void SetParameterAsSByte(std::int8_t value);
  std::int16_t GetParameterAsInt16();
  void SetParameterAsInt16(std::int16_t value);
  std::int32_t GetParameterAsInt32();
  void SetParameterAsInt32(std::int32_t value);
  std::int64_t GetParameterAsInt64();
  void SetParameterAsInt64(std::int64_t value);
  float GetParameterAsFloat();
  void SetParameterAsFloat(float value);
  double GetParameterAsDouble();
  void SetParameterAsDouble(double value);
  std::string GetParameterAsDecimal();
  void SetParameterAsDecimal(std::string_view value);
  std::string GetParameterAsCurrency();
  void SetParameterAsCurrency(std::string_view value);
  TDateTime GetParameterAsDateTime();
  void SetParameterAsDateTime(TDateTime value);
  std::int64_t GetParameterAsCharpTicks();
  void SetParameterAsCharpTicks(std::int64_t value);
  TDateTimeOffset GetParameterAsDateTimeOffset();
  void SetParameterAsDateTimeOffset(TDateTime value, std::int32_t timeZone);
  TTicksOffset GetParameterAsCharpTicksOffset();
  void SetParameterAsCharpTicksOffset(std::int64_t value, std::int32_t timeZone);
  std::string GetParameterAsAnsiString();
  void SetParameterAsAnsiString(std::string_view value);
  std::string GetParameterAsString();
  void SetParameterAsString(std::string_view value);
  void SetParameterAsString(std::u16string_view value);
  std::string GetParameterAsGuid();
  void SetParameterAsGuid(std::string_view value);
  std::string GetParameterAsXML();
  void SetParameterAsXML(std::string_view value);
  TBytes GetParameterAsBytes();
  void SetParameterAsBytes(std::span<const std::uint8_t> value);
};

// Positions count from 0. A parameter in the collection still belongs to who created it.
class IAdoNetParameterCollection final
    : public TEngineObject<&TAdoNetApi::ReleaseParameterCollection> {
 public:
  using TEngineObject::TEngineObject;

  std::int32_t GetParametersCount();
  bool GetParameterIsFixedSize();
  bool GetParameterIsReadOnly();
  std::shared_ptr<IAdoNetParameter> GetParameterByIndex(std::int32_t index);
  std::shared_ptr<IAdoNetParameter> GetParameterByName(std::string_view parameterName);
  bool ContainsParameter(const IAdoNetParameter& parameter);
  bool ContainsParameterName(std::string_view parameterName);
  std::int32_t IndexOfParameter(const IAdoNetParameter& parameter);
  std::int32_t IndexOfParameterName(std::string_view parameterName);
  std::int32_t AddParameter(const IAdoNetParameter& parameter);
  void InsertParameter(std::int32_t index, const IAdoNetParameter& parameter);
  void RemoveParameter(const IAdoNetParameter& parameter);
  void RemoveParameterAt(std::int32_t index);
  void RemoveParameterAtName(std::string_view parameterName);
  void ClearParameters();
};

}  // namespace vornask
