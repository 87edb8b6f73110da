// All versions of the handshake protocol.
#pragma once

#include "tls/handshake/HandshakeLayer.h"

namespace vornask {

std::unique_ptr<THandshakeProtocolService> CreateHandshakeProtocol(TVlSSLProtocol protocol,
                                                                   THandshakeState& state);

}  // namespace vornask
