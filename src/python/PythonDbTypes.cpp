#include "python/PythonDbTypes.h"

#include <structmember.h>

#include <cstddef>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "python/Messages.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"
#include "python/PythonValue.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

struct TDbTypesObject {
  PyObject Head;
  PyObject* Name;
  PyObject* Values;
};

TDbTypesObject& Self(PyObject* object) { return *reinterpret_cast<TDbTypesObject*>(object); }

PyObject* New(PyTypeObject* type, PyObject*, PyObject*) {
  PyRef object(type->tp_alloc(type, 0));
  if (!object) return nullptr;
  Self(object.Get()).Values = PyDict_New();
  return Self(object.Get()).Values ? object.Release() : nullptr;
}

void Dealloc(PyObject* object) {
  Py_CLEAR(Self(object).Name);
  Py_CLEAR(Self(object).Values);
  FreeObject(object);
}

PyObject* Str(PyObject* object) { return PyObject_Str(Self(object).Values); }

Py_ssize_t Length(PyObject* object) { return PyDict_Size(Self(object).Values); }

PyObject* Item(PyObject* object, Py_ssize_t index) {
  PyObject *code, *name;
  for (Py_ssize_t position = 0; PyDict_Next(Self(object).Values, &position, &code, &name);)
    if (index-- == 0) return PyTuple_Pack(2, code, name);
  PyErr_SetString(PyExc_IndexError, pythonconsts::sIndexOutOfRange);
  return nullptr;
}

// A code is looked up among the keys, a text among the names.
int Contains(PyObject* object, PyObject* probe) {
  return Guard(TDbError::OperationalError, [&]() -> int {
    PyObject* values = Self(object).Values;
    switch (ClassifyObject(probe)) {
      case TPythonType::ptLong:
        return PyDict_Contains(values, probe);
      case TPythonType::ptUnicode:
        return PySequence_Contains(PyRef::Check(PyDict_Values(values)).Get(), probe);
      default:
        throw EDbApiError(TDbError::NotSupportedError, pythonconsts::sIncorrectArgumentType);
    }
  });
}

PyMemberDef members[] = {{"name", T_OBJECT, offsetof(TDbTypesObject, Name), READONLY, nullptr},
                         {"values", T_OBJECT, offsetof(TDbTypesObject, Values), READONLY, nullptr},
                         {}};

}  // namespace

TPythonDbTypesType::TPythonDbTypesType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "dbtype", sizeof(TDbTypesObject), kDbTypeDoc) {
  static PySequenceMethods sequence{};
  sequence.sq_length = Length;
  sequence.sq_item = Item;
  sequence.sq_contains = Contains;
  type_.tp_new = New;
  type_.tp_dealloc = Dealloc;
  type_.tp_str = Str;
  type_.tp_members = members;
  type_.tp_as_sequence = &sequence;
}

PyRef TPythonDbTypesType::CreateGroup(const char* groupName, std::span<const std::uint16_t> codes) {
  PyRef group = PyRef::Check(PyObject_CallObject(Object(), nullptr));
  for (std::uint16_t code : codes) {
    const TDBTypeInfo* info = DBTypeInfos().FindTypeInfo(code);
    if (!info) throw Exception(Format(pythonconsts::sTypeInfoNotFound, code));
    const PyRef key = PyRef::Check(PyLong_FromLong(code));
    const PyRef name = PyRef::Check(NewText(info->Name));
    if (PyDict_SetItem(GetValues(group.Get()), key.Get(), name.Get()) < 0) throw EPythonErrorSet();
  }
  Self(group.Get()).Name = PyRef::Check(NewText(groupName)).Release();
  return group;
}

PyObject* TPythonDbTypesType::GetValues(PyObject* group) { return Self(group).Values; }

}  // namespace vornask
