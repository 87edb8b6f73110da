// The key files of PuTTY: versions 2 and 3 are read, version 2 is written, which all its releases
// read. Encrypted ones of version 3 need Argon2 and are refused.
#pragma once

#include <string_view>

#include "crypto/Secret.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadPuttyKeyFile(std::string_view text, std::string_view passphrase);
TSecretBytes WritePuttyKeyFile(const TVlKey& key, std::string_view passphrase,
                               std::string_view comment);

}  // namespace vornask
