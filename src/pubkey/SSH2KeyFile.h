// The key files of the first SSH 2 programs: public keys as RFC 4716 describes them, private ones
// in a form that was never written down, but that other programs still convert from and to.
#pragma once

#include <string_view>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadSSH2KeyFile(std::string_view text, std::string_view passphrase);
TSecretBytes WriteSSH2PublicKeyFile(const TVlKey& key, std::string_view comment);
TSecretBytes WriteSSH2PrivateKeyFile(const TVlKey& key, std::string_view passphrase,
                                     std::string_view comment);

// What stands in a private one. RSA and DSA only.
TVlKey ReadSSH2PrivateKeyBlob(TByteView blob, std::string_view passphrase);
TSecretBytes WriteSSH2PrivateKeyBlob(const TVlKey& key, std::string_view passphrase);

}  // namespace vornask
