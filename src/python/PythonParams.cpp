#include "python/PythonParams.h"

#include <algorithm>

#include "foundation/Format.h"
#include "python/Messages.h"
#include "python/PythonBinary.h"
#include "python/PythonDateTime.h"
#include "typemap/ConverterManager.h"

namespace vornask {
namespace {

[[noreturn]] void FailValue(const char* typeName) {
  throw Exception(Format(pythonconsts::sCannotCreateValue, typeName));
}

[[noreturn]] void FailCount() { throw Exception(pythonconsts::sIncorrectValueCount); }

TVariant IntegerValue(PyObject* object) {
  int overflow = 0;
  const long long value = PyLong_AsLongLongAndOverflow(object, &overflow);
  if (overflow) FailValue("int");
  return static_cast<std::int64_t>(value);
}

TVariant ByteValue(std::span<const std::uint8_t> bytes) {
  return TBytes(bytes.begin(), bytes.end());
}

// What the sequence of values couldn't make plain has no date or time to read.
void CheckIsMoment(PyObject* object, PyTypeObject* type, const char* typeName) {
  if (Py_TYPE(object) != type) FailValue(typeName);
}

TVariant DateValue(PyObject* object) {
  CheckIsMoment(object, DateType(), "date");
  const TSQLTimeStamp date = DateFields(object);
  return EncodeDate(date.Year, date.Month, date.Day);
}

TVariant TimeValue(PyObject* object) {
  CheckIsMoment(object, TimeType(), "time");
  const TSQLTimeStamp time = TimeFields(object);
  return EncodeTime(time.Hour, time.Minute, time.Second, static_cast<int>(time.Fractions / 1000));
}

TVariant DateTimeValue(PyObject* object) {
  CheckIsMoment(object, DateTimeType(), "datetime");
  const TSQLTimeStamp moment = DateTimeFields(object);
  if (!HasTimeZone(object)) return moment;
  TSQLTimeStampOffset value{moment};
  SetOffsetMinutes(value, GetOffsetMinutes(object));
  return value;
}

// The value in the form that its own data type has in a variant.
TVariant PythonToVariant(PyObject* object, TPythonType type) {
  switch (type) {
    case TPythonType::ptLong:
      return IntegerValue(object);
    case TPythonType::ptFloat:
      return PyFloat_AS_DOUBLE(object);
    case TPythonType::ptUnicode:
      return TextView(object);
    case TPythonType::ptBytes:
      return ByteValue(BytesView(object));
    case TPythonType::ptBinary:
      return ByteValue(TPythonBinaryType::GetData(object));
    case TPythonType::ptDate:
      return DateValue(object);
    case TPythonType::ptTime:
      return TimeValue(object);
    case TPythonType::ptDateTime:
      return DateTimeValue(object);
    case TPythonType::ptBool:
      return object == Py_True;
    default:
      throw Exception(pythonconsts::sUnsupportedValueType);
  }
}

std::int64_t ValueSize(PyObject* object, TPythonType type) {
  return type == TPythonType::ptUnicode ? static_cast<std::int64_t>(TextView(object).size()) : 0;
}

TVariant Convert(const TVariant& value, TDataType from, TDataType to,
                 const TConverterManager& converters) {
  const TOnDemandConverter* converter = converters.FindOnDemandConverter(from, to);
  if (!converter) throw Exception(pythonconsts::sInvalidParamType);
  TConvertInfo info;
  info.Source = value;
  if (converter->ConvertProc(info) != TConvertStatus::csSuccess)
    throw Exception(pythonconsts::sInvalidParameterValue);
  return info.Target;
}

void BindValue(TParamDesc& param, PyObject* object, TPythonInputSizes::TInputSize inputSize,
               const TConverterManager& converters) {
  const TPythonType valueType = ClassifyObject(object);
  const TPythonType type = inputSize.Type == TPythonType::ptUnknown ? valueType : inputSize.Type;
  TDataType dataType =
      PythonTypeToDataType(type, std::max(inputSize.Size, ValueSize(object, valueType)));
  param.SetDataType(dataType);
  if (valueType == TPythonType::ptNone) return param.SetNull(true);

  TVariant value = PythonToVariant(object, valueType);
  TDataType ownType =
      valueType == TPythonType::ptBinary ? dkBytes : PythonTypeToDataType(valueType);
  if (value.Is<TSQLTimeStampOffset>()) {
    ownType = dkSQLTimeStampOffset;
    if (dataType == dkSQLTimeStamp) param.SetDataType(dataType = ownType);
  }
  if (dataType == dkBlob && ownType == dkBytes)
    param.GetItemBlob(0).SetAsBytes(*value.GetIf<TBytes>());
  else if (dataType == dkMemo && ownType == dkString)
    param.GetItemBlob(0).SetAsString(*value.GetIf<std::string>());
  else
    param.SetValue(dataType == ownType ? std::move(value)
                                       : Convert(value, ownType, dataType, converters));
}

int FindParam(const TParamDescs& params, PyObject* key) {
  const std::string name = PyUnicode_Check(key) ? std::string(TextView(key)) : std::string();
  const int index = params.IndexOfName(name);
  if (index < 0) throw Exception(Format(pythonconsts::sParameterNotFound, name));
  return index;
}

}  // namespace

void TPythonInputSizes::CheckCount(int paramCount) const {
  if (sizes_ && sizes_->Count() != paramCount)
    throw Exception(Format(pythonconsts::sIncorrectInputSizeCount, paramCount));
}

TPythonInputSizes::TInputSize TPythonInputSizes::GetInputSize(int index) const {
  if (!sizes_) return {};
  PyObject* size = sizes_->GetItem(index);
  switch (ClassifyObject(size)) {
    case TPythonType::ptNone:
      return {};
    case TPythonType::ptLong:
      return {TPythonType::ptUnicode, *IntegerValue(size).GetIf<std::int64_t>()};
    case TPythonType::ptType:
      return {ClassifyType(size), 0};
    default:
      throw Exception(pythonconsts::sInvalidInputSize);
  }
}

void BindParams(TParamDescs& params, const TPythonSequence& values,
                const TPythonInputSizes& inputSizes, const TConverterManager& converters) {
  inputSizes.CheckCount(params.Count());
  if (values.Count() != params.Count()) FailCount();
  std::vector<bool> hasKey;
  for (int i = 0; i < params.Count(); ++i) {
    PyObject* key = values.GetKey(i);
    const int index = key ? FindParam(params, key) : i;
    if (key) {
      // Two keys that differ only in case leave another parameter without a value.
      hasKey.resize(params.Count());
      if (hasKey[index]) FailCount();
      hasKey[index] = true;
    }
    const auto inputSize = inputSizes.GetInputSize(index);
    try {
      BindValue(params[index], values.GetItem(i), inputSize, converters);
    } catch (Exception& error) {
      error.AddPlace("Parameter: " + params[index].GetName());
      throw;
    }
  }
}

}  // namespace vornask
