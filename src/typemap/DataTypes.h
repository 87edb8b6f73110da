// The kinds of value that a field, a parameter or a conversion can hold. A field descriptor carries
// such a code, the record buffer lays its value out by it, and converters are found by a pair of
// them. DataTypes.def says everything about each kind; the rest of the system asks here.
#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "foundation/Variant.h"

namespace vornask {

enum TDataType : std::uint16_t {
#define DATA_TYPE(name, code, value, size) name = code,
#include "typemap/DataTypes.def"
#undef DATA_TYPE
};

// The C++ type that holds the values of a kind; void for the object types of providers.
template <TDataType>
struct TValueType;
#define DATA_TYPE(name, code, value, size) \
  template <>                              \
  struct TValueType<name> {                \
    using type = value;                    \
  };
#include "typemap/DataTypes.def"
#undef DATA_TYPE
template <TDataType K>
using TValueOf = typename TValueType<K>::type;

// Calls `f` with the std::type_identity of that type, for a kind that is known at run time only.
template <class F>
constexpr auto WithValueType(TDataType type, F f) {
  switch (type) {
#define DATA_TYPE(name, code, value, size) \
  case name:                               \
    return f(std::type_identity<value>{});
#include "typemap/DataTypes.def"
#undef DATA_TYPE
  }
  return f(std::type_identity<void>{});
}

template <class T>
constexpr bool IsHeldAs(TDataType type) {
  return WithValueType(type, []<class V>(std::type_identity<V>) { return std::is_same_v<V, T>; });
}

constexpr bool IsTextDataType(TDataType type) { return IsHeldAs<std::string>(type); }  // 8-bit text
constexpr bool IsWideTextDataType(TDataType type) { return IsHeldAs<std::u16string>(type); }
constexpr bool IsBytesDataType(TDataType type) { return IsHeldAs<TBytes>(type); }

constexpr bool IsBlobDataType(TDataType type) { return type >= dkBlob && type <= dkWideMemo; }
constexpr bool IsObjectDataType(TDataType type) { return type >= dkObject && type <= dkReference; }
constexpr bool IsDateOrTime(TDataType type) {
  return type >= dkDate && type <= dkSQLTimeStampOffset;
}

// Bytes that a value of this kind and length takes as users see it.
constexpr std::int32_t GetDataTypeSize(TDataType type, [[maybe_unused]] std::uint16_t length) {
  switch (type) {
#define DATA_TYPE(name, code, value, size) \
  case name:                               \
    return size;
#include "typemap/DataTypes.def"
#undef DATA_TYPE
  }
  return 0;
}

}  // namespace vornask
