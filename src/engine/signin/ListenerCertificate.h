// The certificate that the listener shows to browsers that come over HTTPS.
#pragma once

#include "pki/VlStorage.h"

namespace vornask {

inline constexpr const char* kListenerCertificate = "HTTPS";  // its name in the storage

// For localhost, with its key. Both are made at the first call and never leave the process's
// memory; they stay the same after that, so that a user has to accept the certificate only once.
TVlStorage& ListenerCertificate();

}  // namespace vornask
