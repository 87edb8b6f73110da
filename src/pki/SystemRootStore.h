// The certificates that the system trusts.
#pragma once

#include "pki/VlStorage.h"

namespace vornask {

// Read-only, and the same for all.
TVlStorage& SystemRootStore();

}  // namespace vornask
