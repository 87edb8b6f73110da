/*
 * Turns records of an open record set into Python tuples, lists or dictionaries. The constructor
 * settles how the values of each visible column are read: by a reader function, through a text
 * cache or, where a mapping rule applies, from a variant. NewRow makes an empty row and FillRow
 * puts in the values that ReadValue fetches; both need the same row type. The builder keeps a
 * reference to the record set and pointers to its fields, so these must outlive it.
 */
#include "python/PythonRows.h"

#include <type_traits>

#include "dataaccess/QXRecordSet.h"
#include "foundation/DataAccessUtils.h"
#include "python/Messages.h"
#include "python/PythonBinary.h"
#include "python/PythonDateTime.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

// Values to Python objects. Each function answers null with the Python error set when it fails.

PyObject* NewWideText(std::u16string_view text) {
  int byteOrder = -1;  // little endian, and no mark is looked for
  // The size is wanted in bytes: 5 code units are passed as 10. With "replace" a lone surrogate
  // becomes U+FFFD instead of an error.
  return PyUnicode_DecodeUTF16(reinterpret_cast<const char*>(text.data()),
                               static_cast<Py_ssize_t>(text.size() * sizeof(char16_t)), "replace",
                               &byteOrder);
}

PyObject* NewBytes(std::span<const std::uint8_t> bytes) {
  return PyBytes_FromStringAndSize(reinterpret_cast<const char*>(bytes.data()),
                                   static_cast<Py_ssize_t>(bytes.size()));
}

PyObject* DateOf(TDateTime value) {
  const TDateParts date = DecodeDate(value);
  return NewDate(date.Year, date.Month, date.Day);
}

PyObject* TimeOf(TDateTime value) {
  const TTimeParts time = DecodeTime(value);
  // Python counts microseconds, so 250 milliseconds are passed as 250000.
  return NewTime(time.Hour, time.Minute, time.Second, time.Millisecond * 1000);
}

// A record of zeros stands for no value.
PyObject* DateTimeOf(const TSQLTimeStamp& value, PyObject* zone = Py_None) {
  if (value == NullSQLTimeStamp) return NewRef(Py_None);
  return NewDateTime(value.Year, value.Month, value.Day, value.Hour, value.Minute, value.Second,
                     static_cast<int>(value.Fractions), zone);
}

PyObject* DateTimeOf(const TSQLTimeStampOffset& value) {
  // The reference held here is released after the datetime has been made. Passing the zone also
  // picks the overload with two parameters; with the value alone the call would come back to this
  // function.
  const PyRef zone(NewTimeZone(GetOffsetMinutes(value)));
  return zone ? DateTimeOf(value, zone.Get()) : nullptr;
}

template <class T>
PyObject* NumberOf(const T& value) {
  // bool has to be tested first: it counts as an unsigned type, so True would otherwise come out
  // as the integer 1. Currency and BCD values keep no more digits than a double holds.
  if constexpr (std::is_same_v<T, bool>)
    return PyBool_FromLong(value);
  else if constexpr (std::is_floating_point_v<T>)
    return PyFloat_FromDouble(value);
  else if constexpr (std::is_same_v<T, TCurrency>)
    return PyFloat_FromDouble(CurrencyToDouble(value));
  else if constexpr (std::is_same_v<T, TBcd>)
    return PyFloat_FromDouble(BcdToDouble(value));
  else if constexpr (std::is_signed_v<T> && sizeof(T) <= sizeof(long))
    return PyLong_FromLong(value);  // which knows a shorter way for small numbers
  else if constexpr (std::is_signed_v<T>)
    return PyLong_FromLongLong(value);
  else
    return PyLong_FromUnsignedLongLong(value);
}

// Readers of record values. Texts and bytes are read where they lie, large objects too.

using TReadValue = PyObject* (*)(TRecord, const TFieldDesc&);

// The constructor of the row builder compares against this function's address to find columns for
// the text cache.
PyObject* ReadText(TRecord record, const TFieldDesc& field) {
  return NewText(record.GetText(field));
}

PyObject* ReadWideText(TRecord record, const TFieldDesc& field) {
  return NewWideText(record.GetWideText(field));
}

// Columns of a fixed length are filled up with blanks or zeros.
PyObject* ReadFixedText(TRecord record, const TFieldDesc& field) {
  return NewText(RightTrimBuffer(record.GetText(field)));
}

PyObject* ReadFixedWideText(TRecord record, const TFieldDesc& field) {
  return NewWideText(RightTrimBuffer(record.GetWideText(field)));
}

PyObject* ReadBytes(TRecord record, const TFieldDesc& field) {
  return NewBytes(record.GetBytes(field));
}

PyObject* ReadBlob(TRecord record, const TFieldDesc& field) {
  return BinaryType().Create(record.GetBytes(field));
}

PyObject* ReadDate(TRecord record, const TFieldDesc& field) {
  return DateOf(record.Get<TDateTime>(field));
}

PyObject* ReadTime(TRecord record, const TFieldDesc& field) {
  return TimeOf(record.Get<TDateTime>(field));
}

PyObject* ReadDateTime(TRecord record, const TFieldDesc& field) {
  return DateTimeOf(DateTimeToSQLTimeStamp(record.Get<TDateTime>(field)));
}

template <class T>
PyObject* ReadTimeStamp(TRecord record, const TFieldDesc& field) {
  // T decides the overload: a TSQLTimeStampOffset gives a datetime with a time zone, a
  // TSQLTimeStamp one without.
  return DateTimeOf(record.Get<T>(field));
}

template <class T>
PyObject* ReadNumber(TRecord record, const TFieldDesc& field) {
  return NumberOf(record.Get<T>(field));
}

// WithValueType hands the lambda the C++ type that belongs to the data type. A type without a
// reader throws here, thus while the builder is constructed and not in the middle of the rows.
TReadValue ChooseReader(const TFieldDesc& field) {
  // Large objects keep trailing blanks even when the field is marked as fixed.
  const bool isFilled = field.Fixed && !IsBlobDataType(field.DataType);
  return WithValueType(field.DataType, [&]<class T>(std::type_identity<T>) -> TReadValue {
    if constexpr (std::is_same_v<T, std::string>)
      return isFilled ? ReadFixedText : ReadText;
    else if constexpr (std::is_same_v<T, std::u16string>)
      return isFilled ? ReadFixedWideText : ReadWideText;
    else if constexpr (std::is_same_v<T, TBytes>)
      return field.DataType == dkBlob ? ReadBlob : ReadBytes;
    else if constexpr (std::is_same_v<T, TDateTime>)
      return field.DataType == dkDate   ? ReadDate
             : field.DataType == dkTime ? ReadTime
                                        : ReadDateTime;
    else if constexpr (std::is_base_of_v<TSQLTimeStamp, T>)
      return ReadTimeStamp<T>;
    else if constexpr (kIsInRecord<T>)
      return ReadNumber<T>;
    else
      throw Exception(pythonconsts::sUnsupportedValueType);
  });
}

// A value that went through a mapping rule, as the rule's data type.
PyObject* VariantToPython(const TVariant& value, TDataType type) {
  if (value.IsEmptyOrNull()) return NewRef(Py_None);
  switch (DataTypeToPythonType(type)) {
    case TPythonType::ptLong:
      // Unsigned values above 9223372036854775807 don't fit the signed call.
      return type == dkUInt64 ? PyLong_FromUnsignedLongLong(value.ToUInt64())
                              : PyLong_FromLongLong(value.ToInt64());
    case TPythonType::ptFloat:
      return PyFloat_FromDouble(value.ToDouble());
    case TPythonType::ptUnicode:
      return NewText(value.ToText());
    case TPythonType::ptBytes:
      return NewBytes(value.ToBytes());
    case TPythonType::ptBinary:
      return BinaryType().Create(value.ToBytes());
    case TPythonType::ptDate:
      return DateOf(value.ToDateTime());
    case TPythonType::ptTime:
      return TimeOf(value.ToDateTime());
    case TPythonType::ptDateTime:
      if (const auto* stamp = value.GetIf<TSQLTimeStamp>()) return DateTimeOf(*stamp);
      return DateTimeOf(DateTimeToSQLTimeStamp(value.ToDateTime()));
    case TPythonType::ptBool:
      return PyBool_FromLong(value.ToBool());
    default:
      throw Exception(pythonconsts::sUnsupportedValueType);
  }
}

}  // namespace

TPythonRowBuilder::TPythonRowBuilder(const TQXRecordSet& recordSet) : recordSet_(recordSet) {
  constexpr int kManyRows = 1000;
  // With 999 rows texts are read directly, from 1000 on through a cache.
  const bool isLarge = recordSet.GetRecordCount() >= kManyRows;
  const int count = recordSet.GetFields().Count();
  columns_.reserve(static_cast<std::size_t>(count));
  for (int i = 0; i < count; ++i) {
    const TQXFieldDesc& field = recordSet.Field(i);
    // Columns are numbered without the hidden ones: if the second of three fields is hidden,
    // columns 0 and 1 are fields 0 and 2.
    if (field.Hidden) continue;
    TColumn& column = columns_.emplace_back();
    column.Field = &field;
    // Read and Texts both stay null, which sends ReadValue to the variant.
    if (field.FetchConverter) continue;
    column.Read = ChooseReader(field);
    if (!isLarge || column.Read != ReadText) continue;
    // ReadValue looks at Read first, so the cache is reached only when Read is null.
    column.Read = nullptr;
    column.Texts = std::make_unique<TPythonTextCache>();
  }
}

// Tuples and lists come with null slots, so they mustn't reach Python code before FillRow has set
// them.
PyRef TPythonRowBuilder::NewRow(TPythonCursorRowType rowType) const {
  const auto size = static_cast<Py_ssize_t>(columns_.size());
  switch (rowType) {
    case TPythonCursorRowType::rtList:
      return PyRef::Call(PyList_New, size);
    case TPythonCursorRowType::rtDict:
      return PyRef::Call(PyDict_New);
    default:
      return PyRef::Call(PyTuple_New, size);
  }
}

// A new reference.
inline PyObject* TPythonRowBuilder::ReadValue(const TColumn& column, TRecord record) const {
  // The readers don't ask for null themselves, so this has to come first.
  if (record.IsNull(*column.Field)) return NewRef(Py_None);
  PyObject* value = column.Read    ? column.Read(record, *column.Field)
                    : column.Texts ? column.Texts->Get(record.GetText(*column.Field))
                                   : VariantToPython(recordSet_.GetField(*column.Field, record),
                                                     column.Field->MapDataType);
  // The helpers report a Python failure as null; from here on it travels as an exception.
  if (!value) throw EPythonErrorSet();
  return value;
}

// The SET_ITEM macros take over the reference from ReadValue and release no earlier item, so a row
// is to be filled once. If ReadValue throws halfway, the remaining slots stay null, which freeing
// a tuple or list allows for.
void TPythonRowBuilder::FillRow(TPythonCursorRowType rowType, const PyRef& row,
                                TRecord record) const {
  Py_ssize_t index = 0;
  switch (rowType) {
    case TPythonCursorRowType::rtTuple:
      for (const TColumn& column : columns_)
        PyTuple_SET_ITEM(row.Get(), index++, ReadValue(column, record));
      // No value can refer back to its row, so the garbage collector needn't look at it.
      PyObject_GC_UnTrack(row.Get());
      break;
    case TPythonCursorRowType::rtList:
      for (const TColumn& column : columns_)
        PyList_SET_ITEM(row.Get(), index++, ReadValue(column, record));
      break;
    case TPythonCursorRowType::rtDict:
      for (const TColumn& column : columns_) {
        const PyRef value(ReadValue(column, record));
        // The key is made for the first dictionary and shared by the later ones. Of columns with
        // equal names the last one's value stays, so the dictionary then has fewer entries than
        // there are columns.
        if (!column.Name) column.Name = PyRef::Check(NewText(column.Field->Name));
        if (PyDict_SetItem(row.Get(), column.Name.Get(), value.Get()) < 0) throw EPythonErrorSet();
      }
      break;
  }
}

}  // namespace vornask
