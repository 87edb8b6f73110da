// A server's handshake after the hellos, from SSL 3.0 to TLS 1.2.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/handshake/tls12/Tls12HandshakeProtocol.h"

namespace vornask {

class TServerHandshake12 final : public TVersionHandshake {
 public:
  // `group` is for the suites that exchange keys in one. `clientVersion` stood in the ClientHello.
  // A resumed session has its master secret already.
  TServerHandshake12(THandshakeLayer& layer, TTlsCustomHandshakeProtocol& service,
                     std::optional<TVlKExNamedGroupType> group, std::uint16_t clientVersion)
      : layer_(layer), service_(service), group_(group), clientVersion_(clientVersion) {}

  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

 private:
  void SendFlight();
  void SendServerKeyExchange();
  void ProcessClientKeyExchange(THandshakeMessage& message);
  void AfterClientKeyExchange();
  void SendTicketAndFinished();
  void AfterFinished();

  THandshakeLayer& layer_;
  TTlsCustomHandshakeProtocol& service_;
  const std::optional<TVlKExNamedGroupType> group_;
  const std::uint16_t clientVersion_;
  std::unique_ptr<TKeyAgreement> agreement_;
  TSecretBytes preMasterSecret_;
};

}  // namespace vornask
