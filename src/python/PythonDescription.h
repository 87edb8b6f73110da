// The type "description": what a cursor tells of one result column, as attributes and as the
// sequence of seven items that DB-API programs unpack.
#pragma once

#include <cstdint>

#include "python/PyRef.h"
#include "python/PythonObjectType.h"

namespace vornask {

class TQXFieldDesc;

class TPythonDescriptionType final : public TPythonObjectType {
 public:
  explicit TPythonDescriptionType(const std::string& moduleName);

  PyRef Create(const TQXFieldDesc& field);

  static std::int32_t GetTypeCode(PyObject* description);
};
TPythonDescriptionType& DescriptionType();  // the module's own

}  // namespace vornask
