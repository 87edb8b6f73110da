// The key files of OpenSSH: a public key is one line, as in authorized_keys, a private one a block
// of its own form.
#pragma once

#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadOpenSSHPublicKey(std::string_view text);
TSecretBytes WriteOpenSSHPublicKey(const TVlKey& key, std::string_view comment);

TVlKey ReadOpenSSHPrivateKey(std::string_view text, std::string_view passphrase);
// The cipher counts when there is a passphrase.
TSecretBytes WriteOpenSSHPrivateKey(const TVlKey& key, std::string_view passphrase,
                                    TVlSymmetricAlgorithm cipher, std::string_view comment);

}  // namespace vornask
