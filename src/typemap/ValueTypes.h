// Which C++ type holds a value of each data type while it is converted; Convert.h has the same
// table in words. Also the groups of data types that share their rules.
#pragma once

#include <type_traits>

#include "foundation/Variant.h"
#include "typemap/DataTypes.h"

namespace vornask {

// True for wide text as well, so code that treats the two kinds differently has to ask
// IsWideTextDataType first.
constexpr bool IsText(TDataType type) {
  return IsWideTextDataType(type) || type == dkString || type == dkHeapString || type == dkMemo;
}
// The range test relies on the order of the enumerators: whatever is declared from dkBytes to
// dkHeapVarBytes counts as a byte string.
constexpr bool IsByteString(TDataType type) {
  return (type >= dkBytes && type <= dkHeapVarBytes) || type == dkBlob;
}
// This too is a range, so moving an enumerator into or out of it changes the group.
constexpr bool IsDateOrTime(TDataType type) {
  return type >= dkDate && type <= dkSQLTimeStampOffset;
}

// Returns an empty tag that carries the type, so no value has to be made to name it. A data type
// without a branch leaves the return type void, and TValueOf then doesn't compile. dkCurrency is
// held as a double and dkBCD as a TCurrency.
template <TDataType K>
constexpr auto ValueTypeTag() {
  using std::type_identity;
  // Has to come before IsText, which is true for wide text too and would give it std::string.
  if constexpr (IsWideTextDataType(K))
    return type_identity<std::u16string>{};
  else if constexpr (IsText(K) || K == dkGuid)
    return type_identity<std::string>{};
  else if constexpr (IsByteString(K))
    return type_identity<TBytes>{};
  else if constexpr (K == dkInt8)
    return type_identity<std::int8_t>{};
  else if constexpr (K == dkInt16)
    return type_identity<std::int16_t>{};
  else if constexpr (K == dkInt32)
    return type_identity<std::int32_t>{};
  else if constexpr (K == dkInt64)
    return type_identity<std::int64_t>{};
  else if constexpr (K == dkUInt8)
    return type_identity<std::uint8_t>{};
  else if constexpr (K == dkUInt16)
    return type_identity<std::uint16_t>{};
  else if constexpr (K == dkUInt32)
    return type_identity<std::uint32_t>{};
  else if constexpr (K == dkUInt64)
    return type_identity<std::uint64_t>{};
  else if constexpr (K == dkSingle)
    return type_identity<float>{};
  else if constexpr (K == dkDouble || K == dkExtended || K == dkCurrency)
    return type_identity<double>{};
  else if constexpr (K == dkBCD)
    return type_identity<TCurrency>{};
  else if constexpr (K == dkFmtBCD)
    return type_identity<TBcd>{};
  else if constexpr (K == dkBoolean)
    return type_identity<bool>{};
  else if constexpr (K == dkDate || K == dkTime || K == dkDateTime)
    return type_identity<TDateTime>{};
  else if constexpr (K == dkSQLTimeStamp)
    return type_identity<TSQLTimeStamp>{};
  else if constexpr (K == dkSQLTimeStampOffset)
    return type_identity<TSQLTimeStampOffset>{};
  else if constexpr (K == dkVariant)
    return type_identity<TVariant>{};
}

// ValueTypeTag is called inside decltype and so never runs.
template <TDataType K>
using TValueOf = typename decltype(ValueTypeTag<K>())::type;

}  // namespace vornask
