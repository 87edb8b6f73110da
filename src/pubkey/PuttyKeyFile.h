// The key files of PuTTY, versions 2 and 3. With a passphrase version 3 is written, since version 2
// makes guessing it cheap; without one version 2, which all its releases read.
#pragma once

#include <string_view>

#include "crypto/Secret.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadPuttyKeyFile(std::string_view text, std::string_view passphrase);
TSecretBytes WritePuttyKeyFile(const TVlKey& key, std::string_view passphrase,
                               std::string_view comment);

}  // namespace vornask
