// What the engine says about a result column, and how it finds a column's type.
//
// SQLite stores any value anywhere, so the declared type decides: the last word before "(" that
// names one of the engine's types, or a type of the usual SQL dialects. SQLite chooses its storage
// from the same words, so that "TEXT Decimal(30,10)" keeps every digit and "TEXT String(20)" keeps
// the zeros of "007". A column without a known type, such as an expression, takes the type that its
// values have, and so does one whose values its declared type doesn't hold. Where that shows only
// in a later row, the host learns it from DataReader::GetFieldDBType and runs the statement again.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Value.h"

namespace vornask::local_engine {

class Statement;
struct Limits;

// The numbers of the engine's types, for columns and parameters.
enum class DbType : std::int32_t {
  AnsiString = 0,
  Binary = 1,
  Byte = 2,
  Boolean = 3,
  Currency = 4,
  Date = 5,
  DateTime = 6,
  Decimal = 7,
  Double = 8,
  Guid = 9,
  Int16 = 10,
  Int32 = 11,
  Int64 = 12,
  Object = 13,
  SByte = 14,
  Single = 15,
  String = 16,
  Time = 17,
  UInt16 = 18,
  UInt32 = 19,
  UInt64 = 20,
  VarNumeric = 21,
  AnsiStringFixedLength = 22,
  StringFixedLength = 23,
  Xml = 25,
  DateTime2 = 26,
  DateTimeOffset = 27,
};

struct DeclaredType {
  DbType type = DbType::String;
  // Of "(size)" or "(precision,scale)".
  std::optional<std::int32_t> size, precision, scale;
};

std::optional<DeclaredType> ParseDeclaredType(std::string_view declared);

// The type for times of this type once some have an offset from UTC, which a DATE or TIME may lose.
DbType WithOffset(DbType type);

// Whether a host that asks for the type gets the value unchanged.
bool Fits(const Cell& value, DbType type);

struct ColumnInfo : DeclaredType {
  bool declared = false;
  bool typeFollowsValues = false;
  std::string name;
  std::string baseColumn, baseTable;  // empty for an expression
  bool allowNull = true;
  bool key = false;
  bool autoIncrement = false;
};

// Describes the columns of a statement as far as that is possible without their values.
std::vector<ColumnInfo> DescribeColumns(const Statement& statement, const Limits& limits);

}  // namespace vornask::local_engine
