#include "python/PythonDateTime.h"

#include "python/PyRef.h"

// Its import fills a static of each file that includes it, so this is the only one.
#include <datetime.h>

namespace vornask {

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
  const PyRef offset(PyDelta_FromDSU(0, minutes * 60, 0));
  return offset ? PyTimeZone_FromOffset(offset.Get()) : nullptr;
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
