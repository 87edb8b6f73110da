// Algorithms that stored data and old peers still use, though libcrypto has moved them to a
// provider that may not be installed. Its old functions have them everywhere.
#pragma once

#include <memory>

#include "crypto/BlockCipher.h"
#include "crypto/HashAlgorithm.h"
#include "crypto/SymmetricAlgorithm.h"

namespace vornask {

std::unique_ptr<THashAlgorithm> CreateMd4();
std::unique_ptr<TSymmetricAlgorithm> CreateRC4(TByteView key);

std::unique_ptr<TBlockCipher> CreateBlowfish(TByteView key);
std::unique_ptr<TBlockCipher> CreateCast128(TByteView key);
std::unique_ptr<TBlockCipher> CreateRC2(TByteView key);  // as strong as the key is long

}  // namespace vornask
