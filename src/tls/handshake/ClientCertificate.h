// Which certificate a client shows when a server asks for one.
#pragma once

#include "tls/handshake/HandshakeLayer.h"

namespace vornask {

// Lets the owner fill `layer.OwnCertificates`; they stay empty when no certificate would do.
// From then on the session belongs to whom they name.
void ChooseClientCertificate(THandshakeLayer& layer, const TCertificateRequest& request);

}  // namespace vornask
