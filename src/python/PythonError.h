// The module's exceptions and the way every failure takes to Python. C++ code throws; each function
// that Python calls runs its body under Guard, which sets the Python error and returns the failure
// value.
#pragma once

#include <array>
#include <exception>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/Exceptions.h"
#include "python/PyRef.h"

namespace vornask {

// The DB-API 2.0 hierarchy, in the order in which the classes are made.
enum class TDbError {
  Warning,
  Error,
  InterfaceError,
  DatabaseError,
  DataError,
  OperationalError,
  IntegrityError,
  InternalError,
  ProgrammingError,
  NotSupportedError,
  ImportError,  // the interpreter's own, for failures while the module starts
};
constexpr int kDbErrorCount = static_cast<int>(TDbError::ImportError);

// A failure that names its class. Any other exception gets the class that the entry it leaves
// gives: in most of them OperationalError.
class EDbApiError : public Exception {
 public:
  EDbApiError(TDbError errorClass, std::string_view message)
      : Exception(message), ErrorClass(errorClass) {}
  TDbError ErrorClass;
};
[[noreturn]] inline void FailProgramming(std::string_view message) {
  throw EDbApiError(TDbError::ProgrammingError, message);
}

// The exception classes of the module.
class TPythonErrorType {
 public:
  void CreateClasses(const std::string& moduleName);  // once; later calls change nothing

  PyObject* GetClass(TDbError errorClass) const;  // borrowed
  static const char* GetName(TDbError errorClass);

 private:
  std::array<PyRef, kDbErrorCount> classes_;
};

const TPythonErrorType& ErrorType();  // the module's own

// Turns an exception into the pending Python error. Data-access errors carry their code along, as
// the attribute error_code.
void SetPythonError(const std::exception& error, TDbError otherwise);

// What Python takes for "failed, see the error": a null pointer or -1.
template <class Result>
constexpr Result FailureValue() {
  if constexpr (std::is_pointer_v<Result>)
    return nullptr;
  else
    return -1;
}

// Only std::exception is caught: the unwinding by which the interpreter ends a daemon thread has to
// pass.
template <class Body>
std::invoke_result_t<Body> Guard(TDbError otherwise, Body&& body) {
  try {
    return body();
  } catch (const std::exception& error) {
    SetPythonError(error, otherwise);
  }
  return FailureValue<std::invoke_result_t<Body>>();
}

}  // namespace vornask
