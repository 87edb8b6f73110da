#include "engine/AdoNetDataTypeMap.h"

#include <span>

namespace vornask {
namespace {

using enum TAdoNetType;

// Single-precision numbers have no row: a mapping rule can't name them.
constexpr TDBTypeInfo kTypeInfos[] = {
    // code, name, has length, has scale
    {AdoNetDBType(antAnsiString), "AnsiString", true, false},
    {AdoNetDBType(antBinary), "Binary", true, false},
    {AdoNetDBType(antByte), "Byte"},
    {AdoNetDBType(antBoolean), "Boolean"},
    {AdoNetDBType(antCurrency), "Currency"},
    {AdoNetDBType(antDate), "Date"},
    {AdoNetDBType(antDateTime), "DateTime"},
    {AdoNetDBType(antDecimal), "Decimal", true, true},
    {AdoNetDBType(antDouble), "Double", true, true},
    {AdoNetDBType(antGuid), "Guid"},
    {AdoNetDBType(antInt16), "Int16"},
    {AdoNetDBType(antInt32), "Int32"},
    {AdoNetDBType(antInt64), "Int64"},
    {AdoNetDBType(antObject), "Object"},
    {AdoNetDBType(antSByte), "SByte"},
    {AdoNetDBType(antString), "String", true, false},
    {AdoNetDBType(antTime), "Time"},
    {AdoNetDBType(antUInt16), "UInt16"},
    {AdoNetDBType(antUInt32), "UInt32"},
    {AdoNetDBType(antUInt64), "UInt64"},
    {AdoNetDBType(antVarNumeric), "VarNumeric", true, true},
    {AdoNetDBType(antAnsiStringFixedLength), "AnsiStringFixedLength", true, false},
    {AdoNetDBType(antStringFixedLength), "StringFixedLength", true, false},
    {AdoNetDBType(antXml), "Xml"},
    {AdoNetDBType(antDateTime2), "DateTime2"},
    {AdoNetDBType(antDateTimeOffset), "DateTimeOffset"},
};

// A way to read columns of certain bounds: the type that a rule asks for, and the one to fetch.
struct TReading {
  TDBBounds Bounds;
  TDataType DataType, FetchDataType;
};

constexpr TDBBounds kAny;
constexpr TDBBounds kShortText{0, 4000, -1, -1};
constexpr TDBBounds kLongText{4001, -1, -1, -1};

constexpr TReading kVariableText[] = {
    {kShortText, dkString, dkString},      {kShortText, dkWideString, dkWideString},
    {kShortText, dkFixedString, dkString}, {kShortText, dkFixedWideString, dkWideString},
    {kLongText, dkMemo, dkMemo},           {kLongText, dkWideMemo, dkWideMemo},
};

constexpr TReading kFixedText[] = {
    {kShortText, dkFixedString, dkFixedString},
    {kShortText, dkFixedWideString, dkFixedWideString},
    {kShortText, dkString, dkFixedString},
    {kShortText, dkWideString, dkFixedWideString},
    {kLongText, dkMemo, dkMemo},
    {kLongText, dkWideMemo, dkWideMemo},
};

constexpr TReading kGuid[] = {{kAny, dkString, dkString}, {kAny, dkWideString, dkWideString}};

// The first that fits counts: a small decimal is read straight as dkBCD, any other through
// dkFmtBCD. So is one that becomes text, since a double would lose digits.
constexpr TReading kDecimal[] = {
    {kAny, dkDouble, dkDouble},      {kAny, dkCurrency, dkDouble},   {kAny, dkSingle, dkDouble},
    {{-1, 14, -1, 4}, dkBCD, dkBCD}, {kAny, dkBCD, dkFmtBCD},        {kAny, dkFmtBCD, dkFmtBCD},
    {kAny, dkString, dkFmtBCD},      {kAny, dkWideString, dkFmtBCD},
};

constexpr TReading kDateTimeOffset[] = {{kAny, dkSQLTimeStamp, dkSQLTimeStamp}};

// A number without decimal places becomes any integer, read in the width that its digits need.
constexpr struct {
  TDBBounds Bounds;
  TDataType FetchDataType;
} kWholeNumbers[] = {
    {{1, 4, 0, 0}, dkInt16},
    {{5, 9, 0, 0}, dkInt32},
    {{10, -1, 0, 0}, dkInt64},
};
constexpr TDataType kIntegers[] = {dkBoolean, dkInt8,  dkUInt8,  dkInt16,
                                   dkUInt16,  dkInt32, dkUInt32, dkInt64};

}  // namespace

TAdoNetConverterManager::TAdoNetConverterManager() {
  const auto add = [this](TAdoNetType type, std::span<const TReading> readings) {
    for (const TReading& reading : readings)
      AddFetchConverter(
          {AdoNetDBType(type), reading.Bounds, reading.DataType, reading.FetchDataType});
  };
  add(antAnsiString, kVariableText);
  add(antAnsiStringFixedLength, kFixedText);
  add(antString, kVariableText);
  add(antStringFixedLength, kFixedText);
  add(antGuid, kGuid);
  for (const TAdoNetType type : {antDecimal, antDouble})
    for (const auto& number : kWholeNumbers)
      for (const TDataType integer : kIntegers)
        AddFetchConverter({AdoNetDBType(type), number.Bounds, integer, number.FetchDataType});
  add(antDecimal, kDecimal);
  add(antDateTimeOffset, kDateTimeOffset);
}

TAdoNetConverterManager& AdoNetConverterManager() {
  // Never destroyed: records may still look up their converters while the process ends.
  static TAdoNetConverterManager* const manager = [] {
    DBTypeInfos().Add(kTypeInfos);
    return new TAdoNetConverterManager;
  }();
  return *manager;
}

}  // namespace vornask
