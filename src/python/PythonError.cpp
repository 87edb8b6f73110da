/*
 * Turns C++ exceptions into pending Python errors and makes the exception classes that they use.
 * CreateClasses must run before an error is raised, as SetPythonError looks its class up in what
 * that call stored. One table gives names, bases and texts.
 */
#include "python/PythonError.h"

#include <new>

#include "python/PythonDocs.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

struct ErrorRow {
  const char* Name;
  TDbError Base;  // ImportError: derives from the interpreter's Exception
  const char* Doc;
};

// Rows are found by the value of TDbError, so they must keep its order. A base must also stand
// before the classes derived from it, since CreateClasses goes from top to bottom.
constexpr std::array<ErrorRow, kDbErrorCount> kErrors = {{
    {"Warning", TDbError::ImportError, kWarningDoc},
    {"Error", TDbError::ImportError, kErrorDoc},
    {"InterfaceError", TDbError::Error, kInterfaceErrorDoc},
    {"DatabaseError", TDbError::Error, kDatabaseErrorDoc},
    {"DataError", TDbError::DatabaseError, kDataErrorDoc},
    {"OperationalError", TDbError::DatabaseError, kOperationalErrorDoc},
    {"IntegrityError", TDbError::DatabaseError, kIntegrityErrorDoc},
    {"InternalError", TDbError::DatabaseError, kInternalErrorDoc},
    {"ProgrammingError", TDbError::DatabaseError, kProgrammingErrorDoc},
    {"NotSupportedError", TDbError::DatabaseError, kNotSupportedErrorDoc},
}};

void RaiseException(TDbError errorClass, const std::exception& error) {
  PyObject* type = ErrorType().GetClass(errorClass);
  PyRef message(NewText(error.what()));
  PyRef instance(message ? PyObject_CallFunctionObjArgs(type, message.Get(), nullptr) : nullptr);
  if (!instance) return;  // out of memory: that is the pending error now
  // Only an EQXError carries a code; Python sees it as text in error_code.
  if (const auto* coded = dynamic_cast<const EQXError*>(&error)) {
    PyRef code(NewText(std::to_string(coded->ErrorCode)));
    if (!code || PyObject_SetAttrString(instance.Get(), "error_code", code.Get()) < 0) return;
  }
  PyErr_SetObject(type, instance.Get());
}

}  // namespace

void TPythonErrorType::CreateClasses(const std::string& moduleName) {
  for (std::size_t i = 0; i < kErrors.size(); ++i) {
    // A second call keeps the existing classes, so except statements that refer to them still
    // match.
    if (classes_[i]) continue;
    const ErrorRow& row = kErrors[i];
    PyObject* base = row.Base == TDbError::ImportError ? PyExc_Exception : GetClass(row.Base);
    classes_[i] = PyRef::Check(
        PyErr_NewExceptionWithDoc((moduleName + "." + row.Name).c_str(), row.Doc, base, nullptr));
  }
}

PyObject* TPythonErrorType::GetClass(TDbError errorClass) const {
  if (errorClass == TDbError::ImportError) return PyExc_ImportError;
  return classes_[static_cast<std::size_t>(errorClass)].Get();
}

// ImportError has no row and mustn't be passed.
const char* TPythonErrorType::GetName(TDbError errorClass) {
  return kErrors[static_cast<std::size_t>(errorClass)].Name;
}

void SetPythonError(const std::exception& error, TDbError otherwise) {
  // The interpreter already holds the real error; a new one would replace it.
  if (dynamic_cast<const EPythonErrorSet*>(&error)) return;
  if (dynamic_cast<const std::bad_alloc*>(&error)) {
    PyErr_NoMemory();
    return;
  }
  // An exception that names its own class wins over the caller's choice.
  const auto* named = dynamic_cast<const EDbApiError*>(&error);
  RaiseException(named ? named->ErrorClass : otherwise, error);
}

}  // namespace vornask
