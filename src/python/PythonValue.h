// The kinds of Python value that cross the module's border, how they correspond to data types, and
// text in both directions.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "python/PythonApi.h"
#include "typemap/DataTypes.h"

namespace vornask {

enum class TPythonType : std::uint8_t {
  ptUnknown,
  ptNone,
  ptType,
  ptLong,
  ptFloat,
  ptUnicode,
  ptBytes,
  ptBinary,
  ptDate,
  ptTime,
  ptDateTime,
  ptBool,
  ptTuple,
  ptList,
  ptDict,
  ptDbType,
  ptDescription,
  ptCallable,
  ptIterator,
  ptNaN,
  ptInfinity,
  ptNegInfinity
};

TPythonType ClassifyObject(PyObject* object);
TPythonType ClassifyType(PyObject* type);  // what its instances are; ptUnknown for no type

// The data type that a kind of value is bound as or fetched as, dkUnknown when there is none. Text
// becomes a memo from 65536 bytes on.
TDataType PythonTypeToDataType(TPythonType type, std::int64_t size = 0);
TPythonType DataTypeToPythonType(TDataType type);

// A str from UTF-8; what isn't well formed becomes U+FFFD. Null when out of memory.
PyObject* NewText(std::string_view text);
// The UTF-8 form of a str, valid as long as the object. EPythonErrorSet for lone surrogates.
std::string_view TextView(PyObject* text);
// What str() makes of any object, as UTF-8.
std::string ObjectToText(PyObject* object);

// How the module shows a flag in its representations.
constexpr const char* FlagText(bool value) { return value ? "True" : "False"; }

}  // namespace vornask
