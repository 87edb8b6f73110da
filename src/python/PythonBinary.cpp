/*
 * Implements a Python type that wraps one immutable bytes object. Constructor and attribute setter
 * both go through SetData, which converts the argument to bytes; Create fills the object directly
 * from C++. Printing, comparison and the buffer interface all read that one Value, and each has to
 * cope with null, since an object can exist before its constructor has run.
 */
#include "python/PythonBinary.h"

#include <algorithm>
#include <optional>

#include "python/Messages.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

using TByteView = std::span<const std::uint8_t>;

struct TBinaryObject {
  // Must stay first: Python's pointer to the object is cast to this struct.
  PyObject Head;
  PyObject* Value;  // bytes, or null
};

TBinaryObject& Self(PyObject* object) { return *reinterpret_cast<TBinaryObject*>(object); }

// A text gives its UTF-8 form, anything else what it exports as a buffer.
void SetData(PyObject* object, PyObject* value) {
  // Going through a memoryview refuses a list such as [1, 2], which PyBytes_FromObject alone would
  // accept. A failed conversion throws before Value is touched, so the old value stays.
  PyRef data =
      PyUnicode_Check(value)
          ? PyRef::Check(PyUnicode_AsUTF8String(value))
          : PyRef::Call(PyBytes_FromObject, PyRef::Call(PyMemoryView_FromObject, value).Get());
  // The old reference is let go only at the end of the function, when Value already points to the
  // new object.
  const PyRef old(std::exchange(Self(object).Value, data.Release()));
}

int Init(PyObject* object, PyObject* args, PyObject* keywords) {
  return Guard(TDbError::ProgrammingError, [&] {
    // Counted before parsing, so a wrong number gets the module's own message; the parser is left
    // to refuse a wrong keyword.
    if (PyTuple_GET_SIZE(args) + (keywords ? PyDict_Size(keywords) : 0) != 1)
      FailProgramming(pythonconsts::sIncorrectArgumentCount);
    static const char* names[] = {"value", nullptr};
    PyObject* value = nullptr;
    if (!PyArg_ParseTupleAndKeywords(args, keywords, "O", const_cast<char**>(names), &value))
      throw EPythonErrorSet();
    SetData(object, value);
    return 0;
  });
}

void Dealloc(PyObject* object) {
  Py_CLEAR(Self(object).Value);
  FreeObject(object);
}

PyObject* GetValue(PyObject* object, void*) {
  return NewRef(Self(object).Value ? Self(object).Value : Py_None);
}

int SetValue(PyObject* object, PyObject* value, void*) {
  return Guard(TDbError::ProgrammingError, [&] {
    // Python passes null for "del object.value".
    if (!value) FailProgramming(pythonconsts::sInvalidParamType);
    SetData(object, value);
    return 0;
  });
}

// As a bytes object prints itself.
PyObject* Str(PyObject* object) {
  return Self(object).Value ? PyObject_Repr(Self(object).Value) : PyUnicode_FromString("b''");
}

PyObject* Repr(PyObject* object) {
  const PyRef value(Str(object));
  if (!value) return nullptr;
  return PyUnicode_FromFormat("<%s object at %p; value=%U>", Py_TYPE(object)->tp_name, object,
                              value.Get());
}

// The bytes that an operand stands for, or nothing when it can't be compared with binary data.
std::optional<TByteView> OperandData(PyObject* operand) {
  if (PyBytes_Check(operand)) return BytesView(operand);
  // A binary without a value falls through to the end and counts as not comparable, not as empty.
  if (BinaryType().IsInstance(operand) && Self(operand).Value)
    return BytesView(Self(operand).Value);
  if (PyUnicode_Check(operand)) {
    Py_ssize_t size = 0;
    // Python keeps the UTF-8 form inside the string object, so the view lasts as long as the
    // operand.
    if (const char* text = PyUnicode_AsUTF8AndSize(operand, &size))
      return TByteView(reinterpret_cast<const std::uint8_t*>(text), static_cast<std::size_t>(size));
    PyErr_Clear();  // lone surrogates: no bytes equal it
  }
  return std::nullopt;
}

PyObject* Compare(PyObject* object, PyObject* other, int operation) {
  const std::optional<TByteView> left = OperandData(object), right = OperandData(other);
  // NotImplemented lets Python ask the other operand. Ordering ends here too, even between two
  // binaries.
  if (!left || !right || (operation != Py_EQ && operation != Py_NE))
    return NewRef(Py_NotImplemented);
  // For != with different data both sides are false, which gives true.
  return PyBool_FromLong(std::ranges::equal(*left, *right) == (operation == Py_EQ));
}

int GetBuffer(PyObject* object, Py_buffer* view, int flags) {
  PyObject* value = Self(object).Value;
  if (!value) {
    // The buffer protocol demands a null obj on failure.
    view->obj = nullptr;
    PyErr_SetObject(PyExc_BufferError, object);
    return -1;
  }
  constexpr int kReadOnly = 1;  // whoever asks for a writable buffer gets a BufferError
  // The view holds a reference to the bytes object, not to the binary, so it outlives a new value
  // or the end of the binary.
  return PyBuffer_FillInfo(view, value, PyBytes_AS_STRING(value), PyBytes_GET_SIZE(value),
                           kReadOnly, flags);
}

PyGetSetDef attributes[] = {{"value", GetValue, SetValue, kBinaryValueDoc, nullptr}, {}};

}  // namespace

TPythonBinaryType::TPythonBinaryType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "binary", sizeof(TBinaryObject), kBinaryDoc) {
  // Static because the type keeps a pointer to it.
  static PyBufferProcs buffer{};
  buffer.bf_getbuffer = GetBuffer;
  type_.tp_new = PyType_GenericNew;
  type_.tp_init = Init;
  type_.tp_dealloc = Dealloc;
  type_.tp_repr = Repr;
  type_.tp_str = Str;
  type_.tp_richcompare = Compare;
  type_.tp_getset = attributes;
  type_.tp_as_buffer = &buffer;
}

PyObject* TPythonBinaryType::Create(TByteView bytes) {
  // The allocation is zeroed, so when making the bytes fails, Dealloc finds null in Value and the
  // object can be dropped.
  PyRef object(type_.tp_alloc(&type_, 0));
  if (!object) return nullptr;
  Self(object.Get()).Value = PyBytes_FromStringAndSize(reinterpret_cast<const char*>(bytes.data()),
                                                       static_cast<Py_ssize_t>(bytes.size()));
  return Self(object.Get()).Value ? object.Release() : nullptr;
}

TByteView TPythonBinaryType::GetData(PyObject* binary) {
  // No value and an empty value look alike here.
  return Self(binary).Value ? BytesView(Self(binary).Value) : TByteView();
}

// Unchecked: the macros read the object's memory directly, so it must be a bytes object. The view
// borrows from it.
TByteView BytesView(PyObject* bytes) {
  return {reinterpret_cast<const std::uint8_t*>(PyBytes_AS_STRING(bytes)),
          static_cast<std::size_t>(PyBytes_GET_SIZE(bytes))};
}

}  // namespace vornask
