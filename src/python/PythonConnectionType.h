// The type "connection": checks and reads the arguments of its methods and lets TPythonConnection
// do the work.
#pragma once

#include "python/PythonError.h"
#include "python/PythonObjectType.h"

namespace vornask {

class TPythonConnection;

class TPythonConnectionType final : public TPythonObjectType {
 public:
  explicit TPythonConnectionType(const std::string& moduleName);

  // Programs find the module's exceptions on their connection too. Before Ready.
  void AddErrorClasses(const TPythonErrorType& errors);

  // InterfaceError "connection is closed" when it isn't connected.
  static TPythonConnection& ConnectionOf(PyObject* connection);
};
TPythonConnectionType& ConnectionType();  // the module's own

}  // namespace vornask
