// The module's layer for Dynamics 365.
#pragma once

#include <memory>

#include "python/PythonModuleType.h"

namespace vornask {

std::unique_ptr<TPythonModuleType> CreateDynamicsModuleType();

}  // namespace vornask
