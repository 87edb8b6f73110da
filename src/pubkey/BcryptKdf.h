// The key derivation of OpenSSH's private key files: PBKDF2 over bcrypt, slow on purpose.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

TSecretBytes DeriveKeyWithBcrypt(std::string_view password, TByteView salt, std::uint32_t rounds,
                                 std::size_t size);

}  // namespace vornask
