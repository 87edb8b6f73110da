// In DER; for the listener of the sign-in, and for tests.
#pragma once

#include <chrono>
#include <string_view>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TBytes MakeSelfSignedCertificate(const TVlKey& key, std::string_view hostName,
                                 std::chrono::sys_seconds notBefore,
                                 std::chrono::sys_seconds notAfter);

}  // namespace vornask
