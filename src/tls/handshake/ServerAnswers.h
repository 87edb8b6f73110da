// The extensions with which a server answers a client's hello.
#pragma once

#include "tls/handshake/HandshakeLayer.h"

namespace vornask {

// Refuses answers without a question, and those that stand in the wrong message; then does what
// they say about the length of records. `protocol` is the version that the server chose.
void AcceptServerAnswers(THandshakeLayer& layer, const TTLSHelloExtensions& answers,
                         TExtensionPlace place, TVlSSLProtocol protocol);

}  // namespace vornask
