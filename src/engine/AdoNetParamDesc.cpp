/*
 * Carries values between a parameter description and the engine's parameter object. One table
 * gives each data type its engine type, a function that writes the value and one that reads it
 * back. BindTo sets name, direction and engine type and then calls WriteValue, which can also be
 * called alone when only the value has changed; ReadEngineValue brings an output value back
 * through the same row of the table. A second small table translates directions both ways.
 */
#include "engine/AdoNetParamDesc.h"

#include <array>
#include <cstring>
#include <utility>

#include "engine/Messages.h"
#include "engine/bridge/AdoNetValues.h"
#include "foundation/Bytes.h"
#include "foundation/Exceptions.h"
#include "foundation/Guid.h"
#include "foundation/Text.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

using enum TAdoNetType;

// ---- Values to the engine

template <auto Set, class T>
void WriteInteger(IAdoNetParameter& parameter, const TVariant& value) {
  const std::int64_t number = value.ToInt64();
  // The value is taken as 64 bits and checked before the narrowing cast: 200 for dkInt8 raises
  // EConvertError instead of reaching the engine as -56.
  if (!std::in_range<T>(number)) throw EConvertError(daconsts::scannotconverttype);
  (parameter.*Set)(static_cast<T>(number));
}

void WriteUInt64(IAdoNetParameter& parameter, const TVariant& value) {
  // Doesn't go through WriteInteger, whose Int64 can't hold numbers above 9223372036854775807.
  parameter.SetParameterAsUInt64(value.ToUInt64());
}

template <auto Set, class T>
void WriteFloat(IAdoNetParameter& parameter, const TVariant& value) {
  (parameter.*Set)(static_cast<T>(value.ToDouble()));
}

void WriteBoolean(IAdoNetParameter& parameter, const TVariant& value) {
  parameter.SetParameterAsBoolean(value.ToBool());
}

void WriteCurrency(IAdoNetParameter& parameter, const TVariant& value) {
  // Sent as decimal text, since a double can't hold a fraction such as 0.1 exactly.
  parameter.SetParameterAsCurrency(CurrencyToStr(value.ToCurrency()));
}

void WriteDecimal(IAdoNetParameter& parameter, const TVariant& value) {
  parameter.SetParameterAsDecimal(BcdToStr(value.ToBcd()));
}

void WriteDateTime(IAdoNetParameter& parameter, const TVariant& value) {
  parameter.SetParameterAsCharpTicks(DateTimeToTicks(value.ToDateTime()));
}

void WriteTimeStamp(IAdoNetParameter& parameter, const TVariant& value) {
  // A TSQLTimeStamp turns into ticks directly; any other value takes the way through TDateTime.
  const auto* moment = value.GetIf<TSQLTimeStamp>();
  parameter.SetParameterAsCharpTicks(moment ? SQLTimeStampToTicks(*moment)
                                            : DateTimeToTicks(value.ToDateTime()));
}

void WriteTimeStampOffset(IAdoNetParameter& parameter, const TVariant& value) {
  const auto* given = value.GetIf<TSQLTimeStampOffset>();
  const TSQLTimeStampOffset moment =
      given ? *given : DateTimeToSQLTimeStampOffset(value.ToDateTime());
  parameter.SetParameterAsCharpTicksOffset(SQLTimeStampToTicks(moment), GetOffsetMinutes(moment));
}

// The value's blob, or null when it is no object.
const TBlob* BlobOf(const TVariant& value) {
  // Null tells the caller to look for a plain value instead. An object that is no TBlob raises an
  // exception, because the writers have no use for it.
  const auto* object = value.GetIf<TVariant::Object>();
  if (!object) return nullptr;
  const auto* blob = dynamic_cast<const TBlob*>(object->get());
  if (!blob) throw Exception(daconsts::scannotconverttype);
  return blob;
}

void WriteText(IAdoNetParameter& parameter, const TVariant& value) {
  // A blob comes first, and its IsUnicode decides whether its text is read as wide characters or
  // as bytes. Narrow and wide strings then go over in their own form, and ToText serves for the
  // rest, such as a number given to a text parameter.
  if (const TBlob* blob = BlobOf(value))
    blob->IsUnicode() ? parameter.SetParameterAsString(blob->GetAsWideString())
                      : parameter.SetParameterAsString(AsText(blob->Bytes()));
  else if (const auto* text = value.GetIf<std::string>())
    parameter.SetParameterAsString(*text);
  else if (const auto* wide = value.GetIf<std::u16string>())
    parameter.SetParameterAsString(*wide);
  else
    parameter.SetParameterAsString(value.ToText());
}

void WriteBytes(IAdoNetParameter& parameter, const TVariant& value) {
  const TBlob* blob = BlobOf(value);
  if (blob)
    parameter.SetParameterAsBytes(blob->Bytes());
  else if (const auto* bytes = value.GetIf<TBytes>())
    parameter.SetParameterAsBytes(*bytes);
  else
    parameter.SetParameterAsBytes(value.ToBytes());
}

void WriteGuid(IAdoNetParameter& parameter, const TVariant& value) {
  parameter.SetParameterAsGuid(value.ToText());
}

void WriteXml(IAdoNetParameter& parameter, const TVariant& value) {
  parameter.SetParameterAsXML(value.ToText());
}

// ---- Values from the engine

template <auto Get>
TVariant Read(IAdoNetParameter& parameter) {
  return (parameter.*Get)();
}

TVariant ReadWideText(IAdoNetParameter& parameter) {
  // The engine's text is UTF-8, while the values of the wide data types are UTF-16.
  return Utf8ToUtf16(parameter.GetParameterAsString());
}

TVariant ReadCurrency(IAdoNetParameter& parameter) {
  // The reverse of WriteCurrency: text to TBcd to TCurrency, without passing through binary
  // floating point.
  return BcdToCurrency(DecimalTextToBcd(parameter.GetParameterAsCurrency()));
}

TVariant ReadDecimal(IAdoNetParameter& parameter) {
  return DecimalTextToBcd(parameter.GetParameterAsDecimal());
}

TVariant ReadDateTime(IAdoNetParameter& parameter) {
  return TicksToDateTime(parameter.GetParameterAsCharpTicks());
}

TVariant ReadTimeStamp(IAdoNetParameter& parameter) {
  return TicksToSQLTimeStamp(parameter.GetParameterAsCharpTicks());
}

TVariant ReadTimeStampOffset(IAdoNetParameter& parameter) {
  const TTicksOffset value = parameter.GetParameterAsCharpTicksOffset();
  TSQLTimeStampOffset moment{TicksToSQLTimeStamp(value.Ticks)};
  SetOffsetMinutes(moment, value.TimeZone);
  return moment;
}

TVariant ReadBlob(IAdoNetParameter& parameter) {
  // A dkBlob value comes back as an object that wraps the bytes, whereas dkVarBytes gives the
  // bytes themselves.
  auto blob = MakeRef<TBlob>();
  blob->SetAsBytes(parameter.GetParameterAsBytes());
  return TVariant::Object(blob);
}

template <bool IsUnicode>
TVariant ReadMemo(IAdoNetParameter& parameter) {
  // The flag tells the blob which kind of text it holds, and WriteText asks for it when the value
  // is sent again.
  auto blob = MakeRef<TBlob>(IsUnicode);
  blob->SetAsString(parameter.GetParameterAsString());
  return TVariant::Object(blob);
}

// ---- The table

struct TBinding {
  TDataType DataType;
  TAdoNetType Type;
  void (*Write)(IAdoNetParameter&, const TVariant&);
  TVariant (*Read)(IAdoNetParameter&);
};

using Param = IAdoNetParameter;

// The narrow integers are declared as antInt32 but keep setters and getters of their own width.
// dkBCD is treated just like dkCurrency, whereas dkFmtBCD is declared as antDouble yet crosses as
// decimal text. A data type without a row here can't be bound, except as a null of dkUnknown.
constexpr TBinding kBindings[] = {
    {dkString, antString, WriteText, Read<&Param::GetParameterAsString>},
    {dkHeapString, antString, WriteText, Read<&Param::GetParameterAsString>},
    {dkFixedString, antStringFixedLength, WriteText, Read<&Param::GetParameterAsString>},
    {dkWideString, antString, WriteText, ReadWideText},
    {dkHeapWideString, antString, WriteText, ReadWideText},
    {dkFixedWideString, antStringFixedLength, WriteText, ReadWideText},
    {dkInt8, antInt32, WriteInteger<&Param::SetParameterAsSByte, std::int8_t>,
     Read<&Param::GetParameterAsSByte>},
    {dkInt16, antInt32, WriteInteger<&Param::SetParameterAsInt16, std::int16_t>,
     Read<&Param::GetParameterAsInt16>},
    {dkInt32, antInt32, WriteInteger<&Param::SetParameterAsInt32, std::int32_t>,
     Read<&Param::GetParameterAsInt32>},
    {dkInt64, antInt64, WriteInteger<&Param::SetParameterAsInt64, std::int64_t>,
     Read<&Param::GetParameterAsInt64>},
    {dkUInt8, antInt32, WriteInteger<&Param::SetParameterAsByte, std::uint8_t>,
     Read<&Param::GetParameterAsByte>},
    {dkUInt16, antInt32, WriteInteger<&Param::SetParameterAsUInt16, std::uint16_t>,
     Read<&Param::GetParameterAsUInt16>},
    {dkUInt32, antUInt32, WriteInteger<&Param::SetParameterAsUInt32, std::uint32_t>,
     Read<&Param::GetParameterAsUInt32>},
    {dkUInt64, antUInt64, WriteUInt64, Read<&Param::GetParameterAsUInt64>},
    {dkSingle, antDouble, WriteFloat<&Param::SetParameterAsFloat, float>,
     Read<&Param::GetParameterAsFloat>},
    {dkDouble, antDouble, WriteFloat<&Param::SetParameterAsDouble, double>,
     Read<&Param::GetParameterAsDouble>},
    {dkCurrency, antCurrency, WriteCurrency, ReadCurrency},
    {dkBCD, antCurrency, WriteCurrency, ReadCurrency},
    {dkFmtBCD, antDouble, WriteDecimal, ReadDecimal},
    {dkDate, antDate, WriteDateTime, ReadDateTime},
    {dkTime, antTime, WriteDateTime, ReadDateTime},
    {dkDateTime, antDateTime, WriteDateTime, ReadDateTime},
    {dkSQLTimeStamp, antDateTime, WriteTimeStamp, ReadTimeStamp},
    {dkSQLTimeStampOffset, antDateTimeOffset, WriteTimeStampOffset, ReadTimeStampOffset},
    {dkBoolean, antBoolean, WriteBoolean, Read<&Param::GetParameterAsBoolean>},
    {dkBytes, antBinary, WriteBytes, Read<&Param::GetParameterAsBytes>},
    {dkVarBytes, antBinary, WriteBytes, Read<&Param::GetParameterAsBytes>},
    {dkHeapVarBytes, antBinary, WriteBytes, Read<&Param::GetParameterAsBytes>},
    {dkBlob, antBinary, WriteBytes, ReadBlob},
    {dkMemo, antString, WriteText, ReadMemo<false>},
    {dkWideMemo, antString, WriteText, ReadMemo<true>},
    {dkGuid, antGuid, WriteGuid, Read<&Param::GetParameterAsGuid>},
    {dkXml, antXml, WriteXml, Read<&Param::GetParameterAsXML>},
};

// An index from data type to row, built at compile time. No row may have a type above dkXml: it
// would be written past the end of the array, which stops the compilation. Types without a row
// stay null.
constexpr auto kBindingByType = [] {
  std::array<const TBinding*, dkXml + 1> bindings{};
  for (const TBinding& binding : kBindings) bindings[binding.DataType] = &binding;
  return bindings;
}();

const TBinding& FindBinding(TDataType type) {
  // The size is tested first, so a type beyond dkXml gets the exception too instead of a read past
  // the array.
  const TBinding* binding = type < kBindingByType.size() ? kBindingByType[type] : nullptr;
  if (!binding) throw Exception(adonetconsts::sUnsupportedDataType);
  return *binding;
}

// A text may be refined by its sub data type.
TAdoNetType GetAdoNetType(const TParamDesc& param, const TBinding& binding) {
  // Only plain text can be refined. dkMemo is declared as antString as well, but it is a blob type
  // and keeps that.
  if (binding.Type != antString || IsBlobDataType(param.GetDataType())) return binding.Type;
  // Only the declared type changes; the value still goes through the WriteText of the data type's
  // row.
  if (param.GetSubDataType() == dkXml) return antXml;
  return param.GetSubDataType() == dkFixedString ? antStringFixedLength : antString;
}

// Searched in both directions, and the first match wins. pdInput and pdUnknown both become
// anpdInput, so pdInput must stand before pdUnknown for anpdInput to come back as pdInput.
constexpr struct {
  TParamDirection Type;
  TAdoNetParameterDirection Direction;
} kDirections[] = {
    {TParamDirection::pdInput, TAdoNetParameterDirection::anpdInput},
    {TParamDirection::pdOutput, TAdoNetParameterDirection::anpdOutput},
    {TParamDirection::pdInputOutput, TAdoNetParameterDirection::anpdInputOutput},
    {TParamDirection::pdResult, TAdoNetParameterDirection::anpdReturnValue},
    {TParamDirection::pdUnknown, TAdoNetParameterDirection::anpdInput},
};

}  // namespace

TAdoNetParameterDirection ParamTypeToAdoNetDirection(TParamDirection type) {
  for (const auto& known : kDirections)
    if (known.Type == type) return known.Direction;
  throw Exception(adonetconsts::sInvalidParamDirection);
}

TParamDirection AdoNetDirectionToParamType(TAdoNetParameterDirection direction) {
  for (const auto& known : kDirections)
    if (known.Direction == direction) return known.Type;
  throw Exception(adonetconsts::sInvalidAdoNetDirection);
}

void TAdoNetParamDesc::BindTo(IAdoNetParameter& parameter) const {
  parameter.SetParameterName(GetName());
  parameter.SetParameterDirection(ParamTypeToAdoNetDirection(GetParamType()));
  // dkUnknown has no row in the table, but a null needs none. With a known type, a null still gets
  // its engine type declared below.
  if (GetNull() && GetDataType() == dkUnknown) return parameter.ClearParameter();
  parameter.SetParameterDbType(GetAdoNetType(*this, FindBinding(GetDataType())));
  WriteValue(parameter);
}

void TAdoNetParamDesc::WriteValue(IAdoNetParameter& parameter) const {
  if (GetNull())
    parameter.ClearParameter();
  else if (!BindAsGuid(parameter))
    FindBinding(GetDataType()).Write(parameter, GetValue());
}

bool TAdoNetParamDesc::BindAsGuid(IAdoNetParameter& parameter) const {
  const auto* bytes = GetValue().GetIf<TBytes>();
  const bool isBytes = GetDataType() == dkBytes || GetDataType() == dkVarBytes;
  // All of it must hold: the option, a byte type, a declared size of 16 and a value of exactly 16
  // bytes. Otherwise false makes WriteValue use the row of the data type, which sends plain bytes.
  if (!BytesAsGuid || !isBytes || GetSize() != 16 || !bytes || bytes->size() != 16) return false;
  // The bytes are copied unchanged into the structure, so the two sizes have to agree.
  static_assert(sizeof(TGUID) == 16);
  TGUID guid;
  std::memcpy(&guid, bytes->data(), sizeof(guid));
  parameter.SetParameterAsGuid(LowerAscii(GuidToStr(guid)));
  return true;
}

void TAdoNetParamDesc::ReadEngineValue(IAdoNetParameter& parameter) {
  // Null is tested first because the typed getters give a plain value. A null output parameter
  // therefore needs no supported data type either.
  if (parameter.GetParameterIsDBNull())
    SetNull(true);
  else
    SetValue(FindBinding(GetDataType()).Read(parameter));
}

}  // namespace vornask
