// Keys out of passwords and out of other secrets.
#pragma once

#include <cstddef>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

// HKDF of RFC 5869, in its two steps: an even key out of any secret, and any number of keys out of
// that, each for its `info`.
TSecretBytes ExtractKey(TVlHashAlgorithm hash, TByteView salt, TByteView secret);
TSecretBytes ExpandKey(TVlHashAlgorithm hash, TByteView key, TByteView info, std::size_t size);

// PBKDF2 of RFC 8018 with HMAC over `hash`.
TSecretBytes DeriveKeyFromPassword(TVlHashAlgorithm hash, TByteView password, TByteView salt,
                                   std::uint64_t iterations, std::size_t size);

}  // namespace vornask
