// The items of a Python value that stands for several: a tuple, list, array, mapping or anything
// that can be iterated over; a plain value is its own and only item. All Python code that reading
// the items may run has run when the constructor is done.
#pragma once

#include "python/PyRef.h"

namespace vornask {

class TPythonSequence {
 public:
  explicit TPythonSequence(PyObject* object);

  Py_ssize_t Count() const { return PySequence_Fast_GET_SIZE(items_.Get()); }
  PyObject* GetItem(Py_ssize_t index) const {  // borrowed
    return PySequence_Fast_GET_ITEM(items_.Get(), index);
  }
  // The item's key in a mapping, else null; borrowed.
  PyObject* GetKey(Py_ssize_t index) const {
    return keys_ ? PyList_GET_ITEM(keys_.Get(), index) : nullptr;
  }

 private:
  void ReadItems(PyObject* object);
  void ReadMapping(PyObject* object);
  bool ReadDict(PyObject* dict);
  void MakeMomentsPlain();

  PyRef items_;  // a tuple or list
  PyRef keys_;   // a list
};

}  // namespace vornask
