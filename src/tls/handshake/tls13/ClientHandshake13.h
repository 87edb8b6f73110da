// A client's handshake of TLS 1.3 after the hellos, and what a server may send later.
#pragma once

#include <memory>

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

namespace vornask {

class TClientHandshake13 final : public TVersionHandshake {
 public:
  // `agreement` is our half in the group that the server answered.
  TClientHandshake13(THandshakeLayer& layer, TTls13HandshakeProtocol& service,
                     std::unique_ptr<TKeyAgreement> agreement)
      : layer_(layer), service_(service), agreement_(std::move(agreement)) {}

  void ProcessHandshakeMessage(THandshakeMessage& message) override;
  void AfterHandshakeMessage(TVlHandshakeType type) override;

 private:
  void AfterServerHello();
  void ProcessEncryptedExtensions(THandshakeMessage& message);
  void ProcessCertificateRequest(THandshakeMessage& message);
  void ProcessNewSessionTicket(THandshakeMessage& message);
  void AfterFinished();
  void SendCertificateIfRequested();
  void AnswerLaterRequest();
  void ExpectLaterMessages();

  THandshakeLayer& layer_;
  TTls13HandshakeProtocol& service_;
  std::unique_ptr<TKeyAgreement> agreement_;
  bool certificateRequested_ = false;
  TSecretBytes handshakeTranscript_;  // each later request for a certificate goes on from here
};

}  // namespace vornask
