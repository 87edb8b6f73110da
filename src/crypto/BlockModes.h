// ECB, CBC and CTR over any block cipher.
#pragma once

#include <memory>

#include "crypto/BlockCipher.h"
#include "crypto/SymmetricAlgorithm.h"

namespace vornask {

std::unique_ptr<TSymmetricAlgorithm> ApplyMode(TCipherMode mode,
                                               std::unique_ptr<TBlockCipher> cipher, TByteView iv);

}  // namespace vornask
