// The datetime module's classes, and values between them and the system's dates and times.
#pragma once

#include "foundation/DateTime.h"
#include "foundation/QXTimeStamp.h"
#include "python/PyRef.h"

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

bool IsMoment(PyObject* object);  // of one of the three classes
// An object of one of the three classes themselves, a datetime only without a time zone: its fields
// can be read as they are, without running Python code.
bool IsPlainMoment(PyObject* object);
// Any other moment as an object of these classes, with a fixed offset at most; the object itself
// when it has no numbers for attributes, as the missing date of pandas. An offset that isn't whole
// minutes, or beyond 14 hours, can't be stored: that moment is given in UTC.
PyRef ToPlainMoment(PyObject* object);

// The fields of a plain object. What a class lacks is 0 in the result.
TSQLTimeStamp DateFields(PyObject* date);
TSQLTimeStamp TimeFields(PyObject* time);
TSQLTimeStamp DateTimeFields(PyObject* dateTime);
bool HasTimeZone(PyObject* dateTime);
// Both of one that has a time zone. An offset that isn't fixed takes Python code to read.
bool HasFixedOffset(PyObject* dateTime);
int GetOffsetMinutes(PyObject* dateTime);

}  // namespace vornask
