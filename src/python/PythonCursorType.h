// The type "cursor": checks and reads the arguments of its methods and lets TPythonCursor do the
// work. An object keeps its connection alive.
#pragma once

#include "python/PythonObjectType.h"

namespace vornask {

class TPythonCursorType final : public TPythonObjectType {
 public:
  explicit TPythonCursorType(const std::string& moduleName);
};
TPythonCursorType& CursorType();  // the module's own

}  // namespace vornask
