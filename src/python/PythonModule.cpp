#include "python/PythonModule.h"

#include "python/PythonModuleType.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

PyRef CreateInstance(TPythonObjectType& type) {
  return PyRef::Check(PyObject_CallObject(type.Object(), nullptr));
}

}  // namespace

PyRef TPythonModule::CreateModule() {
  TPythonModuleType& types = ModuleType();
  PyRef module = PyRef::Check(PyModule_Create(types.ModuleDef()));
  const auto add = [&](const char* name, const PyRef& value) {
    if (!value || PyObject_SetAttrString(module.Get(), name, value.Get()) < 0)
      throw EPythonErrorSet();
  };

  for (int i = 0; i < kDbErrorCount; ++i) {
    const auto errorClass = static_cast<TDbError>(i);
    add(TPythonErrorType::GetName(errorClass),
        PyRef::Share(types.ErrorType().GetClass(errorClass)));
  }
  add("binary", PyRef::Share(types.BinaryType().Object()));
  add("NaN", CreateInstance(types.NaNType()));
  add("Infinity", CreateInstance(types.InfinityType()));
  negInfinity_ = CreateInstance(types.NegInfinityType());
  add("connection_pool", CreateInstance(types.ConnectionPoolingType()));

  add("apilevel", PyRef(NewText("2.0")));
  add("threadsafety", PyRef(PyLong_FromLong(2)));
  add("paramstyle", PyRef(NewText("named")));
  add("version", PyRef(NewText(types.ModuleInfo().GetVersion())));
  return module;
}

}  // namespace vornask
