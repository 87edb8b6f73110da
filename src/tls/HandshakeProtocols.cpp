/*
 * Creates the service for a version's own part of the handshake: TLS 1.3 has its own class, and
 * older versions are left to the factory of TTlsCustomHandshakeProtocol.
 */
#include "tls/HandshakeProtocols.h"

#include "tls/handshake/tls12/Tls12HandshakeProtocol.h"
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

namespace vornask {

std::unique_ptr<THandshakeProtocolService> CreateHandshakeProtocol(TVlSSLProtocol protocol,
                                                                   THandshakeState& state) {
  if (protocol == TVlSSLProtocol::spTls13) return std::make_unique<TTls13HandshakeProtocol>(state);
  return TTlsCustomHandshakeProtocol::Create(protocol, state);
}

}  // namespace vornask
