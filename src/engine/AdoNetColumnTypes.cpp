#include "engine/AdoNetColumnTypes.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "engine/AdoNetDataTypeMap.h"
#include "engine/Messages.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

using enum TAdoNetType;

enum class TLengthKind : std::uint8_t { None, Size, Precision };

struct TColumnType {
  TAdoNetType Type;
  TDataType DataType;
  TLengthKind Length = TLengthKind::None;
};

constexpr TColumnType kColumnTypes[] = {
    {antAnsiString, dkString, TLengthKind::Size},
    {antBinary, dkVarBytes, TLengthKind::Size},
    {antByte, dkUInt8, TLengthKind::Precision},
    {antBoolean, dkBoolean},
    {antCurrency, dkCurrency, TLengthKind::Precision},
    {antDate, dkDate},
    {antDateTime, dkDateTime},
    {antDecimal, dkFmtBCD, TLengthKind::Precision},
    {antDouble, dkDouble, TLengthKind::Precision},
    {antGuid, dkGuid},
    {antInt16, dkInt16, TLengthKind::Precision},
    {antInt32, dkInt32, TLengthKind::Precision},
    {antInt64, dkInt64, TLengthKind::Precision},
    {antObject, dkUnknown},
    {antSByte, dkInt8, TLengthKind::Precision},
    {antSingle, dkSingle, TLengthKind::Precision},
    {antString, dkWideString, TLengthKind::Size},
    {antTime, dkTime},
    {antUInt16, dkUInt16, TLengthKind::Precision},
    {antUInt32, dkUInt32, TLengthKind::Precision},
    {antUInt64, dkUInt64, TLengthKind::Precision},
    {antVarNumeric, dkUnknown, TLengthKind::Precision},
    {antAnsiStringFixedLength, dkFixedString, TLengthKind::Size},
    {antStringFixedLength, dkFixedWideString, TLengthKind::Size},
    {antXml, dkXml},
    {antDateTime2, dkSQLTimeStamp},
    {antDateTimeOffset, dkSQLTimeStampOffset},
};

}  // namespace

TAdoNetType ProviderTypeToAdoNetType(std::int32_t providerType) {
  const auto type = static_cast<TAdoNetType>(providerType);
  if (std::ranges::find(kColumnTypes, type, &TColumnType::Type) == std::end(kColumnTypes))
    throw EAdoNetError(0, adonetconsts::sColumnTypeUnknown);
  return type;
}

std::int32_t DBLengthOf(TAdoNetType type, std::int32_t columnSize, std::int32_t precision) {
  switch (std::ranges::find(kColumnTypes, type, &TColumnType::Type)->Length) {
    case TLengthKind::Size:
      return columnSize > 0 ? columnSize : std::numeric_limits<std::int32_t>::max();
    case TLengthKind::Precision:
      return precision;
    default:
      return 0;
  }
}

TDataType DBTypeToDataType(std::uint16_t dbType) {
  const auto* found = std::ranges::find(
      kColumnTypes, dbType, [](const TColumnType& column) { return AdoNetDBType(column.Type); });
  if (found == std::end(kColumnTypes) || found->DataType == dkUnknown)
    throw Exception(adonetconsts::sUnsupportedDataType);
  return found->DataType;
}

}  // namespace vornask
