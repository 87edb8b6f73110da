// The value sets of the engine's integer parameters. They are those of the .NET enumerations that
// the comments name, and cross as signed 32-bit numbers.
#pragma once

#include <cstdint>

#include "foundation/DateTime.h"

namespace vornask {

// System.Data.DbType; there is no 24.
enum class TAdoNetType : std::int32_t {
  antAnsiString = 0,
  antBinary = 1,
  antByte = 2,
  antBoolean = 3,
  antCurrency = 4,
  antDate = 5,
  antDateTime = 6,
  antDecimal = 7,
  antDouble = 8,
  antGuid = 9,
  antInt16 = 10,
  antInt32 = 11,
  antInt64 = 12,
  antObject = 13,
  antSByte = 14,
  antSingle = 15,
  antString = 16,
  antTime = 17,
  antUInt16 = 18,
  antUInt32 = 19,
  antUInt64 = 20,
  antVarNumeric = 21,
  antAnsiStringFixedLength = 22,
  antStringFixedLength = 23,
  antXml = 25,
  antDateTime2 = 26,
  antDateTimeOffset = 27,
};

// System.Data.ConnectionState
enum class TAdoNetConnectionState : std::int32_t {
  ancsClosed = 0,
  ancsOpen = 1,
  ancsConnecting = 2,
  ancsExecuting = 4,
  ancsFetching = 8,
  ancsBroken = 16,
};

// System.Data.IsolationLevel
enum class TAdoNetIsolationLevel : std::int32_t {
  anilUnspecified = -1,
  anilChaos = 16,
  anilReadUncommitted = 256,
  anilReadCommitted = 4096,
  anilRepeatableRead = 65536,
  anilSerializable = 1048576,
  anilSnapshot = 16777216,
};

// System.Data.CommandType
enum class TAdoNetCommandType : std::int32_t {
  anctText = 1,
  anctStoredProcedure = 4,
  anctTableDirect = 512,
};

// System.Data.CommandBehavior: flags, joined by |.
enum class TAdoNetCommandBehavior : std::int32_t {
  ancbDefault = 0,
  ancbSingleResult = 1,
  ancbSchemaOnly = 2,
  ancbKeyInfo = 4,
  ancbSingleRow = 8,
  ancbSequentialAccess = 16,
  ancbCloseConnection = 32,
};

constexpr TAdoNetCommandBehavior operator|(TAdoNetCommandBehavior a, TAdoNetCommandBehavior b) {
  return TAdoNetCommandBehavior{static_cast<std::int32_t>(a) | static_cast<std::int32_t>(b)};
}

// System.Data.ParameterDirection
enum class TAdoNetParameterDirection : std::int32_t {
  anpdInput = 1,
  anpdOutput = 2,
  anpdInputOutput = 3,
  anpdReturnValue = 6,
};

// System.Data.DataSetDateTime
enum class TAdoNetDateTimeMode : std::int32_t {
  Local = 1,
  Unspecified = 2,
  UnspecifiedLocal = 3,
  Utc = 4,
};

// Ticks count 100 ns from 0001-01-01 00:00. The time zone comes in minutes.
struct TTicksOffset {
  std::int64_t Ticks = 0;
  std::int32_t TimeZone = 0;
};

struct TDateTimeOffset {
  TDateTime Value;
  std::int32_t TimeZone = 0;
};

}  // namespace vornask
