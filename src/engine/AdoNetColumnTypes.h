// The engine's column types: one table says all that the system knows of each. Whoever adds a type
// writes its row.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/bridge/AdoNetTypes.h"
#include "typemap/DBTypeInfos.h"
#include "typemap/DataTypes.h"

namespace vornask {

// What the length of a column counts, and whether a mapping rule may give bounds for it.
enum class TAdoNetMeasure : std::uint8_t {
  amNone,
  amSize,          // characters or bytes, which a rule may bound
  amDigits,        // which it can't
  amScaledDigits,  // digits and decimal places, which it may bound
};

// The DB-API type object that a column belongs to.
enum class TAdoNetGroup : std::uint8_t {
  agNone,
  agString,
  agBinary,
  agNumber,
  agDateTime,
  agRowId
};

// A way to read columns of certain bounds: the type that a rule asks for, and the one to fetch.
struct TAdoNetReading {
  TDBBounds Bounds;
  TDataType DataType, FetchDataType;
};

struct TAdoNetColumnType {
  TAdoNetType Type;
  std::string_view Name;  // in mapping rules; empty: they can't name it
  TDataType DataType;     // that holds the values; dkUnknown: none can
  TAdoNetMeasure Measure = TAdoNetMeasure::amNone;
  TAdoNetGroup Group = TAdoNetGroup::agNone;
  std::span<const TAdoNetReading> Readings = {};  // the first that fits a rule counts
};

std::span<const TAdoNetColumnType> AdoNetColumnTypes();

constexpr std::uint16_t AdoNetProviderBase = 3000;

// The database type of an engine type. The numbering closes the gap at 24.
constexpr std::uint16_t AdoNetDBType(TAdoNetType type) {
  const int number = static_cast<int>(type);
  return static_cast<std::uint16_t>(AdoNetProviderBase + number +
                                    (type < TAdoNetType::antXml ? 1 : 0));
}

// The number by which a result's description names a type; EAdoNetError "Column type is unknown".
TAdoNetType ProviderTypeToAdoNetType(std::int32_t providerType);

// Characters or bytes (the largest number when the column has no limit), digits, or 0.
std::int32_t DBLengthOf(TAdoNetType type, std::int32_t columnSize, std::int32_t precision);

// Exception "Unsupported data type" for a type whose values can't be held.
TDataType DBTypeToDataType(std::uint16_t dbType);

}  // namespace vornask
