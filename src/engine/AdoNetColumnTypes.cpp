/*
 * Answers three questions about a column of an engine result: which engine type its number names,
 * how long it is, and which data type holds its values. The answers come from one constant table,
 * searched row by row, either by engine type or by the database type number that AdoNetDBType
 * computes. The rows also carry the readings that turn a mapping rule's request into the type to
 * fetch.
 */
#include "engine/AdoNetColumnTypes.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "engine/Messages.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

using enum TAdoNetType;
using enum TAdoNetMeasure;
using enum TAdoNetGroup;

constexpr TDBBounds kAny;
// The two text ranges meet without a gap or an overlap: length 4000 still counts as short, 4001 as
// long.
constexpr TDBBounds kShortText{0, 4000, -1, -1};
constexpr TDBBounds kLongText{4001, -1, -1, -1};

constexpr TAdoNetReading kVariableText[] = {
    {kShortText, dkString, dkString},      {kShortText, dkWideString, dkWideString},
    {kShortText, dkFixedString, dkString}, {kShortText, dkFixedWideString, dkWideString},
    {kLongText, dkMemo, dkMemo},           {kLongText, dkWideMemo, dkWideMemo},
};

// Differs from kVariableText in what is fetched for short text: dkString asked of a fixed-length
// column is fetched as dkFixedString, while dkFixedString asked of a variable one is fetched as
// dkString.
constexpr TAdoNetReading kFixedText[] = {
    {kShortText, dkFixedString, dkFixedString},
    {kShortText, dkFixedWideString, dkFixedWideString},
    {kShortText, dkString, dkFixedString},
    {kShortText, dkWideString, dkFixedWideString},
    {kLongText, dkMemo, dkMemo},
    {kLongText, dkWideMemo, dkWideMemo},
};

constexpr TAdoNetReading kGuid[] = {{kAny, dkString, dkString}, {kAny, dkWideString, dkWideString}};

// A small decimal is read straight as dkBCD, any other through dkFmtBCD. So is one that becomes
// text or, having decimal places, an integer, since a double would lose digits.
constexpr TAdoNetReading kDecimal[] = {
    {kAny, dkDouble, dkDouble},      {kAny, dkCurrency, dkDouble},   {kAny, dkSingle, dkDouble},
    {{-1, 14, -1, 4}, dkBCD, dkBCD}, {kAny, dkBCD, dkFmtBCD},        {kAny, dkFmtBCD, dkFmtBCD},
    {kAny, dkString, dkFmtBCD},      {kAny, dkWideString, dkFmtBCD}, {kAny, dkInt64, dkFmtBCD},
};

constexpr TAdoNetReading kDateTimeOffset[] = {{kAny, dkSQLTimeStamp, dkSQLTimeStamp}};

// A search takes the first row that matches, so each type needs exactly one row. What a row leaves
// out takes the defaults of TAdoNetColumnType: no measure, no group and no readings.
constexpr TAdoNetColumnType kColumnTypes[] = {
    {antAnsiString, "AnsiString", dkString, amSize, agString, kVariableText},
    {antBinary, "Binary", dkVarBytes, amSize, agBinary},
    {antByte, "Byte", dkUInt8, amDigits},
    {antBoolean, "Boolean", dkBoolean},
    {antCurrency, "Currency", dkCurrency, amDigits},
    {antDate, "Date", dkDate, amNone, agDateTime},
    {antDateTime, "DateTime", dkDateTime, amNone, agDateTime},
    {antDecimal, "Decimal", dkFmtBCD, amScaledDigits, agNumber, kDecimal},
    {antDouble, "Double", dkDouble, amScaledDigits, agNumber},
    {antGuid, "Guid", dkGuid, amNone, agRowId, kGuid},
    {antInt16, "Int16", dkInt16, amDigits, agNumber},
    {antInt32, "Int32", dkInt32, amDigits, agNumber},
    {antInt64, "Int64", dkInt64, amDigits, agNumber},
    {antObject, "Object", dkUnknown},
    {antSByte, "SByte", dkInt8, amDigits},
    {antSingle, "", dkSingle, amDigits},
    {antString, "String", dkWideString, amSize, agString, kVariableText},
    {antTime, "Time", dkTime, amNone, agDateTime},
    {antUInt16, "UInt16", dkUInt16, amDigits, agNumber},
    {antUInt32, "UInt32", dkUInt32, amDigits, agNumber},
    {antUInt64, "UInt64", dkUInt64, amDigits, agNumber},
    {antVarNumeric, "VarNumeric", dkUnknown, amScaledDigits},
    {antAnsiStringFixedLength, "AnsiStringFixedLength", dkFixedString, amSize, agString,
     kFixedText},
    {antStringFixedLength, "StringFixedLength", dkFixedWideString, amSize, agString, kFixedText},
    {antXml, "Xml", dkXml},
    {antDateTime2, "DateTime2", dkSQLTimeStamp, amNone, agDateTime},
    {antDateTimeOffset, "DateTimeOffset", dkSQLTimeStampOffset, amNone, agDateTime,
     kDateTimeOffset},
};

}  // namespace

std::span<const TAdoNetColumnType> AdoNetColumnTypes() { return kColumnTypes; }

TAdoNetType ProviderTypeToAdoNetType(std::int32_t providerType) {
  const auto type = static_cast<TAdoNetType>(providerType);
  if (std::ranges::find(kColumnTypes, type, &TAdoNetColumnType::Type) == std::end(kColumnTypes))
    throw EAdoNetError(0, adonetconsts::sColumnTypeUnknown);
  return type;
}

// The type must have a row, as those from ProviderTypeToAdoNetType do, because the result of the
// search is used unchecked. For text and binary a size of 50 gives 50, while 0 or -1 gives
// 2147483647.
std::int32_t DBLengthOf(TAdoNetType type, std::int32_t columnSize, std::int32_t precision) {
  switch (std::ranges::find(kColumnTypes, type, &TAdoNetColumnType::Type)->Measure) {
    case amNone:
      return 0;
    case amSize:
      return columnSize > 0 ? columnSize : std::numeric_limits<std::int32_t>::max();
    default:
      return precision;
  }
}

TDataType DBTypeToDataType(std::uint16_t dbType) {
  // Compares computed numbers rather than undoing the formula, so the shift below antXml stays in
  // AdoNetDBType alone.
  const auto* found = std::ranges::find(kColumnTypes, dbType, [](const TAdoNetColumnType& column) {
    return AdoNetDBType(column.Type);
  });
  // antObject and antVarNumeric have rows but hold dkUnknown, so they fail like a number without a
  // row.
  if (found == std::end(kColumnTypes) || found->DataType == dkUnknown)
    throw Exception(adonetconsts::sUnsupportedDataType);
  return found->DataType;
}

}  // namespace vornask
