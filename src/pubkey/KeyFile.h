// The key files that libcrypto reads: PEM and DER of PKCS #1, PKCS #8 (plain and encrypted), SEC 1
// and the subjectPublicKeyInfo.
#pragma once

#include <string_view>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadKeyFile(TByteView file, std::string_view password);

}  // namespace vornask
