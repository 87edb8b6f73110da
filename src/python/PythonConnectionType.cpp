#include "python/PythonConnectionType.h"

#include <structmember.h>

#include <cstddef>
#include <memory>
#include <string>
#include <utility>

#include "engine/bridge/AdoNetApi.h"
#include "python/FirstError.h"
#include "python/Messages.h"
#include "python/PythonConnection.h"
#include "python/PythonConnectionStringBuilder.h"
#include "python/PythonCursorType.h"
#include "python/PythonDocs.h"
#include "python/PythonModule.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

struct TConnectionObject {
  PyObject Head;
  PyObject* ConnectString;        // as the constructor got it
  PyObject* PublicString;         // the same without secrets; null until the connection was opened
  TPythonConnection* Connection;  // owned; null while closed
};

TConnectionObject& Self(PyObject* object) { return *reinterpret_cast<TConnectionObject*>(object); }

TPythonConnection& OpenConnectionOf(PyObject* object) {
  if (!Self(object).Connection)
    throw EDbApiError(TDbError::InterfaceError, pythonconsts::sConnectionClosed);
  return *Self(object).Connection;
}

// Closes the connection and frees it, whatever fails.
void CloseConnection(PyObject* object) {
  const std::unique_ptr<TPythonConnection> connection(
      std::exchange(Self(object).Connection, nullptr));
  if (connection) connection->Close();
}

// The text from the positional argument with the keywords behind it.
std::string ConnectionString(PyObject* args, PyObject* keywords) {
  const Py_ssize_t count = PyTuple_GET_SIZE(args);
  if (count + (keywords ? PyDict_Size(keywords) : 0) == 0)
    FailProgramming(pythonconsts::sNoArguments);
  if (count > 1) FailProgramming(pythonconsts::sIncorrectArgumentCount);
  const char* text = "";
  if (count == 1 && !PyArg_ParseTuple(args, "s", &text)) throw EPythonErrorSet();

  std::string result = text;
  AppendKeywords(result, keywords);
  return result;
}

int Init(PyObject* object, PyObject* args, PyObject* keywords) {
  return Guard(TDbError::OperationalError, [&] {
    const std::string text = ConnectionString(args, keywords);
    TConnectionObject& self = Self(object);
    if (self.Connection) throw EDbApiError(TDbError::InterfaceError, pythonconsts::sConnectionOpen);
    const PyRef old(std::exchange(self.ConnectString, PyRef::Check(NewText(text)).Release()));

    std::unique_ptr<TPythonConnection> connection = CurrentModule().CreateConnection();
    PyRef publicString;
    try {
      connection->Open(text);
      publicString = PyRef::Check(NewText(connection->HideSecrets(text)));
    } catch (const std::exception&) {
      TFirstError unreported;  // the first failure says more
      unreported.Try([&] { connection->Close(); });
      throw;
    }
    const PyRef oldPublic(std::exchange(self.PublicString, publicString.Release()));
    self.Connection = connection.release();
    return 0;
  });
}

void Dealloc(PyObject* object) {
  PyObject *type, *value, *traceback;
  PyErr_Fetch(&type, &value, &traceback);  // closing may fail while another error is pending
  const int closed = Guard(TDbError::OperationalError, [&] {
    CloseConnection(object);
    return 0;
  });
  // In a forked process the connection is its parent's, and there was nothing to close.
  if (closed < 0 && !EngineStopped) PyErr_WriteUnraisable(nullptr);
  PyErr_Restore(type, value, traceback);
  Py_CLEAR(Self(object).ConnectString);
  Py_CLEAR(Self(object).PublicString);
  FreeObject(object);
}

PyObject* Repr(PyObject* object) {
  const TConnectionObject& self = Self(object);
  const PyRef text(self.PublicString ? NewRef(self.PublicString) : NewText("<unintialized>"));
  if (!text) return nullptr;
  return PyUnicode_FromFormat("<connection object at %p; connectstring=\"%U\", connected=%s>",
                              object, text.Get(),
                              FlagText(self.Connection && self.Connection->IsConnected()));
}

PyObject* Close(PyObject* object, PyObject*) {
  return Guard(TDbError::OperationalError, [&] {
    OpenConnectionOf(object);
    CloseConnection(object);
    return NewRef(Py_None);
  });
}

PyObject* Cursor(PyObject* object, PyObject* args, PyObject* keywords) {
  return Guard(TDbError::OperationalError, [&]() -> PyObject* {
    static const char* names[] = {"name", nullptr};
    PyObject* name = Py_None;
    TPythonConnectionType::ConnectionOf(object);
    if (!PyArg_ParseTupleAndKeywords(args, keywords, "|O", const_cast<char**>(names), &name))
      return nullptr;
    return PyObject_CallFunctionObjArgs(CursorType().Object(), object, name, nullptr);
  });
}

// A method without arguments that does one thing with an open connection.
template <void (TPythonConnection::*Operation)()>
PyObject* Call(PyObject* object, PyObject*) {
  return Guard(TDbError::OperationalError, [&] {
    (TPythonConnectionType::ConnectionOf(object).*Operation)();
    return NewRef(Py_None);
  });
}

PyObject* AddTypeCast(PyObject* object, PyObject* args) {
  return Guard(TDbError::OperationalError, [&] {
    ParseTypeCastArgs(TPythonConnectionType::ConnectionOf(object), args);
    return NewRef(Py_None);
  });
}

PyObject* GetAutocommit(PyObject* object, void*) {
  return Guard(TDbError::OperationalError,
               [&] { return PyBool_FromLong(OpenConnectionOf(object).GetAutocommit()); });
}

int SetAutocommit(PyObject* object, PyObject* value, void*) {
  return Guard(TDbError::OperationalError, [&] {
    TPythonConnection& connection = OpenConnectionOf(object);
    if (ClassifyObject(value) != TPythonType::ptBool)
      FailProgramming(pythonconsts::sInvalidParamType);
    if (!connection.SupportsAutocommit())
      throw EDbApiError(TDbError::NotSupportedError, pythonconsts::sAutocommitNotSupported);
    connection.SetAutocommit(value == Py_True);
    return 0;
  });
}

// These answer None when the connection is closed.
PyObject* GetId(PyObject* object, void*) {
  const TPythonConnection* connection = Self(object).Connection;
  return connection ? PyLong_FromUnsignedLongLong(connection->GetId()) : NewRef(Py_None);
}

PyObject* GetPooled(PyObject* object, void*) {
  const TPythonConnection* connection = Self(object).Connection;
  return connection ? PyBool_FromLong(connection->GetPooled()) : NewRef(Py_None);
}

PyObject* GetPoolId(PyObject* object, void*) {
  const TPythonConnection* connection = Self(object).Connection;
  return connection ? PyLong_FromLong(connection->GetPoolId()) : NewRef(Py_None);
}

PyMethodDef methods[] = {
    {"close", Close, METH_NOARGS, kConnectionCloseDoc},
    {"cursor", KeywordMethod(Cursor), METH_VARARGS | METH_KEYWORDS, kConnectionCursorDoc},
    {"commit", Call<&TPythonConnection::Commit>, METH_NOARGS, kConnectionCommitDoc},
    {"rollback", Call<&TPythonConnection::Rollback>, METH_NOARGS, kConnectionRollbackDoc},
    {"addtypecast", AddTypeCast, METH_VARARGS, kConnectionAddTypeCastDoc},
    {"cleartypecast", Call<&TPythonConnection::ClearTypeCast>, METH_NOARGS,
     kConnectionClearTypeCastDoc},
    {}};

PyMemberDef members[] = {{"connectstring", T_OBJECT, offsetof(TConnectionObject, ConnectString),
                          READONLY, kConnectionConnectStringDoc},
                         {}};

PyGetSetDef attributes[] = {
    {"autocommit", GetAutocommit, SetAutocommit, kConnectionAutocommitDoc, nullptr},
    {"id", GetId, nullptr, kConnectionIdDoc, nullptr},
    {"pooled", GetPooled, nullptr, kConnectionPooledDoc, nullptr},
    {"pool_id", GetPoolId, nullptr, kConnectionPoolIdDoc, nullptr},
    {}};

}  // namespace

TPythonConnectionType::TPythonConnectionType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "connection", sizeof(TConnectionObject), kConnectionDoc) {
  type_.tp_new = PyType_GenericNew;
  type_.tp_init = Init;
  type_.tp_dealloc = Dealloc;
  type_.tp_repr = Repr;
  type_.tp_methods = methods;
  type_.tp_members = members;
  type_.tp_getset = attributes;
}

void TPythonConnectionType::AddErrorClasses(const TPythonErrorType& errors) {
  if (type_.tp_dict) return;
  PyRef attributes = PyRef::Check(PyDict_New());
  for (int i = 0; i < kDbErrorCount; ++i) {
    const auto errorClass = static_cast<TDbError>(i);
    if (PyDict_SetItemString(attributes.Get(), TPythonErrorType::GetName(errorClass),
                             errors.GetClass(errorClass)) < 0)
      throw EPythonErrorSet();
  }
  type_.tp_dict = attributes.Release();
}

TPythonConnection& TPythonConnectionType::ConnectionOf(PyObject* connection) {
  TPythonConnection& result = OpenConnectionOf(connection);
  if (!result.IsConnected())
    throw EDbApiError(TDbError::InterfaceError, pythonconsts::sConnectionClosed);
  return result;
}

}  // namespace vornask
