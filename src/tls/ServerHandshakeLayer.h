// The server's end of a handshake: reads the ClientHello, chooses, and answers with its own hello.
// What follows is the affair of the version.
#pragma once

#include <memory>
#include <optional>

#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/HelloMessages.h"

namespace vornask {

class TServerHandshakeLayer final : public THandshakeLayer {
 public:
  TServerHandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options);

  void StartHandshake() override {}  // the client does
  void Renegotiate() override;       // asks the client for a new hello

 private:
  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

  void ProcessClientHello(THandshakeMessage& message);
  void RefuseRenegotiation();
  void ChooseProtocol();
  void PrepareOwnCertificates();
  void AnswerExtensions();
  void AnswerRecordSizes();
  void AnswerRenegotiationInfo();
  void AnswerExtendedMasterSecret();

  // The suite, and whether an earlier session is resumed. `message` is the whole hello.
  void ChooseSession12();
  bool IsResumable(const std::optional<TVlSSLSessionInfo>& session) const;
  bool TryResume12();
  void ChooseSession13(TByteView message);
  bool TryResume13(TByteView message);

  void SendHelloRetryRequest();
  void AnswerClientHello();
  THelloRandom MakeRandom() const;
  void SendServerHello(TExtensionPlace place, const THelloRandom& random);

  TTLSHelloExtensions ownAnswers_;  // with which the answers to each hello begin
  TClientHello hello_;
  bool isIgnored_ = false;  // a hello that nobody asked for
  std::atomic<bool> isHelloRequested_ = false;
  bool isProtocolFixed_ = false;  // after the first ServerHello
  bool isRenegotiationSecure_ = false;
  std::optional<TVlKExNamedGroupType> retryGroup_;  // for which a HelloRetryRequest asked
  TTLSKeyShareExtension::TEntry keyShare_{};        // the client's, in TLS 1.3
  std::unique_ptr<TVersionHandshake> versionHandshake_;
};

}  // namespace vornask
