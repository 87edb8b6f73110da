// The functions of the module.
#pragma once

#include "python/PythonApi.h"

namespace vornask {

PyMethodDef* ModuleFunctions();

}  // namespace vornask
