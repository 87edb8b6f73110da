// A server's handshake of TLS 1.3 after the hellos.
#pragma once

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

namespace vornask {

class TServerHandshake13 final : public TVersionHandshake {
 public:
  // The early secret must be there when the session is resumed.
  TServerHandshake13(THandshakeLayer& layer, TTls13HandshakeProtocol& service,
                     TSecretBytes sharedSecret)
      : layer_(layer), service_(service), sharedSecret_(std::move(sharedSecret)) {}

  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

 private:
  void SendFlight();
  void SendEncryptedExtensions();
  void AfterFinished();

  THandshakeLayer& layer_;
  TTls13HandshakeProtocol& service_;
  TSecretBytes sharedSecret_;
};

}  // namespace vornask
