#include "python/PythonDbObject.h"

#include <optional>
#include <utility>

#include "python/Messages.h"
#include "python/PythonDbTypes.h"
#include "python/PythonDescription.h"
#include "python/PythonError.h"
#include "python/PythonValue.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

std::optional<std::int64_t> IntegerValue(PyObject* object) {
  int overflow = 0;
  const long long value = PyLong_AsLongLongAndOverflow(object, &overflow);
  return overflow ? std::nullopt : std::optional<std::int64_t>(value);
}

// What the columns become: a number stands for text of that length, a type for the data type of its
// values.
std::optional<TQXMapRule> ParsePythonTypeArg(PyObject* object) {
  TQXMapRule rule{.AllowTruncation = true};
  if (ClassifyObject(object) == TPythonType::ptLong) {
    const auto length = IntegerValue(object);
    if (!length || *length < 0 || *length > INT32_MAX) return std::nullopt;
    rule.DataType = dkString;
    rule.FieldLength = static_cast<std::int32_t>(*length);
  } else {
    rule.DataType = PythonTypeToDataType(ClassifyType(object));
  }
  return rule.DataType == dkUnknown ? std::nullopt : std::optional(rule);
}

void AddDbTypeCast(TPythonDbObject& owner, std::optional<std::int64_t> code, TQXMapRule rule) {
  if (!code || *code < 1 || *code > UINT16_MAX ||
      !DBTypeInfos().FindTypeInfo(static_cast<std::uint16_t>(*code)))
    FailProgramming(pythonconsts::sInvalidDatabaseType);
  rule.DBType = static_cast<std::uint16_t>(*code);
  owner.AddTypeCast(std::move(rule));
}

void AddTypeCastKey(TPythonDbObject& owner, PyObject* key, TQXMapRule rule) {
  switch (ClassifyObject(key)) {
    case TPythonType::ptLong:
      return AddDbTypeCast(owner, IntegerValue(key), std::move(rule));
    case TPythonType::ptDescription:
      return AddDbTypeCast(owner, TPythonDescriptionType::GetTypeCode(key), std::move(rule));
    case TPythonType::ptUnicode:
      rule.FieldName = TextView(key);
      return owner.AddTypeCast(std::move(rule));
    default:
      FailProgramming(pythonconsts::sIncorrectArgumentType);
  }
}

}  // namespace

void ParseTypeCastArgs(TPythonDbObject& owner, PyObject* args) {
  const Py_ssize_t count = PyTuple_GET_SIZE(args);
  if (count < 1 || count > 2) FailProgramming(pythonconsts::sIncorrectArgumentCount);
  PyObject* key = PyTuple_GET_ITEM(args, 0);
  const TPythonType keyType = ClassifyObject(key);

  PyObject *item, *value;
  Py_ssize_t position = 0;
  if (keyType == TPythonType::ptDict) {
    while (PyDict_Next(key, &position, &item, &value)) {
      const auto target = ParsePythonTypeArg(value);
      if (!target) FailProgramming(pythonconsts::sInvalidPythonType);
      AddTypeCastKey(owner, item, *target);
    }
    return;
  }

  const auto target = count == 2 ? ParsePythonTypeArg(PyTuple_GET_ITEM(args, 1)) : std::nullopt;
  if (!target) FailProgramming(pythonconsts::sInvalidPythonType);
  if (keyType == TPythonType::ptDbType) {
    while (PyDict_Next(TPythonDbTypesType::GetValues(key), &position, &item, &value))
      AddTypeCastKey(owner, item, *target);
  } else if (keyType == TPythonType::ptTuple || keyType == TPythonType::ptList) {
    for (Py_ssize_t i = 0; i < PySequence_Fast_GET_SIZE(key); ++i)
      AddTypeCastKey(owner, PySequence_Fast_GET_ITEM(key, i), *target);
  } else {
    AddTypeCastKey(owner, key, *target);
  }
}

}  // namespace vornask
