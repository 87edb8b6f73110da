// A client's handshake after the hellos, from SSL 3.0 to TLS 1.2.
#pragma once

#include <cstdint>
#include <memory>

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/handshake/tls12/Tls12HandshakeProtocol.h"

namespace vornask {

class TClientHandshake12 final : public TVersionHandshake {
 public:
  // `offeredVersion` stood in our ClientHello.
  TClientHandshake12(THandshakeLayer& layer, TTlsCustomHandshakeProtocol& service,
                     std::uint16_t offeredVersion)
      : layer_(layer), service_(service), offeredVersion_(offeredVersion) {}

  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

 private:
  TKeyExchange GetKeyExchange() const { return layer_.GetSuite().KeyExchange; }
  void AfterServerHello();
  // `orElse` may come before it; htNothing for no other.
  void ExpectKeyExchange(TVlHandshakeType orElse = TVlHandshakeType::htNothing);
  void ProcessCertificate(THandshakeMessage& message);
  void ProcessServerKeyExchange(THandshakeMessage& message);
  void SendFlight();
  void SendClientKeyExchange();
  TSecretBytes WriteEncryptedPreMaster(TByteWriter& writer) const;
  void SendChangeCipherSpecAndFinished();
  void ExpectServerFinished();
  void AfterFinished();

  THandshakeLayer& layer_;
  TTlsCustomHandshakeProtocol& service_;
  std::uint16_t offeredVersion_;
  std::unique_ptr<TKeyAgreement> agreement_;  // for the suites that have one
  TBytes serverValue_;
  bool certificateRequested_ = false;
};

}  // namespace vornask
