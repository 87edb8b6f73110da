// Argon2 of RFC 9106, version 1.3: keys out of passwords, at a price in time and memory that
// whoever tries many passwords pays for each.
#pragma once

#include <cstddef>
#include <cstdint>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

enum class TArgon2Type : std::uint8_t { Argon2d, Argon2i, Argon2id };

struct TArgon2Costs {
  std::uint32_t Memory = 0;  // in KiB, at least 8 for each lane
  std::uint32_t Passes = 0;  // over that memory
  std::uint32_t Lanes = 1;   // a lane is work for a thread; here one does them all

  bool AreValid() const;
};

// Takes as long as the costs say: those from outside need a limit before. seInvalidInputArgs for
// invalid costs and a size below 4. Most callers have neither `secret` nor `data`.
TSecretBytes DeriveKeyWithArgon2(TArgon2Type type, TByteView password, TByteView salt,
                                 const TArgon2Costs& costs, std::size_t size, TByteView secret = {},
                                 TByteView data = {});

}  // namespace vornask
