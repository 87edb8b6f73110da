// The kinds of value that a field, a parameter or a conversion can hold. A field descriptor carries
// such a code, the record buffer lays its value out by it, and converters are found by a pair of
// them.
#pragma once

#include <cstdint>

namespace vornask {

enum TDataType : std::uint16_t {
  dkUnknown = 0,
  dkString = 1,           // 8-bit text in the record
  dkHeapString = 2,       // 8-bit text in the string heap
  dkWideString = 3,       // UTF-16 text in the record
  dkHeapWideString = 4,   // UTF-16 text in the string heap
  dkFixedString = 5,      // fixed-length text: held as dkString, the field marked fixed
  dkFixedWideString = 6,  // likewise, held as dkWideString
  dkInt8 = 7,
  dkInt16 = 8,
  dkInt32 = 9,
  dkInt64 = 10,
  dkUInt8 = 11,
  dkUInt16 = 12,
  dkUInt32 = 13,
  dkUInt64 = 14,
  dkSingle = 15,
  dkDouble = 16,
  dkExtended = 17,
  dkCurrency = 18,  // money, held as a double
  dkBCD = 19,       // a 64-bit count of ten-thousandths
  dkFmtBCD = 20,    // TBcd
  dkDate = 21,      // TDateTime in records, as are the next two
  dkTime = 22,
  dkDateTime = 23,
  dkSQLTimeStamp = 24,        // TSQLTimeStamp
  dkSQLTimeStampOffset = 25,  // TSQLTimeStampOffset
  dkBoolean = 26,
  dkBytes = 27,
  dkVarBytes = 28,
  dkHeapBytes = 29,
  dkHeapVarBytes = 30,
  dkBlob = 31,      // TBlob, as are the next two
  dkMemo = 32,      // 8-bit text
  dkWideMemo = 33,  // UTF-16 text
  dkVariant = 34,
  dkObject = 35,  // object types of providers, up to 38
  dkArray = 36,
  dkTable = 37,
  dkReference = 38,
  dkGuid = 39,  // the text of a GUID, with braces
  dkXml = 41,
  dkPythonTime = 251,
  dkPythonTimeStamp = 252,
};

constexpr bool IsBlobDataType(TDataType type) { return type >= dkBlob && type <= dkWideMemo; }

constexpr bool IsObjectDataType(TDataType type) { return type >= dkObject && type <= dkReference; }

// Text or bytes whose record slot refers to a buffer of the string heap.
constexpr bool IsHeapDataType(TDataType type) {
  return type == dkHeapString || type == dkHeapWideString || type == dkHeapVarBytes;
}

constexpr bool IsTextDataType(TDataType type) {  // 8-bit text
  return type == dkString || type == dkHeapString || type == dkFixedString || type == dkGuid ||
         type == dkMemo;
}

constexpr bool IsWideTextDataType(TDataType type) {
  return type == dkWideString || type == dkHeapWideString || type == dkFixedWideString ||
         type == dkWideMemo;
}

constexpr bool IsBytesDataType(TDataType type) {
  return (type >= dkBytes && type <= dkHeapVarBytes) || type == dkBlob;
}

}  // namespace vornask
