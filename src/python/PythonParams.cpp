#include "python/PythonParams.h"

#include <algorithm>

#include "foundation/Format.h"
#include "foundation/Text.h"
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

// What the sequence of values couldn't make plain has no date or time to read; nor has what came
// into a list of them later.
void CheckIsMoment(PyObject* object, PyTypeObject* type, const char* typeName) {
  if (Py_TYPE(object) != type) FailValue(typeName);
}

TVariant DateValue(PyObject* object) {
  CheckIsMoment(object, DateType(), "datetime.date");
  const TSQLTimeStamp date = DateFields(object);
  return EncodeDate(date.Year, date.Month, date.Day);
}

TVariant TimeValue(PyObject* object) {
  CheckIsMoment(object, TimeType(), "datetime.time");
  const TSQLTimeStamp time = TimeFields(object);
  return EncodeTime(time.Hour, time.Minute, time.Second, static_cast<int>(time.Fractions / 1000));
}

TVariant DateTimeValue(PyObject* object) {
  CheckIsMoment(object, DateTimeType(), "datetime.datetime");
  const TSQLTimeStamp moment = DateTimeFields(object);
  if (!HasTimeZone(object)) return moment;
  if (!HasFixedOffset(object)) FailValue("datetime.datetime");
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

// Of the variant that PythonToVariant makes.
TDataType OwnDataType(PyObject* object, TPythonType type) {
  if (type == TPythonType::ptBinary) return dkBytes;
  if (type == TPythonType::ptDateTime && HasTimeZone(object)) return dkSQLTimeStampOffset;
  return PythonTypeToDataType(type);
}

void BindValue(TParamDesc& param, PyObject* object, TPythonInputSizes::TInputSize inputSize,
               const TConverterManager& converters) {
  const TPythonType valueType = ClassifyObject(object);
  const TPythonType type = inputSize.Type == TPythonType::ptUnknown ? valueType : inputSize.Type;
  const bool isText = valueType == TPythonType::ptUnicode;
  const std::string_view text = isText ? TextView(object) : std::string_view();
  TDataType dataType =
      PythonTypeToDataType(type, std::max(inputSize.Size, static_cast<std::int64_t>(text.size())));
  const TDataType ownType = OwnDataType(object, valueType);
  if (ownType == dkSQLTimeStampOffset && dataType == dkSQLTimeStamp) dataType = ownType;
  param.SetDataType(dataType);

  if (valueType == TPythonType::ptNone)
    param.SetNull(true);
  else if (isText && dataType == dkString)
    param.SetText(text);
  else if (dataType == ownType)
    param.SetValue(PythonToVariant(object, valueType));
  else if (dataType == dkBlob && ownType == dkBytes)
    param.GetItemBlob(0).SetAsBytes(*PythonToVariant(object, valueType).GetIf<TBytes>());
  else if (dataType == dkMemo && isText)
    param.GetItemBlob(0).SetAsString(text);
  else
    param.SetValue(Convert(PythonToVariant(object, valueType), ownType, dataType, converters));
}

// Most keys stand in the order of the parameters, so the one in the key's own place is tried first.
int FindParam(const TParamDescs& params, PyObject* key, int place) {
  const std::string_view name = PyUnicode_Check(key) ? TextView(key) : std::string_view();
  if (SameTextAscii(params[place].GetName(), name)) return place;
  const int index = params.IndexOfName(name);
  if (index < 0) throw Exception(Format(pythonconsts::sParameterNotFound, name));
  return index;
}

}  // namespace

void TPythonInputSizes::CheckCount(int paramCount) const {
  if (sizes_ && sizes_->Count() != paramCount)
    throw Exception(Format(pythonconsts::sIncorrectInputSizeCount, paramCount));
}

TPythonInputSizes::TInputSize TPythonInputSizes::ReadInputSize(int index) const {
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
    const int index = key ? FindParam(params, key, i) : i;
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

void BindNulls(TParamDescs& params, const TPythonInputSizes& inputSizes,
               const TConverterManager& converters) {
  inputSizes.CheckCount(params.Count());
  for (int i = 0; i < params.Count(); ++i)
    BindValue(params[i], Py_None, inputSizes.GetInputSize(i), converters);
}

}  // namespace vornask
