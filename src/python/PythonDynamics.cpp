#include "python/PythonDynamics.h"

#include "python/PythonAdoNet.h"
#include "python/PythonDocs.h"

namespace vornask {
namespace {

class TPythonDynamicsModuleInfo final : public TPythonModuleInfo {
 public:
  std::string GetModuleName() const override { return "vornask"; }
  std::string GetProductName() const override { return "Dynamics 365"; }
  std::string GetShortName() const override { return "dynamics"; }
  std::string GetVersion() const override { return VORNASK_VERSION; }
  std::string GetDescription() const override { return std::string(kModuleDescription); }
};

class TPythonDynamicsModuleType final : public TPythonModuleType {
 public:
  TPythonDynamicsModuleType() : TPythonModuleType(std::make_unique<TPythonDynamicsModuleInfo>()) {}

  std::unique_ptr<TPythonModule> CreateModule() const override {
    return std::make_unique<TPythonAdoNetModule>();
  }
};

}  // namespace

std::unique_ptr<TPythonModuleType> CreateDynamicsModuleType() {
  return std::make_unique<TPythonDynamicsModuleType>();
}

}  // namespace vornask
