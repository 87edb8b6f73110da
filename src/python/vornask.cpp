// The module's entry, and the only thing that the library exports.
#include "python/PythonDynamics.h"

VORNASK_MODULE_INIT PyInit_vornask() {
  return vornask::CreatePythonModule(vornask::CreateDynamicsModuleType);
}
