// The envelope of stored users and old keys: magic, Base64, digest, cipher.
#pragma once

#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

TSecretBytes ReadStoredRecord(TByteView file, TVlSymmetricAlgorithm cipher,
                              std::string_view password);
TBytes WriteStoredRecord(TByteView payload, TVlSymmetricAlgorithm cipher,
                         std::string_view password);

}  // namespace vornask
