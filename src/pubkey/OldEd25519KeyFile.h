// Ed25519 keys as storages of old versions hold them: PKCS #8 whose algorithm has parameters. RFC
// 8410 forbids them, and libcrypto refuses the file.
#pragma once

#include <optional>
#include <string_view>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

// Nothing when the file is something else, or the password is wrong.
std::optional<TVlKey> ReadOldEd25519KeyFile(TByteView file, std::string_view password);

}  // namespace vornask
