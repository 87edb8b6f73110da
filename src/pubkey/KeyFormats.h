// Which format a key file has, and which ones a key can be written in.
#pragma once

#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadKeyOfAnyFormat(TByteView file, std::string_view password,
                          TVlSymmetricAlgorithm recordCipher);
TSecretBytes WritePublicKey(const TVlKey& key, TVlKeyFormat format, std::string_view comment);
TSecretBytes WritePrivateKey(const TVlKey& key, TVlKeyFormat format, std::string_view password,
                             TVlSymmetricAlgorithm cipher, std::string_view comment);

}  // namespace vornask
