// Loads libcrypto when it is needed: only signing in does, and loading it takes longer than all
// else that an import has to do beside starting the engine.
#pragma once

namespace vornask {

// Before anything of the secure library is used. Exception when the library is missing.
void LoadLibCrypto();

}  // namespace vornask
