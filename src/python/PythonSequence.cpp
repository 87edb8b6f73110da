#include "python/PythonSequence.h"

#include <algorithm>
#include <span>

#include "python/PythonDateTime.h"
#include "python/PythonValue.h"

namespace vornask {

// False when making the second list ran code that changed the dictionary.
bool TPythonSequence::ReadDict(PyObject* dict) {
  keys_ = PyRef::Call(PyDict_Keys, dict);
  items_ = PyRef::Call(PyDict_Values, dict);
  Py_ssize_t position = 0, count = 0;
  for (PyObject* key = nullptr; PyDict_Next(dict, &position, &key, nullptr); ++count)
    if (count == PyList_GET_SIZE(keys_.Get()) || GetKey(count) != key) return false;
  return count == PyList_GET_SIZE(keys_.Get());
}

// Keys and values of a copy belong together, whatever becomes of the object meanwhile.
void TPythonSequence::ReadMapping(PyObject* object) {
  if (PyDict_CheckExact(object) && ReadDict(object)) return;
  const PyRef copy = PyRef::Call(PyDict_New);
  if (CallPython([&] { return PyDict_Update(copy.Get(), object); }) < 0) throw EPythonErrorSet();
  keys_ = PyRef::Call(PyDict_Keys, copy.Get());
  items_ = PyRef::Call(PyDict_Values, copy.Get());
}

TPythonSequence::TPythonSequence(PyObject* object) {
  const PyRef held = PyRef::Share(object);  // the code that runs may drop the caller's reference
  ReadItems(object);
  MakeMomentsPlain();
}

// Reading a date or time may run Python code: that of a subclass or of its time zone.
void TPythonSequence::MakeMomentsPlain() {
  const auto isToBeRead = [](PyObject* item) { return IsMoment(item) && !IsPlainMoment(item); };
  const std::span items(PySequence_Fast_ITEMS(items_.Get()), static_cast<std::size_t>(Count()));
  if (std::ranges::none_of(items, isToBeRead)) return;
  items_ = PyRef::Call(PySequence_List, items_.Get());  // not the caller's
  for (Py_ssize_t index = 0; index < Count(); ++index)
    if (isToBeRead(GetItem(index)))
      PyList_SetItem(items_.Get(), index, ToPlainMoment(GetItem(index)).Release());
}

void TPythonSequence::ReadItems(PyObject* object) {
  switch (ClassifyObject(object)) {
    case TPythonType::ptTuple:
    case TPythonType::ptList:
      items_ = PyRef::Share(object);
      return;
    case TPythonType::ptDict:
      ReadMapping(object);
      return;
    case TPythonType::ptIterator:
      items_ = PyRef::Call(PySequence_List, object);
      return;
    case TPythonType::ptUnknown:  // an array, a set, a user's class
      if (PyByteArray_Check(object) || PyMemoryView_Check(object)) break;  // one value
      if (PyObject_HasAttrString(object, "keys"))
        ReadMapping(object);
      else if (Py_TYPE(object)->tp_iter || PySequence_Check(object))
        items_ = PyRef::Call(PySequence_List, object);
      else
        break;
      return;
    default:
      break;
  }
  items_ = PyRef::Check(PyTuple_Pack(1, object));
}

}  // namespace vornask
