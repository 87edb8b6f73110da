#include "python/PythonConnectionPool.h"

#include <structmember.h>

#include <cstddef>

#include "python/Messages.h"
#include "python/PyRef.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"
#include "python/PythonModule.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

struct TPoolObject {
  PyObject Head;
  int Id;
};

TPythonConnectionPooling& Pooling() { return CurrentModule().GetConnectionPooling(); }

TPythonConnectionPool& PoolOf(PyObject* object) {
  return Pooling().Pools[reinterpret_cast<TPoolObject*>(object)->Id];
}

void CheckKind(PyObject* value, TPythonType kind) {
  if (ClassifyObject(value) != kind) FailProgramming(pythonconsts::sInvalidParamType);
}

// A number that can't be negative, and what the module says when it is.
struct TNumberSetting {
  std::int32_t TPythonConnectionPool::*Field;
  const char* Failure;
};
TNumberSetting minSize{&TPythonConnectionPool::MinSize, pythonconsts::sInvalidPoolSize};
TNumberSetting maxSize{&TPythonConnectionPool::MaxSize, pythonconsts::sInvalidPoolValue};
TNumberSetting lifetime{&TPythonConnectionPool::Lifetime, pythonconsts::sInvalidLifetime};

PyObject* GetNumber(PyObject* object, void* closure) {
  return PyLong_FromLong(PoolOf(object).*static_cast<TNumberSetting*>(closure)->Field);
}

int SetNumber(PyObject* object, PyObject* value, void* closure) {
  return Guard(TDbError::OperationalError, [&] {
    CheckKind(value, TPythonType::ptLong);
    const auto& setting = *static_cast<TNumberSetting*>(closure);
    int overflow = 0;
    const long number = PyLong_AsLongAndOverflow(value, &overflow);
    if (overflow || number < 0 || number > INT32_MAX) throw Exception(setting.Failure);
    PoolOf(object).*setting.Field = static_cast<std::int32_t>(number);
    return 0;
  });
}

PyObject* GetValidate(PyObject* object, void*) { return PyBool_FromLong(PoolOf(object).Validate); }

int SetValidate(PyObject* object, PyObject* value, void*) {
  return Guard(TDbError::OperationalError, [&] {
    CheckKind(value, TPythonType::ptBool);
    PoolOf(object).Validate = value == Py_True;
    return 0;
  });
}

PyObject* GetEnabled(PyObject*, void*) { return PyBool_FromLong(Pooling().Enabled); }

int SetEnabled(PyObject*, PyObject* value, void*) {
  return Guard(TDbError::OperationalError, [&] {
    CheckKind(value, TPythonType::ptBool);
    Pooling().Enabled = value == Py_True;
    return 0;
  });
}

PyObject* ReprPool(PyObject* object) {
  const TPythonConnectionPool& pool = PoolOf(object);
  return PyUnicode_FromFormat(
      "<connection_pool object at %p; size = %d, max_connections = %d, lifetime = %d>", object,
      pool.MinSize, pool.MaxSize, pool.Lifetime);
}

PyObject* ReprPooling(PyObject* object) {
  const TPythonConnectionPool& pool = PoolOf(object);
  return PyUnicode_FromFormat(
      "<connection_pool object at %p; enabled=%s, size = %d, max_connections = %d, lifetime = %d, "
      "validate = %s>",
      object, FlagText(Pooling().Enabled), pool.MinSize, pool.MaxSize, pool.Lifetime,
      FlagText(pool.Validate));
}

PyObject* New(PyTypeObject* type, PyObject*, PyObject*) { return type->tp_alloc(type, 0); }

// Any index names a pool, so there is nothing to iterate over.
PyObject* Subscript(PyObject*, PyObject* index) {
  const Py_ssize_t id = PyNumber_AsSsize_t(index, PyExc_IndexError);
  if (id == -1 && PyErr_Occurred()) return nullptr;
  if (id < INT32_MIN || id > INT32_MAX) {
    PyErr_SetString(PyExc_IndexError, pythonconsts::sIndexOutOfRange);
    return nullptr;
  }
  PyObject* pool = PyObject_CallObject(ConnectionPoolType().Object(), nullptr);
  if (pool) reinterpret_cast<TPoolObject*>(pool)->Id = static_cast<int>(id);
  return pool;
}

PyMemberDef members[] = {{"id", T_INT, offsetof(TPoolObject, Id), READONLY, kPoolIdDoc}, {}};

PyGetSetDef poolAttributes[] = {{"min_size", GetNumber, SetNumber, kPoolMinSizeDoc, &minSize},
                                {"max_size", GetNumber, SetNumber, kPoolMaxSizeDoc, &maxSize},
                                {"lifetime", GetNumber, SetNumber, kPoolLifetimeDoc, &lifetime},
                                {"validate", GetValidate, SetValidate, kPoolValidateDoc, nullptr},
                                {}};

PyGetSetDef poolingAttributes[] = {{"enabled", GetEnabled, SetEnabled, kPoolEnabledDoc, nullptr},
                                   {}};

}  // namespace

TPythonConnectionPoolType::TPythonConnectionPoolType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "connection_pool", sizeof(TPoolObject), kPoolDoc) {
  type_.tp_new = New;
  type_.tp_dealloc = FreeObject;
  type_.tp_repr = ReprPool;
  type_.tp_members = members;
  type_.tp_getset = poolAttributes;
}

TPythonConnectionPoolingType::TPythonConnectionPoolingType(const std::string& moduleName,
                                                           TPythonConnectionPoolType& base)
    : TPythonObjectType(moduleName, "connection_pool", sizeof(TPoolObject), kPoolDoc) {
  static PyMappingMethods mapping{};
  mapping.mp_subscript = Subscript;
  type_.tp_base = base.Type();
  type_.tp_new = New;
  type_.tp_dealloc = FreeObject;
  type_.tp_repr = ReprPooling;
  type_.tp_getset = poolingAttributes;
  type_.tp_as_mapping = &mapping;
}

}  // namespace vornask
