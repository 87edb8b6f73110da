#include "python/PythonModuleType.h"

#include "foundation/Exceptions.h"
#include "python/PythonDateTime.h"
#include "python/PythonFunctions.h"

namespace vornask {
namespace {

// Neither is ever destroyed: objects of the module may outlive everything else in the process.
TPythonModuleType* moduleType = nullptr;
TPythonModule* currentModule = nullptr;

}  // namespace

TPythonModuleType::TPythonModuleType(std::unique_ptr<const TPythonModuleInfo> info)
    : info_(std::move(info)),
      name_(info_->GetModuleName()),
      doc_(info_->GetModuleDoc()),
      connectionType_(name_),
      cursorType_(name_),
      descriptionType_(name_),
      binaryType_(name_),
      dbTypesType_(name_),
      nanType_(name_),
      infinityType_(name_),
      negInfinityType_(name_),
      connectionPoolType_(name_),
      connectionPoolingType_(name_, connectionPoolType_) {
  moduleDef_.m_base = PyModuleDef_HEAD_INIT;
  moduleDef_.m_name = name_.c_str();
  moduleDef_.m_doc = doc_.c_str();
  moduleDef_.m_size = -1;  // one module in the process, with global state
  moduleDef_.m_methods = ModuleFunctions();
}

void TPythonModuleType::ReadyTypes() {
  ImportDateTime();
  errorType_.CreateClasses(name_);
  connectionType_.AddErrorClasses(errorType_);
  for (TPythonObjectType* type : std::initializer_list<TPythonObjectType*>{
           &connectionType_, &cursorType_, &descriptionType_, &binaryType_, &dbTypesType_,
           &nanType_, &infinityType_, &negInfinityType_, &connectionPoolType_,
           &connectionPoolingType_})
    type->Ready();
}

TPythonModuleType& ModuleType() {
  Assert(moduleType != nullptr);
  return *moduleType;
}

TPythonModule& CurrentModule() {
  Assert(currentModule != nullptr);
  return *currentModule;
}

PyObject* CreatePythonModule(std::unique_ptr<TPythonModuleType> (*createType)()) {
  return Guard(TDbError::ImportError, [&] {
    if (!moduleType) moduleType = createType().release();
    moduleType->ReadyTypes();
    if (!currentModule) currentModule = moduleType->CreateModule().release();
    return currentModule->CreateModule().Release();
  });
}

}  // namespace vornask
