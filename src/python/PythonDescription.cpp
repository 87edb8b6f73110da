/*
 * Builds and serves the objects that tell a Python program about one result column. Create copies
 * the facts of a field descriptor into a zero-filled object, and after that the object is
 * read-only. The table of members drives both ways of reading: the interpreter uses it for
 * attributes, Item for positions, so the two can't disagree. Items that don't apply to the column
 * stay null until Dealloc, which copes with them.
 */
#include "python/PythonDescription.h"

#include <structmember.h>

#include <cstddef>
#include <string>

#include "dataaccess/QXFieldDesc.h"
#include "python/Messages.h"
#include "python/PythonDocs.h"
#include "python/PythonError.h"
#include "python/PythonValue.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

// A null item reads as None.
struct TDescriptionObject {
  // Must stay the first field: Self casts between the interpreter's pointer and this struct.
  PyObject Head;
  PyObject* Name;
  // A plain int, so unlike the other items it has no reference to release and never reads as None.
  int TypeCode;
  PyObject* DisplaySize;
  PyObject* InternalSize;
  PyObject* Precision;
  PyObject* Scale;
  PyObject* NullOk;
};

TDescriptionObject& Self(PyObject* object) {
  return *reinterpret_cast<TDescriptionObject*>(object);
}

// In the order of the sequence.
PyMemberDef members[] = {
    {"name", T_OBJECT, offsetof(TDescriptionObject, Name), READONLY, kDescriptionNameDoc},
    {"type_code", T_INT, offsetof(TDescriptionObject, TypeCode), READONLY, kDescriptionTypeCodeDoc},
    {"display_size", T_OBJECT, offsetof(TDescriptionObject, DisplaySize), READONLY,
     kDescriptionDisplaySizeDoc},
    {"internal_size", T_OBJECT, offsetof(TDescriptionObject, InternalSize), READONLY,
     kDescriptionInternalSizeDoc},
    {"precision", T_OBJECT, offsetof(TDescriptionObject, Precision), READONLY,
     kDescriptionPrecisionDoc},
    {"scale", T_OBJECT, offsetof(TDescriptionObject, Scale), READONLY, kDescriptionScaleDoc},
    {"null_ok", T_OBJECT, offsetof(TDescriptionObject, NullOk), READONLY, kDescriptionNullOkDoc},
    {}};
// The empty entry that ends the table for the interpreter isn't an item: 8 entries make 7 items.
constexpr Py_ssize_t kItemCount = std::size(members) - 1;

// Py_CLEAR accepts null, so an object that Create left half filled can be released too.
void Dealloc(PyObject* object) {
  TDescriptionObject& self = Self(object);
  for (PyObject** item : {&self.Name, &self.DisplaySize, &self.InternalSize, &self.Precision,
                          &self.Scale, &self.NullOk})
    Py_CLEAR(*item);
  FreeObject(object);
}

Py_ssize_t Length(PyObject*) { return kItemCount; }

// Returns a new reference. The IndexError also ends a loop over the object, which has no iterator
// of its own. The interpreter adds the length to a negative index first: -1 arrives as 6.
PyObject* Item(PyObject* object, Py_ssize_t index) {
  if (index >= 0 && index < kItemCount)
    return PyMember_GetOne(reinterpret_cast<const char*>(object), &members[index]);
  PyErr_SetString(PyExc_IndexError, pythonconsts::sIndexOutOfRange);
  return nullptr;
}

PyObject* Repr(PyObject* object) {
  return Guard(TDbError::OperationalError, [&] {
    const TDescriptionObject& self = Self(object);
    // The strings made by this helper are temporaries; they live until the whole
    // PyUnicode_FromFormat call is done, so their c_str() pointers hold.
    const auto text = [](PyObject* item) {
      return item ? ObjectToText(item) : std::string("None");
    };
    std::string typeName;
    // A code without a registered type leaves typeName empty, and the number stands alone.
    if (const auto* info = DBTypeInfos().FindTypeInfo(static_cast<std::uint16_t>(self.TypeCode)))
      typeName = " (" + std::string(info->Name) + ")";
    return PyUnicode_FromFormat(
        "<description object at %p; name=\"%s\", type_code=%d%s, display_size=%s, "
        "internal_size=%s, precision=%s, scale=%s, null_ok=%s>",
        object, self.Name ? text(self.Name).c_str() : "", self.TypeCode, typeName.c_str(),
        text(self.DisplaySize).c_str(), text(self.InternalSize).c_str(),
        text(self.Precision).c_str(), text(self.Scale).c_str(), FlagText(self.NullOk == Py_True));
  });
}

// Release hands the reference to the field that stores it; Dealloc gives it back.
PyObject* NewNumber(std::int32_t value) { return PyRef::Check(PyLong_FromLong(value)).Release(); }

// The range test relies on the order of the TDataType values between dkString and
// dkFixedWideString.
bool HasDisplaySize(TDataType type) {
  return (type >= dkString && type <= dkFixedWideString) || type == dkBytes ||
         type == dkHeapBytes || type == dkGuid;
}

}  // namespace

TPythonDescriptionType::TPythonDescriptionType(const std::string& moduleName)
    : TPythonObjectType(moduleName, "description", sizeof(TDescriptionObject), kDescriptionDoc) {
  // Static because the type keeps the pointer after the constructor has returned.
  static PySequenceMethods sequence{};
  sequence.sq_length = Length;
  sequence.sq_item = Item;
  type_.tp_new = [](PyTypeObject* type, PyObject*, PyObject*) { return type->tp_alloc(type, 0); };
  type_.tp_dealloc = Dealloc;
  type_.tp_repr = Repr;
  type_.tp_members = members;
  type_.tp_as_sequence = &sequence;
}

// The PyRef owns the object while it is filled, so an exception on the way releases it.
PyRef TPythonDescriptionType::Create(const TQXFieldDesc& field) {
  PyRef object = PyRef::Check(type_.tp_alloc(&type_, 0));
  TDescriptionObject& self = Self(object.Get());
  self.Name = PyRef::Check(NewText(field.Name)).Release();
  self.TypeCode = field.DBType;
  self.InternalSize = NewNumber(field.Size);
  self.NullOk = PyBool_FromLong(!field.Required);
  if (HasDisplaySize(field.DataType)) self.DisplaySize = NewNumber(field.Length);
  // Here Length counts digits: a column with Length 10 and Scale 2 gets precision 10 and scale 2.
  if (field.DataType == dkBCD || field.DataType == dkFmtBCD) {
    self.Precision = NewNumber(field.Length);
    self.Scale = NewNumber(field.Scale);
  }
  return object;
}

// Casts without a check: the caller must pass a description object.
std::int32_t TPythonDescriptionType::GetTypeCode(PyObject* description) {
  return Self(description).TypeCode;
}

}  // namespace vornask
