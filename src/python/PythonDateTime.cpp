#include "python/PythonDateTime.h"

#include <array>
#include <cstdlib>
#include <limits>
#include <utility>

#include "python/PythonValue.h"

// Its import fills a static of each file that includes it, so this is the only one.
#include <datetime.h>

namespace vornask {
namespace {

using TFields = std::array<int, 7>;  // from year to microsecond

// False when one of the attributes is no number.
bool ReadAttributes(PyObject* object, TFields& fields) {
  constexpr const char* kNames[] = {"year",   "month",  "day",        "hour",
                                    "minute", "second", "microsecond"};
  constexpr std::size_t kDateFields = 3;
  const std::size_t first = PyDate_Check(object) ? 0 : kDateFields;
  const std::size_t end = PyDate_Check(object) && !PyDateTime_Check(object) ? kDateFields : 7;
  for (std::size_t i = first; i < end; ++i) {
    const PyRef value = PyRef::Call(PyObject_GetAttrString, object, kNames[i]);
    int overflow = 0;
    const long number = PyLong_Check(value.Get()) ? PyLong_AsLongAndOverflow(value.Get(), &overflow)
                                                  : std::numeric_limits<long>::max();
    if (overflow || !std::in_range<int>(number)) return false;
    fields[i] = static_cast<int>(number);
  }
  return true;
}

// In seconds.
int OffsetOf(PyObject* delta) {
  return PyDateTime_DELTA_GET_DAYS(delta) * 86400 + PyDateTime_DELTA_GET_SECONDS(delta);
}

}  // namespace

void ImportDateTime() {
  if (!PyDateTimeAPI) PyDateTime_IMPORT;
  if (!PyDateTimeAPI) throw EPythonErrorSet();
}

PyTypeObject* DateType() { return PyDateTimeAPI->DateType; }
PyTypeObject* TimeType() { return PyDateTimeAPI->TimeType; }
PyTypeObject* DateTimeType() { return PyDateTimeAPI->DateTimeType; }

PyObject* NewDate(int year, int month, int day) {
  return PyDateTimeAPI->Date_FromDate(year, month, day, DateType());
}

PyObject* NewTime(int hour, int minute, int second, int microsecond, PyObject* zone) {
  return PyDateTimeAPI->Time_FromTime(hour, minute, second, microsecond, zone, TimeType());
}

PyObject* NewDateTime(int year, int month, int day, int hour, int minute, int second,
                      int microsecond, PyObject* zone) {
  return PyDateTimeAPI->DateTime_FromDateAndTime(year, month, day, hour, minute, second,
                                                 microsecond, zone, DateTimeType());
}

PyObject* NewTimeZone(int minutes) {
  if (minutes == 0) return NewRef(PyDateTime_TimeZone_UTC);
  const PyRef offset(PyDelta_FromDSU(0, minutes * 60, 0));
  return offset ? PyTimeZone_FromOffset(offset.Get()) : nullptr;
}

bool HasTimeZone(PyObject* dateTime) {
  return reinterpret_cast<PyDateTime_DateTime*>(dateTime)->hastzinfo;
}

bool HasFixedOffset(PyObject* dateTime) {
  PyObject* zone = reinterpret_cast<PyDateTime_DateTime*>(dateTime)->tzinfo;
  return Py_TYPE(zone) == Py_TYPE(PyDateTime_TimeZone_UTC);
}

bool IsMoment(PyObject* object) {
  const TPythonType type = ClassifyObject(object);
  return type == TPythonType::ptDate || type == TPythonType::ptTime ||
         type == TPythonType::ptDateTime;
}

bool IsPlainMoment(PyObject* object) {
  return PyDate_CheckExact(object) || PyTime_CheckExact(object) ||
         (PyDateTime_CheckExact(object) && !HasTimeZone(object));
}

PyRef ToPlainMoment(PyObject* object) {
  TFields f{};
  if (!ReadAttributes(object, f)) return PyRef::Share(object);
  if (PyTime_Check(object)) return PyRef::Check(NewTime(f[3], f[4], f[5], f[6]));
  if (!PyDateTime_Check(object)) return PyRef::Check(NewDate(f[0], f[1], f[2]));

  PyRef zone = PyRef::Share(Py_None);
  bool isStorable = true;
  if (HasTimeZone(object)) {
    const PyRef offset =
        PyRef::Call(PyObject_CallMethod, object, "utcoffset", static_cast<const char*>(nullptr));
    if (PyDelta_Check(offset.Get())) {
      constexpr int kWidest = 14 * 60 * 60;
      const int seconds = OffsetOf(offset.Get());
      isStorable = seconds % 60 == 0 && std::abs(seconds) <= kWidest;
      zone = PyRef::Check(PyTimeZone_FromOffset(offset.Get()));
    }
  }
  PyRef plain = PyRef::Check(NewDateTime(f[0], f[1], f[2], f[3], f[4], f[5], f[6], zone.Get()));
  return isStorable ? plain
                    : PyRef::Call(PyObject_CallMethod, plain.Get(), "astimezone", "O",
                                  PyDateTime_TimeZone_UTC);
}

int GetOffsetMinutes(PyObject* dateTime) {
  const PyRef offset =
      PyRef::Call(PyObject_CallMethod, dateTime, "utcoffset", static_cast<const char*>(nullptr));
  return OffsetOf(offset.Get()) / 60;
}

TSQLTimeStamp DateFields(PyObject* date) {
  TSQLTimeStamp stamp;
  stamp.Year = static_cast<std::uint16_t>(PyDateTime_GET_YEAR(date));
  stamp.Month = PyDateTime_GET_MONTH(date);
  stamp.Day = PyDateTime_GET_DAY(date);
  return stamp;
}

TSQLTimeStamp TimeFields(PyObject* time) {
  TSQLTimeStamp stamp;
  stamp.Hour = PyDateTime_TIME_GET_HOUR(time);
  stamp.Minute = PyDateTime_TIME_GET_MINUTE(time);
  stamp.Second = PyDateTime_TIME_GET_SECOND(time);
  stamp.Fractions = static_cast<std::uint32_t>(PyDateTime_TIME_GET_MICROSECOND(time));
  return stamp;
}

TSQLTimeStamp DateTimeFields(PyObject* dateTime) {
  TSQLTimeStamp stamp = DateFields(dateTime);
  stamp.Hour = PyDateTime_DATE_GET_HOUR(dateTime);
  stamp.Minute = PyDateTime_DATE_GET_MINUTE(dateTime);
  stamp.Second = PyDateTime_DATE_GET_SECOND(dateTime);
  stamp.Fractions = static_cast<std::uint32_t>(PyDateTime_DATE_GET_MICROSECOND(dateTime));
  return stamp;
}

}  // namespace vornask
