// One Python type of the module. A derived class fills the type record in its constructor, member
// by member, since their order and number differ between Python versions; the C functions that the
// record points to stand beside it as static functions. Types live as long as the process.
#pragma once

#include <cstddef>
#include <string>

#include "python/PythonApi.h"

namespace vornask {

class TPythonObjectType {
 public:
  virtual ~TPythonObjectType() = default;
  TPythonObjectType(const TPythonObjectType&) = delete;
  TPythonObjectType& operator=(const TPythonObjectType&) = delete;

  // Makes the type usable; doing it again changes nothing. Exception "... type object
  // initialization failed".
  void Ready();

  PyTypeObject* Type() { return &type_; }
  PyObject* Object() { return reinterpret_cast<PyObject*>(&type_); }  // borrowed
  bool IsInstance(PyObject* object) { return PyObject_TypeCheck(object, &type_) != 0; }

 protected:
  // `name` is the type's name inside the module, `size` that of its instances.
  TPythonObjectType(const std::string& moduleName, const char* name, std::size_t size,
                    const char* doc);

  PyTypeObject type_{};

 private:
  std::string name_, qualifiedName_;
};

// The end of every deallocation function: objects of a subclass are freed its way.
inline void FreeObject(PyObject* object) { Py_TYPE(object)->tp_free(object); }

}  // namespace vornask
