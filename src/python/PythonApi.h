// Python's C API, and all that differs between the versions 3.7 to 3.13 that the module is built
// for. Every file that needs Python includes this one.
#pragma once

#define PY_SSIZE_T_CLEAN  // "s#" and "y#" take a Py_ssize_t
#include <Python.h>

// PyMODINIT_FUNC makes the function visible only from 3.9 on.
#define VORNASK_MODULE_INIT extern "C" __attribute__((visibility("default"))) PyObject*

namespace vornask {

// A method that takes keywords, as a method table holds it.
inline PyCFunction KeywordMethod(PyCFunctionWithKeywords method) {
  return reinterpret_cast<PyCFunction>(reinterpret_cast<void (*)()>(method));
}

}  // namespace vornask
