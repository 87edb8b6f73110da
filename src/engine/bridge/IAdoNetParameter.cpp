#include "engine/bridge/IAdoNetParameter.h"

#include "engine/bridge/EngineCall.h"

namespace vornask {

using Api = TAdoNetApi;

// ---- IAdoNetParameter

bool IAdoNetParameter::GetParameterIsNullable() {
  return Call<&Api::GetParameterIsNullable>(*this);
}
std::string IAdoNetParameter::GetParameterName() { return Call<&Api::GetParameterName>(*this); }
void IAdoNetParameter::SetParameterName(std::string_view value) {
  Call<&Api::SetParameterName>(*this, value);
}
TAdoNetType IAdoNetParameter::GetParameterDbType() { return Call<&Api::GetParameterDbType>(*this); }
void IAdoNetParameter::SetParameterDbType(TAdoNetType value) {
  Call<&Api::SetParameterDbType>(*this, value);
}
TAdoNetParameterDirection IAdoNetParameter::GetParameterDirection() {
  return Call<&Api::GetParameterDirection>(*this);
}
void IAdoNetParameter::SetParameterDirection(TAdoNetParameterDirection value) {
  Call<&Api::SetParameterDirection>(*this, value);
}
std::int16_t IAdoNetParameter::GetParameterPrecision() {
  return Call<&Api::GetParameterPrecision>(*this);
}
void IAdoNetParameter::SetParameterPrecision(std::int16_t value) {
  Call<&Api::SetParameterPrecision>(*this, value);
}
std::int16_t IAdoNetParameter::GetParameterScale() { return Call<&Api::GetParameterScale>(*this); }
void IAdoNetParameter::SetParameterScale(std::int16_t value) {
  Call<&Api::SetParameterScale>(*this, value);
}
std::int32_t IAdoNetParameter::GetParameterSize() { return Call<&Api::GetParameterSize>(*this); }
void IAdoNetParameter::SetParameterSize(std::int32_t value) {
  Call<&Api::SetParameterSize>(*this, value);
}
void IAdoNetParameter::ClearParameter() { Call<&Api::ClearParameter>(*this); }
bool IAdoNetParameter::GetParameterIsDBNull() { return Call<&Api::GetParameterIsDBNull>(*this); }
bool IAdoNetParameter::GetParameterAsBoolean() { return Call<&Api::GetParameterAsBoolean>(*this); }
void IAdoNetParameter::SetParameterAsBoolean(bool value) {
  Call<&Api::SetParameterAsBoolean>(*this, value);
}
std::uint8_t IAdoNetParameter::GetParameterAsByte() {
  return Call<&Api::GetParameterAsByte>(*this);
}
void IAdoNetParameter::SetParameterAsByte(std::uint8_t value) {
  Call<&Api::SetParameterAsByte>(*this, value);
}
std::uint16_t IAdoNetParameter::GetParameterAsUInt16() {
  return Call<&Api::GetParameterAsUInt16>(*this);
}
void IAdoNetParameter::SetParameterAsUInt16(std::uint16_t value) {
  Call<&Api::SetParameterAsUInt16>(*this, value);
}
std::uint32_t IAdoNetParameter::GetParameterAsUInt32() {
  return Call<&Api::GetParameterAsUInt32>(*this);
}
void IAdoNetParameter::SetParameterAsUInt32(std::uint32_t value) {
  Call<&Api::SetParameterAsUInt32>(*this, value);
}
std::uint64_t IAdoNetParameter::GetParameterAsUInt64() {
  return Call<&Api::GetParameterAsUInt64>(*this);
}
void IAdoNetParameter::SetParameterAsUInt64(std::uint64_t value) {
  Call<&Api::SetParameterAsUInt64>(*this, value);
}
std::int8_t IAdoNetParameter::GetParameterAsSByte() {
  return Call<&Api::GetParameterAsSByte>(*this);
}
void IAdoNetParameter::SetParameterAsSByte(std::int8_t value) {
  Call<&Api::SetParameterAsSByte>(*this, value);
}
std::int16_t IAdoNetParameter::GetParameterAsInt16() {
  return Call<&Api::GetParameterAsInt16>(*this);
}
void IAdoNetParameter::SetParameterAsInt16(std::int16_t value) {
  Call<&Api::SetParameterAsInt16>(*this, value);
}
std::int32_t IAdoNetParameter::GetParameterAsInt32() {
  return Call<&Api::GetParameterAsInt32>(*this);
}
void IAdoNetParameter::SetParameterAsInt32(std::int32_t value) {
  Call<&Api::SetParameterAsInt32>(*this, value);
}
std::int64_t IAdoNetParameter::GetParameterAsInt64() {
  return Call<&Api::GetParameterAsInt64>(*this);
}
void IAdoNetParameter::SetParameterAsInt64(std::int64_t value) {
  Call<&Api::SetParameterAsInt64>(*this, value);
}
float IAdoNetParameter::GetParameterAsFloat() { return Call<&Api::GetParameterAsFloat>(*this); }
void IAdoNetParameter::SetParameterAsFloat(float value) {
  Call<&Api::SetParameterAsFloat>(*this, value);
}
double IAdoNetParameter::GetParameterAsDouble() { return Call<&Api::GetParameterAsDouble>(*this); }
void IAdoNetParameter::SetParameterAsDouble(double value) {
  Call<&Api::SetParameterAsDouble>(*this, value);
}
std::string IAdoNetParameter::GetParameterAsDecimal() {
  return Call<&Api::GetParameterAsDecimal>(*this);
}
void IAdoNetParameter::SetParameterAsDecimal(std::string_view value) {
  Call<&Api::SetParameterAsDecimal>(*this, value);
}
std::string IAdoNetParameter::GetParameterAsCurrency() {
  return Call<&Api::GetParameterAsCurrency>(*this);
}
void IAdoNetParameter::SetParameterAsCurrency(std::string_view value) {
  Call<&Api::SetParameterAsCurrency>(*this, value);
}
TDateTime IAdoNetParameter::GetParameterAsDateTime() {
  return Call<&Api::GetParameterAsDateTime>(*this);
}
void IAdoNetParameter::SetParameterAsDateTime(TDateTime value) {
  Call<&Api::SetParameterAsDateTime>(*this, value);
}
std::int64_t IAdoNetParameter::GetParameterAsCharpTicks() {
  return Call<&Api::GetParameterAsCharpTicks>(*this);
}
void IAdoNetParameter::SetParameterAsCharpTicks(std::int64_t value) {
  Call<&Api::SetParameterAsCharpTicks>(*this, value);
}
TDateTimeOffset IAdoNetParameter::GetParameterAsDateTimeOffset() {
  return Call<&Api::GetParameterAsDateTimeOffset>(*this);
}
void IAdoNetParameter::SetParameterAsDateTimeOffset(TDateTime value, std::int32_t timeZone) {
  Call<&Api::SetParameterAsDateTimeOffset>(*this, value, timeZone);
}
TTicksOffset IAdoNetParameter::GetParameterAsCharpTicksOffset() {
  return Call<&Api::GetParameterAsCharpTicksOffset>(*this);
}
void IAdoNetParameter::SetParameterAsCharpTicksOffset(std::int64_t value, std::int32_t timeZone) {
  Call<&Api::SetParameterAsCharpTicksOffset>(*this, value, timeZone);
}
std::string IAdoNetParameter::GetParameterAsAnsiString() {
  return Call<&Api::GetParameterAsAnsiString>(*this);
}
void IAdoNetParameter::SetParameterAsAnsiString(std::string_view value) {
  Call<&Api::SetParameterAsAnsiString>(*this, value);
}
std::string IAdoNetParameter::GetParameterAsString() {
  return Call<&Api::GetParameterAsString>(*this);
}
void IAdoNetParameter::SetParameterAsString(std::string_view value) {
  Call<&Api::SetParameterAsString>(*this, value);
}
void IAdoNetParameter::SetParameterAsString(std::u16string_view value) {
  Call<&Api::SetParameterAsString>(*this, value);
}
std::string IAdoNetParameter::GetParameterAsGuid() { return Call<&Api::GetParameterAsGuid>(*this); }
void IAdoNetParameter::SetParameterAsGuid(std::string_view value) {
  Call<&Api::SetParameterAsGuid>(*this, value);
}
std::string IAdoNetParameter::GetParameterAsXML() { return Call<&Api::GetParameterAsXML>(*this); }
void IAdoNetParameter::SetParameterAsXML(std::string_view value) {
  Call<&Api::SetParameterAsXML>(*this, value);
}
TBytes IAdoNetParameter::GetParameterAsBytes() { return Call<&Api::GetParameterAsBytes>(*this); }
void IAdoNetParameter::SetParameterAsBytes(std::span<const std::uint8_t> value) {
  Call<&Api::SetParameterAsBytes>(*this, value);
}

// ---- IAdoNetParameterCollection

std::int32_t IAdoNetParameterCollection::GetParametersCount() {
  return Call<&Api::GetParametersCount>(*this);
}
bool IAdoNetParameterCollection::GetParameterIsFixedSize() {
  return Call<&Api::GetParameterIsFixedSize>(*this);
}
bool IAdoNetParameterCollection::GetParameterIsReadOnly() {
  return Call<&Api::GetParameterIsReadOnly>(*this);
}
std::shared_ptr<IAdoNetParameter> IAdoNetParameterCollection::GetParameterByIndex(
    std::int32_t index) {
  return Call<&Api::GetParameterByIndex>(*this, index);
}
std::shared_ptr<IAdoNetParameter> IAdoNetParameterCollection::GetParameterByName(
    std::string_view parameterName) {
  return Call<&Api::GetParameterByName>(*this, parameterName);
}
bool IAdoNetParameterCollection::ContainsParameter(const IAdoNetParameter& parameter) {
  return Call<&Api::ContainsParameter>(*this, parameter);
}
bool IAdoNetParameterCollection::ContainsParameterName(std::string_view parameterName) {
  return Call<&Api::ContainsParameterName>(*this, parameterName);
}
std::int32_t IAdoNetParameterCollection::IndexOfParameter(const IAdoNetParameter& parameter) {
  return Call<&Api::IndexOfParameter>(*this, parameter);
}
std::int32_t IAdoNetParameterCollection::IndexOfParameterName(std::string_view parameterName) {
  return Call<&Api::IndexOfParameterName>(*this, parameterName);
}
std::int32_t IAdoNetParameterCollection::AddParameter(const IAdoNetParameter& parameter) {
  return Call<&Api::AddParameter>(*this, parameter);
}
void IAdoNetParameterCollection::InsertParameter(std::int32_t index,
                                                 const IAdoNetParameter& parameter) {
  Call<&Api::InsertParameter>(*this, index, parameter);
}
void IAdoNetParameterCollection::RemoveParameter(const IAdoNetParameter& parameter) {
  Call<&Api::RemoveParameter>(*this, parameter);
}
void IAdoNetParameterCollection::RemoveParameterAt(std::int32_t index) {
  Call<&Api::RemoveParameterAt>(*this, index);
}
void IAdoNetParameterCollection::RemoveParameterAtName(std::string_view parameterName) {
  Call<&Api::RemoveParameterAtName>(*this, parameterName);
}
void IAdoNetParameterCollection::ClearParameters() { Call<&Api::ClearParameters>(*this); }

}  // namespace vornask
