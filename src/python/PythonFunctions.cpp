#include <algorithm>
#include <cmath>
#include <ctime>

#include "python/Messages.h"
#include "python/PythonBinary.h"
#include "python/PythonConnectionStringBuilder.h"
#include "python/PythonConnectionType.h"
#include "python/PythonDateTime.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"
#include "python/PythonModuleType.h"

namespace vornask {
namespace {

PyObject* Connect(PyObject*, PyObject* args, PyObject* keywords) {
  return PyObject_Call(ConnectionType().Object(), args, keywords);
}

PyObject* SignIn(PyObject*, PyObject* args, PyObject* keywords) {
  return Guard(TDbError::OperationalError, [&] {
    const char* text = "";
    if (PyTuple_GET_SIZE(args) > 0 && !PyArg_ParseTuple(args, "s", &text)) {
      PyErr_Clear();
      throw EDbApiError(TDbError::ProgrammingError, pythonconsts::sInvalidSignInParamType);
    }
    std::string options = text;
    AppendKeywords(options, keywords);
    const std::string token = CurrentModule().SignIn(options);
    return Py_BuildValue("{s:s#}", "Refresh Token", token.data(),
                         static_cast<Py_ssize_t>(token.size()));
  });
}

PyObject* Binary(PyObject*, PyObject* args, PyObject* keywords) {
  return PyObject_Call(BinaryType().Object(), args, keywords);
}

struct TSeconds {
  double Whole;
  int Microseconds;
};

// A fraction that would round up to a whole second stays below it: 59.9999999 is still in its
// minute.
TSeconds SplitSeconds(double seconds) {
  const double whole = std::floor(seconds);
  return {whole, static_cast<int>(std::min(999999L, std::lround((seconds - whole) * 1e6)))};
}

// Anything that is no second of a minute becomes one that the datetime classes refuse.
int SecondOfMinute(double whole) { return whole >= 0 && whole < 60 ? static_cast<int>(whole) : -1; }

PyObject* Date(PyObject*, PyObject* args) {
  int year, month, day;
  if (!PyArg_ParseTuple(args, "iii", &year, &month, &day)) return nullptr;
  return NewDate(year, month, day);
}

PyObject* Time(PyObject*, PyObject* args) {
  int hour, minute;
  double second;
  PyObject* zone = Py_None;
  if (!PyArg_ParseTuple(args, "iid|O", &hour, &minute, &second, &zone)) return nullptr;
  const auto [whole, microseconds] = SplitSeconds(second);
  return NewTime(hour, minute, SecondOfMinute(whole), microseconds, zone);
}

PyObject* Timestamp(PyObject*, PyObject* args) {
  int year, month, day, hour = 0, minute = 0;
  double second = 0;
  PyObject* zone = Py_None;
  if (!PyArg_ParseTuple(args, "iii|iidO", &year, &month, &day, &hour, &minute, &second, &zone))
    return nullptr;
  const auto [whole, microseconds] = SplitSeconds(second);
  return NewDateTime(year, month, day, hour, minute, SecondOfMinute(whole), microseconds, zone);
}

// The local time of an instant, with the offset that holds at that instant.
struct TLocalTime {
  int Year, Month, Day, Hour, Minute, Second, Microseconds;
};

template <class Create>
PyObject* FromTicks(PyObject* args, Create create) {
  double ticks;
  if (!PyArg_ParseTuple(args, "d", &ticks)) return nullptr;
  return Guard(TDbError::ProgrammingError, [&] {
    constexpr double kMaxTicks = 1e12;  // far beyond the year 9999
    const auto [whole, microseconds] =
        SplitSeconds(std::abs(ticks) < kMaxTicks ? ticks : kMaxTicks);
    const auto seconds = static_cast<std::time_t>(whole);
    std::tm local{};
    if (!localtime_r(&seconds, &local) || local.tm_year < 1 - 1900 || local.tm_year > 9999 - 1900)
      throw Exception(pythonconsts::sTicksOutOfRange);
    return create(TLocalTime{local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                             local.tm_min, std::min(local.tm_sec, 59), microseconds});
  });
}

PyObject* DateFromTicks(PyObject*, PyObject* args) {
  return FromTicks(args, [](const TLocalTime& t) { return NewDate(t.Year, t.Month, t.Day); });
}

PyObject* TimeFromTicks(PyObject*, PyObject* args) {
  return FromTicks(args, [](const TLocalTime& t) {
    return NewTime(t.Hour, t.Minute, t.Second, t.Microseconds);
  });
}

PyObject* TimestampFromTicks(PyObject*, PyObject* args) {
  return FromTicks(args, [](const TLocalTime& t) {
    return NewDateTime(t.Year, t.Month, t.Day, t.Hour, t.Minute, t.Second, t.Microseconds);
  });
}

PyMethodDef functions[] = {
    {"signin", KeywordMethod(SignIn), METH_VARARGS | METH_KEYWORDS, kSignInDoc},
    {"connect", KeywordMethod(Connect), METH_VARARGS | METH_KEYWORDS, kConnectDoc},
    {"Date", Date, METH_VARARGS, kDateDoc},
    {"Time", Time, METH_VARARGS, kTimeDoc},
    {"Timestamp", Timestamp, METH_VARARGS, kTimestampDoc},
    {"DateFromTicks", DateFromTicks, METH_VARARGS, kDateFromTicksDoc},
    {"TimeFromTicks", TimeFromTicks, METH_VARARGS, kTimeFromTicksDoc},
    {"TimestampFromTicks", TimestampFromTicks, METH_VARARGS, kTimestampFromTicksDoc},
    {"Binary", KeywordMethod(Binary), METH_VARARGS | METH_KEYWORDS, kBinaryFunctionDoc},
    {}};

}  // namespace

PyMethodDef* ModuleFunctions() { return functions; }

}  // namespace vornask
