// Algorithms that stored data and old peers still use, though libcrypto has moved them to a
// provider that may not be installed. Its old functions have them everywhere.
#pragma once

#include <memory>

#include "crypto/HashAlgorithm.h"

namespace vornask {

std::unique_ptr<THashAlgorithm> CreateMd4();

}  // namespace vornask
