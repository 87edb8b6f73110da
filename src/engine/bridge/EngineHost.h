// Starts the managed runtime inside this process through the hosting library.
#pragma once

#include <string>

#include "engine/bridge/AdoNetApi.h"

namespace vornask {

// Loads `library`, has it start the runtime that `runtimeConfig` describes and returns the function
// that finds managed methods; null when any step fails, and a later call starts over. Both paths
// are absolute, and the runtime's files lie in `directory` (ending in "/"). A started runtime stays
// until the process ends; when that begins, and in a forked process, EngineStopped is set. The
// program keeps its own handlers of the signals that ask it to end.
TLoadAssemblyDelegate StartHostFxr(const std::string& library, const std::string& runtimeConfig,
                                   const std::string& directory);

}  // namespace vornask
