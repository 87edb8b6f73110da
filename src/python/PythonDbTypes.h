// The DB-API type objects STRING, NUMBER and so on. Each holds the codes and names of a group of
// database types; the type code of a column belongs to a group when "in" says so.
#pragma once

#include <cstdint>
#include <span>

#include "python/PyRef.h"
#include "python/PythonObjectType.h"

namespace vornask {

class TPythonDbTypesType final : public TPythonObjectType {
 public:
  explicit TPythonDbTypesType(const std::string& moduleName);

  // A type object with the registered names of the codes. Exception "cannot find type info for
  // ...".
  PyRef CreateGroup(const char* groupName, std::span<const std::uint16_t> codes);

  // The group's dictionary from code to name; borrowed.
  static PyObject* GetValues(PyObject* group);
};
TPythonDbTypesType& DbTypesType();  // the module's own

}  // namespace vornask
