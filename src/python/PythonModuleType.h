// What is made once per process, before the first module object: the module's texts, the definition
// that Python creates it from, its types and its exceptions. Each type is reached through the
// function that its own header declares, from the start of the first import on.
#pragma once

#include <memory>
#include <string>

#include "python/PythonModule.h"

namespace vornask {

// The texts that identify the module.
class TPythonModuleInfo {
 public:
  virtual ~TPythonModuleInfo() = default;

  virtual std::string GetModuleName() const = 0;
  virtual std::string GetProductName() const = 0;
  virtual std::string GetVersion() const = 0;
  virtual std::string GetDescription() const = 0;
  virtual std::string GetShortName() const;    // the product name in lower case without blanks
  virtual std::string GetProductPath() const;  // of the product's page, below the maker's address

  std::string GetProductTitle() const;
  std::string GetFullProductTitle() const;  // with the maker's name
  std::string GetHomepage() const;
  std::string GetModuleDoc() const;
};

// A provider layer derives from it and answers the factory with its own class.
class TPythonModuleType {
 public:
  explicit TPythonModuleType(std::unique_ptr<const TPythonModuleInfo> info);
  virtual ~TPythonModuleType() = default;
  TPythonModuleType(const TPythonModuleType&) = delete;
  TPythonModuleType& operator=(const TPythonModuleType&) = delete;

  const TPythonModuleInfo& ModuleInfo() const { return *info_; }
  PyModuleDef* ModuleDef() { return &moduleDef_; }

  virtual std::unique_ptr<TPythonModule> CreateModule() const = 0;

 private:
  const std::unique_ptr<const TPythonModuleInfo> info_;
  const std::string name_, doc_;
  PyModuleDef moduleDef_{};
};

TPythonModuleType& ModuleType();  // the one of the process

PyMethodDef* ModuleFunctions();  // "connect", "Date" and so on

// The body of the module's entry. Only the first import creates the module type.
PyObject* CreatePythonModule(std::unique_ptr<TPythonModuleType> (*createType)());

}  // namespace vornask
