/*
 * Answers a ClientHello with the server's whole flight and then takes in the client's. SendFlight
 * moves writing from the handshake keys to the application keys, while reading stays on the
 * handshake keys until AfterFinished, since the client's certificate and Finished still come under
 * those. Both rely on service_ holding the secrets of the step before.
 */
#include "tls/handshake/tls13/ServerHandshake13.h"

#include "tls/handshake/ServerMessages.h"

namespace vornask {

namespace {

using enum TVlHandshakeType;

}  // namespace

void TServerHandshake13::ProcessHandshakeMessage(THandshakeMessage& message) {
  switch (message.HandshakeType) {
    case htCertificate:
      layer_.ProcessCertificate(message);
      // Who shows a certificate must prove that it is his.
      return layer_.Expect({layer_.RemoteCertificate ? htCertificateVerify : htFinished});
    case htCertificateVerify:
      layer_.ProcessCertificateVerify(message);
      return layer_.Expect({htFinished});
    default:
      return layer_.ProcessFinished(message);
  }
}

void TServerHandshake13::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htClientHello) return SendFlight();
  if (type == htFinished) return AfterFinished();
}

void TServerHandshake13::SendFlight() {
  // On resumption the early secret already stems from the pre-shared key, and deriving it again
  // here would overwrite it.
  if (!layer_.Resumed) service_.DeriveEarlySecret();
  service_.DeriveHandshakeTrafficSecrets(std::exchange(sharedSecret_, {}));
  layer_.ApplyKeys(true);
  layer_.ApplyKeys(false);

  SendEncryptedExtensions();
  const bool asksForCertificate = !layer_.Resumed && layer_.Options.IsClientCertificateRequired;
  if (asksForCertificate) SendCertificateRequest(layer_);
  if (!layer_.Resumed) {
    layer_.SendCertificate();
    layer_.SendCertificateVerify();
  }
  layer_.SendFinished();
  // These secrets cover the transcript up to our Finished, so they are derived before any message
  // of the client extends it.
  service_.DeriveApplicationTrafficSecrets();
  service_.UseApplicationTrafficSecret(true);
  layer_.ApplyKeys(true);
  layer_.Expect({asksForCertificate ? htCertificate : htFinished});
}

void TServerHandshake13::SendEncryptedExtensions() {
  THandshakeMessage message(htEncryptedExtensions);
  layer_.Options.ServerHelloExtensions.WriteExtensions(
      message.Writer, TExtensionPlace::EncryptedExtensions, TVlSSLProtocol::spTls13);
  layer_.SendMessage(message);
}

void TServerHandshake13::AfterFinished() {
  // This secret also covers the client's Finished, so it could not be derived in SendFlight.
  service_.DeriveResumptionMasterSecret();
  service_.UseApplicationTrafficSecret(false);
  layer_.ApplyKeys(false);
  for (int i = CountNewSessionTickets(layer_.Options); i > 0; --i) SendNewSessionTicket(layer_);
  service_.ClearSecrets();
  layer_.SetHandshaking(false);
  layer_.Expect({htKeyUpdate});
}

}  // namespace vornask
