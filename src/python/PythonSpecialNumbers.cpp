/*
 * Sets up the Python types of NaN and the infinities on one base whose objects hold just the
 * object header; NaN adds comparing by type, Infinity adds negation.
 */
#include "python/PythonSpecialNumbers.h"

#include "python/PyRef.h"
#include "python/PythonDocs.h"
#include "python/PythonModule.h"

namespace vornask {
namespace {

// Any two NaN objects are equal; the four ordering operations answer False, even for NaN with
// itself.
PyObject* CompareNaN(PyObject*, PyObject* other, int operation) {
  const bool equal = NaNType().IsInstance(other);
  return PyBool_FromLong((operation == Py_EQ && equal) || (operation == Py_NE && !equal));
}

// A number method must give a new reference, hence NewRef on the module's shared object.
PyObject* Negate(PyObject*) { return NewRef(CurrentModule().NegInfinity()); }

}  // namespace

TPythonSpecialNumberType::TPythonSpecialNumberType(const std::string& moduleName, const char* name,
                                                   const char* doc)
    : TPythonObjectType(moduleName, name, sizeof(PyObject), doc) {
  type_.tp_new = [](PyTypeObject* type, PyObject*, PyObject*) { return type->tp_alloc(type, 0); };
  type_.tp_dealloc = FreeObject;
}

TPythonNaNType::TPythonNaNType(const std::string& moduleName)
    : TPythonSpecialNumberType(moduleName, "NaN", kNaNDoc) {
  type_.tp_richcompare = CompareNaN;
}

TPythonNegInfinityType::TPythonNegInfinityType(const std::string& moduleName)
    : TPythonSpecialNumberType(moduleName, "-Infinity", kNegInfinityDoc) {}

TPythonInfinityType::TPythonInfinityType(const std::string& moduleName)
    : TPythonSpecialNumberType(moduleName, "Infinity", kInfinityDoc) {
  // Static, as the type keeps a pointer to it after the constructor is done.
  static PyNumberMethods number{};
  number.nb_negative = Negate;
  type_.tp_as_number = &number;
}

}  // namespace vornask
