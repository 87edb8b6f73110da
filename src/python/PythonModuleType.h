// Everything of the module that is made once per process: its types, its exceptions and the
// definition that Python creates the module object from. A provider layer derives from it and
// answers the factories with its own classes.
#pragma once

#include <memory>
#include <string>

#include "python/PythonBinary.h"
#include "python/PythonConnection.h"
#include "python/PythonConnectionPool.h"
#include "python/PythonConnectionType.h"
#include "python/PythonCursorType.h"
#include "python/PythonDbTypes.h"
#include "python/PythonDescription.h"
#include "python/PythonError.h"
#include "python/PythonModule.h"
#include "python/PythonModuleInfo.h"
#include "python/PythonSpecialNumbers.h"

namespace vornask {

class TPythonModuleType {
 public:
  explicit TPythonModuleType(std::unique_ptr<const TPythonModuleInfo> info);
  virtual ~TPythonModuleType() = default;
  TPythonModuleType(const TPythonModuleType&) = delete;
  TPythonModuleType& operator=(const TPythonModuleType&) = delete;

  // Makes the types and exceptions usable; doing it again after a failure goes on where it failed.
  void ReadyTypes();

  const TPythonModuleInfo& ModuleInfo() const { return *info_; }
  PyModuleDef* ModuleDef() { return &moduleDef_; }

  TPythonErrorType& ErrorType() { return errorType_; }
  TPythonConnectionType& ConnectionType() { return connectionType_; }
  TPythonCursorType& CursorType() { return cursorType_; }
  TPythonDescriptionType& DescriptionType() { return descriptionType_; }
  TPythonBinaryType& BinaryType() { return binaryType_; }
  TPythonDbTypesType& DbTypesType() { return dbTypesType_; }
  TPythonNaNType& NaNType() { return nanType_; }
  TPythonInfinityType& InfinityType() { return infinityType_; }
  TPythonNegInfinityType& NegInfinityType() { return negInfinityType_; }
  TPythonConnectionPoolType& ConnectionPoolType() { return connectionPoolType_; }
  TPythonConnectionPoolingType& ConnectionPoolingType() { return connectionPoolingType_; }

  // What differs between the providers.
  virtual std::unique_ptr<TPythonModule> CreateModule() const = 0;
  virtual std::unique_ptr<TPythonConnection> CreateConnection() const = 0;

 private:
  const std::unique_ptr<const TPythonModuleInfo> info_;
  const std::string name_, doc_;
  PyModuleDef moduleDef_{};

  TPythonErrorType errorType_;
  TPythonConnectionType connectionType_;
  TPythonCursorType cursorType_;
  TPythonDescriptionType descriptionType_;
  TPythonBinaryType binaryType_;
  TPythonDbTypesType dbTypesType_;
  TPythonNaNType nanType_;
  TPythonInfinityType infinityType_;
  TPythonNegInfinityType negInfinityType_;
  TPythonConnectionPoolType connectionPoolType_;
  TPythonConnectionPoolingType connectionPoolingType_;
};

// The one of the process, from the start of the first import on.
TPythonModuleType& ModuleType();

// The body of the module's entry. Only the first import creates the module type.
PyObject* CreatePythonModule(std::unique_ptr<TPythonModuleType> (*createType)());

}  // namespace vornask
