// Certificates that are their own issuer: for the listener of the sign-in, and for tests.
#pragma once

#include <chrono>
#include <string>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

// In DER, for a server of that name or address; it can't issue others. The key signs it and must be
// RSA or one that makes ECDSA or Ed25519 signatures.
TBytes MakeSelfSignedCertificate(const TVlKey& key, const std::string& hostName,
                                 std::chrono::sys_seconds notBefore,
                                 std::chrono::sys_seconds notAfter);

}  // namespace vornask
