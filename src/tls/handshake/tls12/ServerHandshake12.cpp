/*
 * Runs the server's side of a handshake below TLS 1.3 from the ClientHello on.
 * ProcessHandshakeMessage reads what the client sends, and AfterHandshakeMessage sends the
 * answers. In a full handshake SendFlight goes out first and our Finished last; a resumed one
 * turns this round. The premaster secret waits in preMasterSecret_ between the two steps of
 * ClientKeyExchange.
 */
#include "tls/handshake/tls12/ServerHandshake12.h"

#include <utility>

#include "tls/extensions/ResumptionExtensions.h"
#include "tls/handshake/ServerMessages.h"
#include "tls/handshake/tls12/KeyExchangeMessages.h"

namespace vornask {

namespace {

using enum TVlHandshakeType;

}  // namespace

void TServerHandshake12::ProcessHandshakeMessage(THandshakeMessage& message) {
  switch (message.HandshakeType) {
    case htCertificate:
      layer_.ProcessCertificate(message);
      return layer_.Expect({htClientKeyExchange});
    case htClientKeyExchange:
      return ProcessClientKeyExchange(message);
    case htCertificateVerify:
      layer_.ProcessCertificateVerify(message);
      return layer_.Expect({htChangeCipherSpec});
    default:
      return layer_.ProcessFinished(message);
  }
}

void TServerHandshake12::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htClientHello) return SendFlight();
  if (type == htClientKeyExchange) return AfterClientKeyExchange();
  if (type == htFinished) return AfterFinished();
}

void TServerHandshake12::SendFlight() {
  if (layer_.Resumed) {
    SendTicketAndFinished();
    return layer_.Expect({htChangeCipherSpec});
  }
  layer_.SendCertificate();
  // Without a group the suite uses plain RSA, and the client encrypts to our certificate's key.
  if (group_) SendServerKeyExchange();
  const bool asksForCertificate = layer_.Options.IsClientCertificateRequired;
  if (asksForCertificate) SendCertificateRequest(layer_);
  THandshakeMessage done(htServerHelloDone);
  layer_.SendMessage(done);
  // A client that was asked must send a Certificate message, though its list may be empty.
  layer_.Expect({asksForCertificate ? htCertificate : htClientKeyExchange});
}

void TServerHandshake12::SendServerKeyExchange() {
  agreement_ = TKeyAgreement::Create(*group_);
  THandshakeMessage message(htServerKeyExchange);
  // Written apart from the message, because the signature covers just these bytes and follows
  // them.
  TByteWriter parameters;
  WriteServerKeyExchange(parameters, *group_, *agreement_);
  message.Writer.WriteBytes(parameters.Bytes);
  service_.SignServerKeyExchange(message, parameters.Bytes, layer_.OwnCertificates.at(0)->GetKey());
  layer_.SendMessage(message);
}

void TServerHandshake12::ProcessClientKeyExchange(THandshakeMessage& message) {
  TByteReader& reader = message.Reader;
  // Set only if we sent a ServerKeyExchange, so it tells the two forms of the message apart.
  if (agreement_) {
    preMasterSecret_ = ReadClientKeyExchange(reader, layer_.GetSuite(), *agreement_);
    return;
  }
  // SSL 3.0 leaves out the length.
  const std::size_t size = service_.GetProtocol() == TVlSSLProtocol::spSsl3
                               ? reader.Rest().size()
                               : reader.Read<std::uint16_t>();
  // The version goes along because the client puts it in the first two bytes of the secret.
  preMasterSecret_ = layer_.OwnCertificates.at(0)->GetKey().DecryptPreMaster(reader.ReadBytes(size),
                                                                             clientVersion_);
}

void TServerHandshake12::AfterClientKeyExchange() {
  // Not done while the message is read: an extended master secret needs a transcript that includes
  // ClientKeyExchange. The exchange leaves the member empty, and the agreement serves one
  // handshake only.
  service_.MakeMasterSecret(std::exchange(preMasterSecret_, {}));
  agreement_.reset();
  // Who shows a certificate must prove that it is his.
  layer_.Expect({layer_.RemoteCertificate ? htCertificateVerify : htChangeCipherSpec});
}

void TServerHandshake12::SendTicketAndFinished() {
  // The ticket is promised in the ServerHello and must come before ChangeCipherSpec.
  if (layer_.Options.ServerHelloExtensions.Find<TTLSSessionTicketExtension>())
    SendNewSessionTicket(layer_);
  layer_.SendChangeCipherSpec();
  layer_.ApplyKeys(true);
  layer_.SendFinished();
}

void TServerHandshake12::AfterFinished() {
  // When resumed, ours went out in SendFlight. The secrets must last until it is sent.
  if (!layer_.Resumed) SendTicketAndFinished();
  service_.ClearSecrets();
  layer_.SetHandshaking(false);
  layer_.Expect({htClientHello});
}

}  // namespace vornask
