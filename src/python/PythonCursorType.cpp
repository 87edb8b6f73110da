#include "python/PythonCursorType.h"

#include <structmember.h>

#include <cstddef>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "foundation/Text.h"
#include "python/Messages.h"
#include "python/PythonConnectionType.h"
#include "python/PythonCursor.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"

namespace vornask {
namespace {

struct TCursorObject {
  PyObject Head;
  PyObject* Connection;
  PyObject* Description;  // null for None
  TPythonCursor* Cursor;  // owned; null until the constructor has run
  int ArraySize;
};

TCursorObject& Self(PyObject* object) { return *reinterpret_cast<TCursorObject*>(object); }

void CheckParsed(int result) {
  if (!result) throw EPythonErrorSet();
}

// An object whose constructor never ran is as good as closed.
TPythonCursor& CursorOf(PyObject* object) {
  TPythonCursor* cursor = Self(object).Cursor;
  if (!cursor) throw EDbApiError(TDbError::InterfaceError, pythonconsts::sCursorClosed);
  return *cursor;
}

// The frame of every method: the state is checked before the arguments are looked at.
template <class Body>
PyObject* Method(PyObject* object, void (TPythonCursor::*check)() const, Body&& body) {
  return Guard(TDbError::OperationalError, [&]() -> PyObject* {
    TPythonCursor& cursor = CursorOf(object);
    (cursor.*check)();
    return body(cursor);
  });
}

// Construction and release

int Init(PyObject* object, PyObject* args, PyObject* keywords) {
  return Guard(TDbError::OperationalError, [&] {
    static const char* names[] = {"conn", "name", nullptr};
    PyObject *connection, *name = Py_None;
    CheckParsed(PyArg_ParseTupleAndKeywords(args, keywords, "O!|O", const_cast<char**>(names),
                                            ConnectionType().Type(), &connection, &name));
    std::string text = name == Py_None ? std::string() : ObjectToText(name);
    TCursorObject& self = Self(object);
    if (self.Cursor) throw EDbApiError(TDbError::InterfaceError, pythonconsts::sCursorInitialized);
    self.Cursor =
        new TPythonCursor(TPythonConnectionType::ConnectionOf(connection), std::move(text));
    self.Connection = NewRef(connection);
    self.ArraySize = 1;
    return 0;
  });
}

int Traverse(PyObject* object, visitproc visit, void* arg) {
  Py_VISIT(Self(object).Connection);
  return 0;
}

void Dealloc(PyObject* object) {
  PyObject_GC_UnTrack(object);
  delete Self(object).Cursor;
  Py_CLEAR(Self(object).Description);
  Py_CLEAR(Self(object).Connection);
  FreeObject(object);
}

PyObject* Repr(PyObject* object) {
  static constexpr const char* kStates[] = {"NEW",     "PREPARED", "EXECUTED", "FETCHING",
                                            "FETCHED", "CLOSING",  "CLOSED"};
  const TPythonCursor* cursor = Self(object).Cursor;
  const auto state = cursor ? cursor->GetState() : TPythonCursorState::psClosed;
  return PyUnicode_FromFormat("<cursor object at %p; cursor state: %s>", object,
                              kStates[static_cast<std::size_t>(state)]);
}

PyObject* Close(PyObject* object, PyObject*) {
  return Guard(TDbError::ProgrammingError, [&] {
    TPythonCursor& cursor = CursorOf(object);
    cursor.CheckOpen();
    cursor.Close();
    return NewRef(Py_None);
  });
}

// Execution

// Until a statement has succeeded there is no description.
template <class Run>
PyObject* RunStatement(PyObject* object, TPythonCursor& cursor, Run&& run) {
  Py_CLEAR(Self(object).Description);
  run();
  const PyRef old(std::exchange(Self(object).Description, cursor.GetDescription().Release()));
  return NewRef(object);
}

PyObject* Execute(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckCanExecute, [&](TPythonCursor& cursor) {
    const Py_ssize_t count = PyTuple_GET_SIZE(args);
    if (count == 0) FailProgramming(pythonconsts::sNoQuery);
    PyObject* query = PyTuple_GET_ITEM(args, 0);
    const std::string_view sql = PyUnicode_Check(query) ? Trim(TextView(query)) : "";
    if (sql.empty()) FailProgramming(pythonconsts::sInvalidQuery);

    // One argument after the query is the set of parameters; several are its items.
    std::optional<TPythonSequence> parameters;
    if (count == 2)
      parameters.emplace(PyTuple_GET_ITEM(args, 1));
    else if (count > 2)
      parameters.emplace(PyRef::Check(PyTuple_GetSlice(args, 1, count)).Get());
    return RunStatement(object, cursor,
                        [&] { cursor.Execute(sql, parameters ? &*parameters : nullptr); });
  });
}

PyObject* ExecuteMany(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckCanExecute, [&](TPythonCursor& cursor) {
    PyObject *query, *sets;
    CheckParsed(PyArg_ParseTuple(args, "OO", &query, &sets));
    const std::string text = ObjectToText(query);
    const std::string_view sql = Trim(text);
    if (sql.empty()) FailProgramming(pythonconsts::sEmptyQuery);

    const TPythonSequence sequence(sets);
    std::vector<TPythonSequence> parameterSets;
    parameterSets.reserve(static_cast<std::size_t>(sequence.Count()));
    for (Py_ssize_t i = 0; i < sequence.Count(); ++i)
      parameterSets.emplace_back(sequence.GetItem(i));
    return RunStatement(object, cursor, [&] { cursor.ExecuteMany(sql, parameterSets); });
  });
}

PyObject* SetInputSizes(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckOpen, [&](TPythonCursor& cursor) {
    const Py_ssize_t count = PyTuple_GET_SIZE(args);
    PyObject* first = count > 0 ? PyTuple_GET_ITEM(args, 0) : nullptr;
    if (!first)
      cursor.InputSizes.Clear();
    else
      cursor.InputSizes.Set(PyTuple_Check(first) || PyList_Check(first) ? first : args);
    return NewRef(Py_None);
  });
}

PyObject* SetOutputSize(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckOpen, [&](TPythonCursor&) {
    int size, column;
    CheckParsed(PyArg_ParseTuple(args, "i|i", &size, &column));
    return NewRef(Py_None);
  });
}

// Fetching

PyObject* FetchOne(PyObject* object, PyObject*) {
  return Method(object, &TPythonCursor::CheckCanFetch, [](TPythonCursor& cursor) {
    PyRef row = cursor.FetchOne();
    return row ? row.Release() : NewRef(Py_None);
  });
}

PyObject* FetchMany(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckCanFetch, [&](TPythonCursor& cursor) {
    int size = 0;
    CheckParsed(PyArg_ParseTuple(args, "|i", &size));
    int& arraySize = Self(object).ArraySize;
    if (arraySize < 1) arraySize = 1;
    if (size == 0) size = arraySize;
    return cursor.FetchMany(std::max(size, 1)).Release();
  });
}

PyObject* FetchAll(PyObject* object, PyObject*) {
  return Method(object, &TPythonCursor::CheckCanFetch, [](TPythonCursor& cursor) {
    return cursor.FetchMany(std::numeric_limits<std::int64_t>::max()).Release();
  });
}

PyObject* Iter(PyObject* object) {
  return Method(object, &TPythonCursor::CheckCanFetch,
                [&](TPythonCursor&) { return NewRef(object); });
}

// Null without an error ends an iteration.
PyObject* IterNext(PyObject* object) {
  return Method(object, &TPythonCursor::CheckCanFetch,
                [](TPythonCursor& cursor) { return cursor.FetchOne().Release(); });
}

PyObject* Next(PyObject* object, PyObject*) {
  PyObject* row = IterNext(object);
  if (!row && !PyErr_Occurred()) PyErr_SetNone(PyExc_StopIteration);
  return row;
}

PyObject* Scroll(PyObject* object, PyObject* args, PyObject* keywords) {
  return Method(object, &TPythonCursor::CheckCanFetch, [&](TPythonCursor& cursor) {
    static const char* names[] = {"value", "mode", nullptr};
    long long value;
    const char* mode = "relative";
    CheckParsed(PyArg_ParseTupleAndKeywords(args, keywords, "L|s", const_cast<char**>(names),
                                            &value, &mode));
    const bool absolute = SameTextAscii(mode, "absolute");
    if (!absolute && !SameTextAscii(mode, "relative"))
      FailProgramming(pythonconsts::sInvalidScrollMode);
    cursor.Scroll(value, absolute);
    return NewRef(object);
  });
}

// Type casts

PyObject* AddTypeCast(PyObject* object, PyObject* args) {
  return Method(object, &TPythonCursor::CheckOpen, [&](TPythonCursor& cursor) {
    ParseTypeCastArgs(cursor, args);
    return NewRef(Py_None);
  });
}

PyObject* ClearTypeCast(PyObject* object, PyObject*) {
  return Method(object, &TPythonCursor::CheckOpen, [](TPythonCursor& cursor) {
    cursor.ClearTypeCast();
    return NewRef(Py_None);
  });
}

// Attributes

bool IsExecuted(const TPythonCursor* cursor) {
  return cursor && cursor->GetState() >= TPythonCursorState::psExecuted;
}

bool IsOpen(const TPythonCursor* cursor) {
  return cursor && cursor->GetState() < TPythonCursorState::psClosing;
}

PyObject* GetRowCount(PyObject* object, void*) {
  const TPythonCursor* cursor = Self(object).Cursor;
  return PyLong_FromLongLong(IsOpen(cursor) ? cursor->GetRowCount() : -1);
}

PyObject* GetRowNumber(PyObject* object, void*) {
  const TPythonCursor* cursor = Self(object).Cursor;
  if (!IsOpen(cursor) || !IsExecuted(cursor)) return NewRef(Py_None);
  return PyLong_FromLongLong(cursor->GetRowNumber());
}

PyObject* GetLastRowId(PyObject* object, void*) {
  const TPythonCursor* cursor = Self(object).Cursor;
  return cursor && cursor->HasExecuted() ? PyLong_FromLong(-1) : NewRef(Py_None);
}

// In the order of TPythonCursorRowType.
PyTypeObject* const kRowTypes[] = {&PyTuple_Type, &PyList_Type, &PyDict_Type};

PyObject* GetRowType(PyObject* object, void*) {
  const TPythonCursor* cursor = Self(object).Cursor;
  const auto index = cursor ? static_cast<std::size_t>(cursor->RowType) : 0;
  return NewRef(reinterpret_cast<PyObject*>(kRowTypes[index]));
}

int SetRowType(PyObject* object, PyObject* value, void*) {
  return Guard(TDbError::OperationalError, [&] {
    TPythonCursor& cursor = CursorOf(object);
    cursor.CheckOpen();
    std::string_view name;
    if (value && PyType_Check(value))
      name = reinterpret_cast<PyTypeObject*>(value)->tp_name;
    else if (value && PyUnicode_Check(value))
      name = Trim(TextView(value));
    for (std::size_t i = 0; i < std::size(kRowTypes); ++i) {
      if (!SameTextAscii(name, kRowTypes[i]->tp_name)) continue;
      cursor.RowType = static_cast<TPythonCursorRowType>(i);
      return 0;
    }
    FailProgramming(pythonconsts::sInvalidRowType);
  });
}

PyMethodDef methods[] = {
    {"setinputsizes", SetInputSizes, METH_VARARGS, kCursorSetInputSizesDoc},
    {"setoutputsize", SetOutputSize, METH_VARARGS, kCursorSetOutputSizeDoc},
    {"execute", Execute, METH_VARARGS, kCursorExecuteDoc},
    {"executemany", ExecuteMany, METH_VARARGS, kCursorExecuteManyDoc},
    {"close", Close, METH_NOARGS, kCursorCloseDoc},
    {"fetchone", FetchOne, METH_NOARGS, kCursorFetchOneDoc},
    {"fetchmany", FetchMany, METH_VARARGS, kCursorFetchManyDoc},
    {"fetchall", FetchAll, METH_NOARGS, kCursorFetchAllDoc},
    {"next", Next, METH_NOARGS, kCursorNextDoc},
    {"scroll", KeywordMethod(Scroll), METH_VARARGS | METH_KEYWORDS, kCursorScrollDoc},
    {"addtypecast", AddTypeCast, METH_VARARGS, kCursorAddTypeCastDoc},
    {"cleartypecast", ClearTypeCast, METH_NOARGS, kCursorClearTypeCastDoc},
    {}};

PyMemberDef members[] = {
    {"arraysize", T_INT, offsetof(TCursorObject, ArraySize), 0, kCursorArraySizeDoc},
    {"connection", T_OBJECT, offsetof(TCursorObject, Connection), READONLY, kCursorConnectionDoc},
    {"description", T_OBJECT, offsetof(TCursorObject, Description), READONLY,
     kCursorDescriptionDoc},
    {}};

PyGetSetDef attributes[] = {{"rowcount", GetRowCount, nullptr, kCursorRowCountDoc, nullptr},
                            {"rownumber", GetRowNumber, nullptr, kCursorRowNumberDoc, nullptr},
                            {"lastrowid", GetLastRowId, nullptr, kCursorLastRowIdDoc, nullptr},
                            {"rowtype", GetRowType, SetRowType, kCursorRowTypeDoc, nullptr},
                            {}};

}  // namespace

TPythonCursorType::TPythonCursorType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "cursor", sizeof(TCursorObject), kCursorDoc) {
  // A subclass of the connection can hold a cursor, which holds the connection.
  type_.tp_flags |= Py_TPFLAGS_HAVE_GC;
  type_.tp_traverse = Traverse;
  type_.tp_new = PyType_GenericNew;
  type_.tp_init = Init;
  type_.tp_dealloc = Dealloc;
  type_.tp_repr = Repr;
  type_.tp_iter = Iter;
  type_.tp_iternext = IterNext;
  type_.tp_methods = methods;
  type_.tp_members = members;
  type_.tp_getset = attributes;
}

}  // namespace vornask
