// The client's end of a handshake: sends the ClientHello, agrees with the ServerHello on a version,
// and hands what follows to that version's handshake.
#pragma once

#include <memory>
#include <vector>

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/HelloMessages.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/handshake/tls12/Tls12HandshakeProtocol.h"
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

namespace vornask {

class TClientHandshakeLayer final : public THandshakeLayer {
 public:
  TClientHandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options);

  void StartHandshake() override;
  void Renegotiate() override;

 protected:
  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

 private:
  struct TKeyShare {
    TVlKExNamedGroupType Group;
    std::unique_ptr<TKeyAgreement> Agreement;
  };

  void OfferSession(const TVlSessionTrust& trust);
  void OfferTicket();
  void MakeKeyShares();
  void SendClientHello();
  void WriteBinder(THandshakeMessage& message);

  void ProcessServerHello(THandshakeMessage& message);
  TVlSSLProtocol ChooseVersion(const TServerHello& hello) const;
  void AcceptCipherSuite(std::uint16_t code, TVlSSLProtocol protocol);
  void CheckDowngrade(const TServerHello& hello, TVlSSLProtocol protocol) const;
  TTls13HandshakeProtocol& UseTls13();

  void AcceptRetryRequest();
  void AcceptTls13();
  bool IsTicketAccepted() const;

  void AcceptTls12(const TServerHello& hello, TVlSSLProtocol protocol);
  void CheckRenegotiationInfo();
  void CheckExtendedMasterSecret();

  TClientHello hello_;
  std::vector<TKeyShare> keyShares_;  // those that the last hello offered
  // The session of the options, when this handshake offers it; else null.
  const TVlSSLSessionInfo* offered_ = nullptr;
  bool isRetry_ = false;  // the server sent our first hello back
  bool isRenegotiationSecure_ = false;
  std::unique_ptr<TVersionHandshake> version_;  // once it is agreed on
};

}  // namespace vornask
