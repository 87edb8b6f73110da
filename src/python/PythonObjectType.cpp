#include "python/PythonObjectType.h"

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "python/Messages.h"

namespace vornask {

TPythonObjectType::TPythonObjectType(const std::string& moduleName, const char* name,
                                     std::size_t size, const char* doc)
    : name_(name), qualifiedName_(moduleName + "." + name) {
  type_.ob_base = PyVarObject{PyObject_HEAD_INIT(nullptr) 0};
  type_.tp_name = qualifiedName_.c_str();
  type_.tp_basicsize = static_cast<Py_ssize_t>(size);
  type_.tp_flags = Py_TPFLAGS_DEFAULT | Py_TPFLAGS_BASETYPE;
  type_.tp_doc = doc;
}

void TPythonObjectType::Ready() {
  if (PyType_Ready(&type_) < 0) throw Exception(Format(pythonconsts::sTypeNotInitialized, name_));
}

}  // namespace vornask
