/*
 * Sorts Python types and objects into kinds, translates between kinds and data types, and converts
 * texts. ClassifyObject tries the cheap tests first: four exact types, then None, then the table
 * behind ClassifyType, and at last whether the object is an iterator or can be called. The two
 * type translations aren't each other's inverse: dkUInt64 gives ptLong, which gives dkInt64.
 */
#include "python/PythonValue.h"

#include <array>
#include <cstring>

#include "foundation/Text.h"
#include "python/PyRef.h"
#include "python/PythonBinary.h"
#include "python/PythonDateTime.h"
#include "python/PythonDbTypes.h"
#include "python/PythonDescription.h"
#include "python/PythonSpecialNumbers.h"

namespace vornask {
namespace {

struct KindRow {
  PyTypeObject* Type;
  TPythonType Kind;
};

// Of nearly all objects.
constexpr KindRow kUsualKinds[] = {
    {&PyLong_Type, TPythonType::ptLong},
    {&PyUnicode_Type, TPythonType::ptUnicode},
    {&PyFloat_Type, TPythonType::ptFloat},
    {&PyTuple_Type, TPythonType::ptTuple},
};

// The first row that fits decides: bool is an int, and datetime a date.
const auto& Kinds() {
  using enum TPythonType;
  // Built at the first call and kept, because some of the types are known only at run time; the
  // module's own types must exist by then.
  static const std::array rows{
      KindRow{&PyType_Type, ptType},
      KindRow{&PyBool_Type, ptBool},
      KindRow{&PyLong_Type, ptLong},
      KindRow{&PyUnicode_Type, ptUnicode},
      KindRow{&PyFloat_Type, ptFloat},
      KindRow{&PyTuple_Type, ptTuple},
      KindRow{&PyList_Type, ptList},
      KindRow{&PyDict_Type, ptDict},
      KindRow{&PyBytes_Type, ptBytes},
      KindRow{BinaryType().Type(), ptBinary},
      KindRow{DateTimeType(), ptDateTime},
      KindRow{DateType(), ptDate},
      KindRow{TimeType(), ptTime},
      KindRow{DbTypesType().Type(), ptDbType},
      KindRow{DescriptionType().Type(), ptDescription},
      KindRow{NaNType().Type(), ptNaN},
      KindRow{InfinityType().Type(), ptInfinity},
      KindRow{NegInfinityType().Type(), ptNegInfinity},
  };
  return rows;
}

}  // namespace

TPythonType ClassifyType(PyObject* type) {
  if (!PyType_Check(type)) return TPythonType::ptUnknown;
  for (const KindRow& row : Kinds())  // most are none of a subclass
    if (type == reinterpret_cast<PyObject*>(row.Type)) return row.Kind;
  // Subclasses are matched in table order: a class derived from datetime also derives from date,
  // and gets ptDateTime as that row comes first.
  for (const KindRow& row : Kinds())
    if (PyType_IsSubtype(reinterpret_cast<PyTypeObject*>(type), row.Type)) return row.Kind;
  return TPythonType::ptUnknown;
}

TPythonType ClassifyObject(PyObject* object) {
  if (!object) return TPythonType::ptUnknown;
  for (const KindRow& row : kUsualKinds)
    if (Py_TYPE(object) == row.Type) return row.Kind;
  if (object == Py_None) return TPythonType::ptNone;
  const TPythonType kind = ClassifyType(reinterpret_cast<PyObject*>(Py_TYPE(object)));
  if (kind != TPythonType::ptUnknown) return kind;
  // An iterator that can also be called counts as an iterator.
  if (PyIter_Check(object)) return TPythonType::ptIterator;
  return PyCallable_Check(object) ? TPythonType::ptCallable : TPythonType::ptUnknown;
}

TDataType PythonTypeToDataType(TPythonType type, std::int64_t size) {
  constexpr std::int64_t kMemoSize = 65536;
  switch (type) {
    case TPythonType::ptLong:
      return dkInt64;
    case TPythonType::ptFloat:
      return dkDouble;
    case TPythonType::ptUnicode:
      // A size of 65535 still gives dkString, 65536 gives dkMemo; the other kinds ignore the size.
      return size < kMemoSize ? dkString : dkMemo;
    case TPythonType::ptBytes:
      return dkBytes;
    case TPythonType::ptBinary:
      return dkBlob;
    case TPythonType::ptDate:
      return dkDate;
    case TPythonType::ptTime:
      return dkTime;
    case TPythonType::ptDateTime:
      return dkSQLTimeStamp;
    case TPythonType::ptBool:
      return dkBoolean;
    default:
      return dkUnknown;
  }
}

// The range tests rely on the order of TDataType, and each takes what the earlier ones left, so
// moving an enumerator or a test can change the answer.
TPythonType DataTypeToPythonType(TDataType type) {
  if (type == dkUnknown) return TPythonType::ptUnknown;
  if (type <= dkFixedWideString || type == dkMemo || type == dkWideMemo || type == dkGuid)
    return TPythonType::ptUnicode;
  if (type <= dkUInt64) return TPythonType::ptLong;
  if (type <= dkFmtBCD) return TPythonType::ptFloat;
  if (type == dkDate) return TPythonType::ptDate;
  if (type == dkTime || type == dkPythonTime || type == dkPythonTimeStamp)
    return TPythonType::ptTime;
  if (type <= dkSQLTimeStampOffset) return TPythonType::ptDateTime;
  if (type == dkBoolean) return TPythonType::ptBool;
  if (type <= dkHeapVarBytes) return TPythonType::ptBytes;
  if (type == dkBlob) return TPythonType::ptBinary;
  return TPythonType::ptUnknown;
}

PyObject* NewText(std::string_view text) {
  // Python shares one object of all empty texts, and one of each character.
  if (text.size() > 1 && IsAscii(text)) {
    constexpr Py_UCS4 kLastAscii = 0x7F;
    // Up to 0x7F Python stores one byte per character, the same bytes as in UTF-8, so they can be
    // copied as they are.
    PyObject* object = PyUnicode_New(static_cast<Py_ssize_t>(text.size()), kLastAscii);
    if (object) std::memcpy(PyUnicode_1BYTE_DATA(object), text.data(), text.size());
    return object;
  }
  // Invalid UTF-8 is replaced by U+FFFD, not refused.
  return PyUnicode_DecodeUTF8(text.data(), static_cast<Py_ssize_t>(text.size()), "replace");
}

// The view points into the UTF-8 form that the object itself keeps, so it is valid while the
// object lives.
std::string_view TextView(PyObject* text) {
  Py_ssize_t size = 0;
  const char* data = PyUnicode_AsUTF8AndSize(text, &size);
  if (!data) throw EPythonErrorSet();
  return {data, static_cast<std::size_t>(size)};
}

// May run Python code, the object's own __str__. The result is copied because the view's text is
// released on return.
std::string ObjectToText(PyObject* object) {
  const PyRef text = PyRef::Call(PyObject_Str, object);
  return std::string(TextView(text.Get()));
}

}  // namespace vornask
