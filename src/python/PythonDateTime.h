// The datetime module's classes, and values between them and the system's dates and times.
#pragma once

#include "foundation/DateTime.h"
#include "foundation/QXTimeStamp.h"
#include "python/PythonApi.h"

namespace vornask {

// Makes the classes known; once, while the module starts.
void ImportDateTime();

PyTypeObject* DateType();
PyTypeObject* TimeType();
PyTypeObject* DateTimeType();

// New objects; null with the Python error set for values that the class refuses. The time zone is
// a borrowed tzinfo or None.
PyObject* NewDate(int year, int month, int day);
PyObject* NewTime(int hour, int minute, int second, int microsecond, PyObject* zone = Py_None);
PyObject* NewDateTime(int year, int month, int day, int hour, int minute, int second,
                      int microsecond, PyObject* zone = Py_None);

// A fixed offset from UTC, as a tzinfo.
PyObject* NewTimeZone(int minutes);

// The fields of an object of the three classes. What a class lacks is 0 in the result.
TSQLTimeStamp DateFields(PyObject* date);
TSQLTimeStamp TimeFields(PyObject* time);
TSQLTimeStamp DateTimeFields(PyObject* dateTime);

}  // namespace vornask
