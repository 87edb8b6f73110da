#include "python/PythonSequence.h"

#include "python/PythonValue.h"

namespace vornask {

TPythonSequence::TPythonSequence(PyObject* object) {
  switch (ClassifyObject(object)) {
    case TPythonType::ptTuple:
    case TPythonType::ptList:
      items_ = PyRef::Share(object);
      return;
    case TPythonType::ptDict:
      keys_ = PyRef::Check(PyDict_Keys(object));
      items_ = PyRef::Check(PyDict_Values(object));
      return;
    case TPythonType::ptArray:
    case TPythonType::ptIterator:
      items_ = PyRef::Check(PySequence_List(object));
      return;
    case TPythonType::ptUnknown:
      if (Py_TYPE(object)->tp_iter || PySequence_Check(object)) {  // a set, a range, a user's class
        items_ = PyRef::Check(PySequence_List(object));
        return;
      }
      break;
    default:
      break;
  }
  items_ = PyRef::Check(PyTuple_Pack(1, object));
}

}  // namespace vornask
