/*
 * Copies one value from the engine's current row into a field of a record, with a function for
 * each way of storing it. FindFetchValue picks the function by the field's data type, so the
 * choice can be made once per column and the loop over the rows only calls through the pointer.
 * The caller has to rule out null, since no function here tests for it.
 */
#include "engine/AdoNetFetch.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "engine/Messages.h"
#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/AdoNetValues.h"
#include "foundation/Exceptions.h"
#include "foundation/Numbers.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

using Row = IAdoNetDataRecord;

// T is how the record holds the value. The engine may have no getter as narrow.
template <class T, auto Get>
void FetchNumber(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  // With a wider getter the range is checked before the value is narrowed: 200 read by
  // GetFieldAsInt16 for an Int8 field raises EConvertError instead of being stored as -56. Where T
  // is as wide as the getter's result, or is floating point, there is no check.
  const auto value = (row.*Get)(column);
  if constexpr (std::is_integral_v<T> && sizeof(T) < sizeof(value))
    if (!std::in_range<T>(value)) [[unlikely]]
      throw EConvertError(daconsts::scannotconverttype);
  record.Set<T>(field, static_cast<T>(value));
}

// The engine's 64-bit getter is signed and may refuse the upper half, whose digits a decimal has.
void FetchUInt64(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  try {
    // A negative answer is the upper half wrapped round, which the cast undoes: -1 becomes
    // 18446744073709551615.
    record.Set<std::uint64_t>(field, static_cast<std::uint64_t>(row.GetFieldAsInt64(column)));
  } catch (const EAdoNetError&) {
    // Reached only when the getter raised EAdoNetError; other exceptions go on to the caller.
    record.Set<std::uint64_t>(field, TextToUInt64(row.GetFieldAsDecimal(column)));
  }
}

void FetchBoolean(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.Set<bool>(field, row.GetFieldAsBoolean(column));
}

void FetchBcd(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  // The decimal arrives as text and passes through TBcd, so no binary floating point rounds it on
  // the way to TCurrency.
  const TBcd value = DecimalTextToBcd(row.GetFieldAsDecimal(column));
  record.Set<TCurrency>(field, BcdToCurrency(value));
}

void FetchFmtBcd(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.Set<TBcd>(field, DecimalTextToBcd(row.GetFieldAsDecimal(column)));
}

void FetchDateTime(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.Set<TDateTime>(field, TicksToDateTime(row.GetFieldAsCharpTicks(column)));
}

void FetchTimeStamp(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.Set<TSQLTimeStamp>(field, TicksToSQLTimeStamp(row.GetFieldAsCharpTicks(column)));
}

void FetchTimeStampOffset(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  const TTicksOffset moment = row.GetFieldAsCharpTicksOffset(column);
  TSQLTimeStampOffset value{TicksToSQLTimeStamp(moment.Ticks)};
  SetOffsetMinutes(value, moment.TimeZone);
  record.Set<TSQLTimeStampOffset>(field, value);
}

void FetchText(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.SetText(field, row.ReadFieldText(column).Get());
}

void FetchWideText(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.SetWideText(field, row.ReadFieldText(column).Get());
}

void FetchBytes(Row& row, std::int32_t column, TRecord record, const TFieldDesc& field) {
  record.SetBytes(field, row.ReadFieldBytes(column).Get());
}

// The function of a type must store the form that a field of that type has in the record:
// dkCurrency is kept as a double, dkBCD as a TCurrency. dkUInt16 and dkUInt32 are read through a
// wider signed getter, so that their upper half, such as 65535, arrives as a positive number.
constexpr struct {
  TDataType DataType;
  TFetchValue Fetch;
} kFetchValues[] = {
    {dkBoolean, FetchBoolean},
    {dkInt8, FetchNumber<std::int8_t, &Row::GetFieldAsInt16>},
    {dkInt16, FetchNumber<std::int16_t, &Row::GetFieldAsInt16>},
    {dkInt32, FetchNumber<std::int32_t, &Row::GetFieldAsInt32>},
    {dkInt64, FetchNumber<std::int64_t, &Row::GetFieldAsInt64>},
    {dkUInt8, FetchNumber<std::uint8_t, &Row::GetFieldAsByte>},
    {dkUInt16, FetchNumber<std::uint16_t, &Row::GetFieldAsInt32>},
    {dkUInt32, FetchNumber<std::uint32_t, &Row::GetFieldAsInt64>},
    {dkUInt64, FetchUInt64},
    {dkSingle, FetchNumber<float, &Row::GetFieldAsFloat>},
    {dkDouble, FetchNumber<double, &Row::GetFieldAsDouble>},
    {dkCurrency, FetchNumber<double, &Row::GetFieldAsDouble>},
    {dkBCD, FetchBcd},
    {dkFmtBCD, FetchFmtBcd},
    {dkDate, FetchDateTime},
    {dkTime, FetchDateTime},
    {dkDateTime, FetchDateTime},
    {dkSQLTimeStamp, FetchTimeStamp},
    {dkSQLTimeStampOffset, FetchTimeStampOffset},
    {dkString, FetchText},
    {dkHeapString, FetchText},
    {dkMemo, FetchText},
    {dkGuid, FetchText},
    {dkWideString, FetchWideText},
    {dkHeapWideString, FetchWideText},
    {dkWideMemo, FetchWideText},
    {dkBytes, FetchBytes},
    {dkVarBytes, FetchBytes},
    {dkHeapVarBytes, FetchBytes},
    {dkBlob, FetchBytes},
};

}  // namespace

TFetchValue FindFetchValue(TDataType type) {
  const auto* found =
      std::ranges::find(kFetchValues, type, [](const auto& known) { return known.DataType; });
  // Types without a row, such as dkFixedString, end here; the record set turns the fixed text
  // types into dkString and dkWideString before it asks.
  if (found == std::end(kFetchValues)) throw Exception(adonetconsts::sUnsupportedDataType);
  return found->Fetch;
}

}  // namespace vornask
