// The type "binary", the module's holder of binary data. An object holds a bytes object, or nothing
// while it was made without its constructor.
#pragma once

#include <cstdint>
#include <span>

#include "python/PyRef.h"
#include "python/PythonObjectType.h"

namespace vornask {

class TPythonBinaryType final : public TPythonObjectType {
 public:
  explicit TPythonBinaryType(const std::string& moduleName);

  PyObject* Create(std::span<const std::uint8_t> bytes);  // null with the Python error set

  // What the object holds; valid until its value is replaced.
  static std::span<const std::uint8_t> GetData(PyObject* binary);
};
TPythonBinaryType& BinaryType();  // the module's own

// The contents of a bytes object.
std::span<const std::uint8_t> BytesView(PyObject* bytes);

}  // namespace vornask
