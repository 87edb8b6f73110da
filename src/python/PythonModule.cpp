#include "python/PythonModule.h"

#include <unistd.h>

#include "python/PythonBinary.h"
#include "python/PythonDbTypes.h"
#include "python/PythonError.h"
#include "python/PythonModuleType.h"
#include "python/PythonSpecialNumbers.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

constexpr struct {
  TPythonDbType Group;
  const char* Name;
} kDbTypes[] = {
    {TPythonDbType::pdString, "STRING"}, {TPythonDbType::pdBinary, "BINARY"},
    {TPythonDbType::pdNumber, "NUMBER"}, {TPythonDbType::pdDateTime, "DATETIME"},
    {TPythonDbType::pdRowId, "ROWID"},   {TPythonDbType::pdSpecific, "SPECIFIC"},
};

PyRef CreateInstance(TPythonObjectType& type) {
  return PyRef::Check(PyObject_CallObject(type.Object(), nullptr));
}

}  // namespace

PyRef TPythonModule::CreateModule() {
  if (!poolManager_) {
    StartEngine();
    process_ = getpid();
    poolManager_ = std::make_unique<TQXConnectionPoolManager>();
    Py_AtExit([] { CurrentModule().Unload(); });
  }
  PyRef module = PyRef::Check(PyModule_Create(ModuleType().ModuleDef()));
  AddAttributes(module.Get());
  return module;
}

void TPythonModule::Unload() {
  // A forked process has neither the engine's threads nor the pools', and can't wait for them.
  if (getpid() != process_) return;
  poolManager_.reset();
  ReleaseEngine();
}

void TPythonModule::AddAttributes(PyObject* module) {
  const auto add = [&](const char* name, const PyRef& value) {
    if (!value || PyObject_SetAttrString(module, name, value.Get()) < 0) throw EPythonErrorSet();
  };

  for (int i = 0; i < kDbErrorCount; ++i) {
    const auto errorClass = static_cast<TDbError>(i);
    add(TPythonErrorType::GetName(errorClass), PyRef::Share(ErrorType().GetClass(errorClass)));
  }
  for (const auto& [group, name] : kDbTypes)
    add(name, DbTypesType().CreateGroup(name, GetDbTypeCodes(group)));
  add("binary", PyRef::Share(BinaryType().Object()));
  add("NaN", CreateInstance(NaNType()));
  add("Infinity", CreateInstance(InfinityType()));
  negInfinity_ = CreateInstance(NegInfinityType());
  add("connection_pool", CreateInstance(ConnectionPoolingType()));

  add("apilevel", PyRef(NewText("2.0")));
  add("threadsafety", PyRef(PyLong_FromLong(2)));
  add("paramstyle", PyRef(NewText("named")));
  add("version", PyRef(NewText(ModuleType().ModuleInfo().GetVersion())));
}

}  // namespace vornask
