// The parameters of an engine command, and the collection that the engine matches with the
// statement. Each operation asks the engine: nothing is cached here.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/AdoNetTypes.h"
#include "engine/EngineCall.h"

namespace vornask {

// A value for the engine or from it: name, type and direction first, then one SetParameterAs...
// Decimals and money are texts with the separator that the factory was given.
class IAdoNetParameter final : public TEngineObject<&TAdoNetApi::ReleaseParameter> {
 public:
  using TEngineObject::TEngineObject;

  bool GetParameterIsNullable() { return Call<&Api::GetParameterIsNullable>(); }
  std::string GetParameterName() { return Call<&Api::GetParameterName>(); }
  void SetParameterName(std::string_view value) { Call<&Api::SetParameterName>(value); }
  TAdoNetType GetParameterDbType() { return Call<&Api::GetParameterDbType>(); }
  void SetParameterDbType(TAdoNetType value) { Call<&Api::SetParameterDbType>(value); }
  TAdoNetParameterDirection GetParameterDirection() { return Call<&Api::GetParameterDirection>(); }
  void SetParameterDirection(TAdoNetParameterDirection value) {
    Call<&Api::SetParameterDirection>(value);
  }
  std::int16_t GetParameterPrecision() { return Call<&Api::GetParameterPrecision>(); }
  void SetParameterPrecision(std::int16_t value) { Call<&Api::SetParameterPrecision>(value); }
  std::int16_t GetParameterScale() { return Call<&Api::GetParameterScale>(); }
  void SetParameterScale(std::int16_t value) { Call<&Api::SetParameterScale>(value); }
  std::int32_t GetParameterSize() { return Call<&Api::GetParameterSize>(); }
  void SetParameterSize(std::int32_t value) { Call<&Api::SetParameterSize>(value); }
  void ClearParameter() { Call<&Api::ClearParameter>(); }
  bool GetParameterIsDBNull() { return Call<&Api::GetParameterIsDBNull>(); }
  bool GetParameterAsBoolean() { return Call<&Api::GetParameterAsBoolean>(); }
  void SetParameterAsBoolean(bool value) { Call<&Api::SetParameterAsBoolean>(value); }
  std::uint8_t GetParameterAsByte() { return Call<&Api::GetParameterAsByte>(); }
  void SetParameterAsByte(std::uint8_t value) { Call<&Api::SetParameterAsByte>(value); }
  std::uint16_t GetParameterAsUInt16() { return Call<&Api::GetParameterAsUInt16>(); }
  void SetParameterAsUInt16(std::uint16_t value) { Call<&Api::SetParameterAsUInt16>(value); }
  std::uint32_t GetParameterAsUInt32() { return Call<&Api::GetParameterAsUInt32>(); }
  void SetParameterAsUInt32(std::uint32_t value) { Call<&Api::SetParameterAsUInt32>(value); }
  std::uint64_t GetParameterAsUInt64() { return Call<&Api::GetParameterAsUInt64>(); }
  void SetParameterAsUInt64(std::uint64_t value) { Call<&Api::SetParameterAsUInt64>(value); }
  std::int8_t GetParameterAsSByte() { return Call<&Api::GetParameterAsSByte>(); }
  void SetParameterAsSByte(std::int8_t value) { Call<&Api::SetParameterAsSByte>(value); }
  std::int16_t GetParameterAsInt16() { return Call<&Api::GetParameterAsInt16>(); }
  void SetParameterAsInt16(std::int16_t value) { Call<&Api::SetParameterAsInt16>(value); }
  std::int32_t GetParameterAsInt32() { return Call<&Api::GetParameterAsInt32>(); }
  void SetParameterAsInt32(std::int32_t value) { Call<&Api::SetParameterAsInt32>(value); }
  std::int64_t GetParameterAsInt64() { return Call<&Api::GetParameterAsInt64>(); }
  void SetParameterAsInt64(std::int64_t value) { Call<&Api::SetParameterAsInt64>(value); }
  float GetParameterAsFloat() { return Call<&Api::GetParameterAsFloat>(); }
  void SetParameterAsFloat(float value) { Call<&Api::SetParameterAsFloat>(value); }
  double GetParameterAsDouble() { return Call<&Api::GetParameterAsDouble>(); }
  void SetParameterAsDouble(double value) { Call<&Api::SetParameterAsDouble>(value); }
  std::string GetParameterAsDecimal() { return Call<&Api::GetParameterAsDecimal>(); }
  void SetParameterAsDecimal(std::string_view value) { Call<&Api::SetParameterAsDecimal>(value); }
  std::string GetParameterAsCurrency() { return Call<&Api::GetParameterAsCurrency>(); }
  void SetParameterAsCurrency(std::string_view value) { Call<&Api::SetParameterAsCurrency>(value); }
  TDateTime GetParameterAsDateTime() { return Call<&Api::GetParameterAsDateTime>(); }
  void SetParameterAsDateTime(TDateTime value) { Call<&Api::SetParameterAsDateTime>(value); }
  std::int64_t GetParameterAsCharpTicks() { return Call<&Api::GetParameterAsCharpTicks>(); }
  void SetParameterAsCharpTicks(std::int64_t value) { Call<&Api::SetParameterAsCharpTicks>(value); }
  TDateTimeOffset GetParameterAsDateTimeOffset() {
    return Call<&Api::GetParameterAsDateTimeOffset>();
  }
  void SetParameterAsDateTimeOffset(TDateTime value, std::int32_t timeZone) {
    Call<&Api::SetParameterAsDateTimeOffset>(value, timeZone);
  }
  TTicksOffset GetParameterAsCharpTicksOffset() {
    return Call<&Api::GetParameterAsCharpTicksOffset>();
  }
  void SetParameterAsCharpTicksOffset(std::int64_t value, std::int32_t timeZone) {
    Call<&Api::SetParameterAsCharpTicksOffset>(value, timeZone);
  }
  std::string GetParameterAsAnsiString() { return Call<&Api::GetParameterAsAnsiString>(); }
  void SetParameterAsAnsiString(std::string_view value) {
    Call<&Api::SetParameterAsAnsiString>(value);
  }
  std::string GetParameterAsString() { return Call<&Api::GetParameterAsString>(); }
  void SetParameterAsString(std::string_view value) { Call<&Api::SetParameterAsString>(value); }
  void SetParameterAsString(std::u16string_view value) { Call<&Api::SetParameterAsString>(value); }
  std::string GetParameterAsGuid() { return Call<&Api::GetParameterAsGuid>(); }
  void SetParameterAsGuid(std::string_view value) { Call<&Api::SetParameterAsGuid>(value); }
  std::string GetParameterAsXML() { return Call<&Api::GetParameterAsXML>(); }
  void SetParameterAsXML(std::string_view value) { Call<&Api::SetParameterAsXML>(value); }
  TBytes GetParameterAsBytes() { return Call<&Api::GetParameterAsBytes>(); }
  void SetParameterAsBytes(std::span<const std::uint8_t> value) {
    Call<&Api::SetParameterAsBytes>(value);
  }
};

// Positions count from 0. A parameter in the collection still belongs to who created it.
class IAdoNetParameterCollection final
    : public TEngineObject<&TAdoNetApi::ReleaseParameterCollection> {
 public:
  using TEngineObject::TEngineObject;

  std::int32_t GetParametersCount() { return Call<&Api::GetParametersCount>(); }
  bool GetParameterIsFixedSize() { return Call<&Api::GetParameterIsFixedSize>(); }
  bool GetParameterIsReadOnly() { return Call<&Api::GetParameterIsReadOnly>(); }
  std::shared_ptr<IAdoNetParameter> GetParameterByIndex(std::int32_t index) {
    return Call<&Api::GetParameterByIndex>(index);
  }
  std::shared_ptr<IAdoNetParameter> GetParameterByName(std::string_view parameterName) {
    return Call<&Api::GetParameterByName>(parameterName);
  }
  bool ContainsParameter(const IAdoNetParameter& parameter) {
    return Call<&Api::ContainsParameter>(parameter);
  }
  bool ContainsParameterName(std::string_view parameterName) {
    return Call<&Api::ContainsParameterName>(parameterName);
  }
  std::int32_t IndexOfParameter(const IAdoNetParameter& parameter) {
    return Call<&Api::IndexOfParameter>(parameter);
  }
  std::int32_t IndexOfParameterName(std::string_view parameterName) {
    return Call<&Api::IndexOfParameterName>(parameterName);
  }
  std::int32_t AddParameter(const IAdoNetParameter& parameter) {
    return Call<&Api::AddParameter>(parameter);
  }
  void InsertParameter(std::int32_t index, const IAdoNetParameter& parameter) {
    Call<&Api::InsertParameter>(index, parameter);
  }
  void RemoveParameter(const IAdoNetParameter& parameter) {
    Call<&Api::RemoveParameter>(parameter);
  }
  void RemoveParameterAt(std::int32_t index) { Call<&Api::RemoveParameterAt>(index); }
  void RemoveParameterAtName(std::string_view parameterName) {
    Call<&Api::RemoveParameterAtName>(parameterName);
  }
  void ClearParameters() { Call<&Api::ClearParameters>(); }
};

}  // namespace vornask
