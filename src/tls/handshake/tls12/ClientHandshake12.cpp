/*
 * Runs the client's side of a handshake below TLS 1.3 once the hellos are through.
 * ProcessHandshakeMessage reads a message and mostly names what may follow, while
 * AfterHandshakeMessage sends what it calls for. In a full handshake ServerHelloDone sets off
 * SendFlight; a resumed one goes straight to the server's ChangeCipherSpec and answers its
 * Finished. The members agreement_ and serverValue_ carry the key exchange over to
 * SendClientKeyExchange.
 */
#include "tls/handshake/tls12/ClientHandshake12.h"

#include <algorithm>

#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/handshake/ClientCertificate.h"
#include "tls/handshake/tls12/KeyExchangeMessages.h"

namespace vornask {
namespace {

using enum TVlAlertDescription;
using enum TVlHandshakeType;

// Whether the server shows a key of the kind that the suite names.
bool FitsSuite(const TVlKey& key, TKeyExchange keyExchange) {
  // Every other exchange counts as RSA. An anonymous one doesn't get here, as it has no
  // Certificate message.
  const bool wantsEC = keyExchange == TKeyExchange::kxECDHE_ECDSA;
  return key.GetAlgorithm() ==
         (wantsEC ? TVlAsymmetricAlgorithm::aaEC : TVlAsymmetricAlgorithm::aaRSA);
}

}  // namespace

void TClientHandshake12::ProcessHandshakeMessage(THandshakeMessage& message) {
  switch (message.HandshakeType) {
    case htCertificate:
      return ProcessCertificate(message);
    case htCertificateStatus:  // asked for, but not used: lists say what was revoked
      message.Reader.ReadBytes(message.Reader.Rest().size());
      return ExpectKeyExchange();
    case htServerKeyExchange:
      return ProcessServerKeyExchange(message);
    case htCertificateRequest:
      // SendFlight then sends a Certificate message even if no certificate was found for it.
      certificateRequested_ = true;
      ChooseClientCertificate(layer_, service_.ReadCertificateRequest(message));
      return layer_.Expect({htServerHelloDone});
    case htNewSessionTicket:
      service_.ReadNewSessionTicket(message);
      return layer_.Expect({htChangeCipherSpec});
    case htFinished:
      return layer_.ProcessFinished(message);
    default:  // ServerHelloDone has no body
      return;
  }
}

void TClientHandshake12::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htServerHello) return AfterServerHello();
  if (type == htServerHelloDone) return SendFlight();
  if (type == htFinished) return AfterFinished();
}

void TClientHandshake12::AfterServerHello() {
  if (layer_.Resumed) return ExpectServerFinished();
  if (GetKeyExchange() == TKeyExchange::kxDHAnon) return layer_.Expect({htServerKeyExchange});
  layer_.Expect({htCertificate});
}

void TClientHandshake12::ProcessCertificate(THandshakeMessage& message) {
  // Taken before the layer puts the new one in its place; null in a first handshake, which skips
  // the comparison.
  const TCertificatePtr previous = layer_.RemoteCertificate;
  layer_.ProcessCertificate(message);
  // In a renegotiation: whoever was checked before must still be there.
  if (previous &&
      !std::ranges::equal(previous->GetRawData(), layer_.RemoteCertificate->GetRawData()))
    SendAlert(adBadCertificate, TVlErrorCode::seRenegotiationDenied);
  if (!FitsSuite(layer_.RemoteCertificate->GetKey(), GetKeyExchange()))
    SendAlert(adUnsupportedCertificate, TVlErrorCode::seInvalidPublicKeyAlgorithm);
  // A server that confirmed the extension may still leave the status out, so it is only one of the
  // choices.
  const bool hasStatus =
      layer_.Options.ServerHelloExtensions.Find<TTLSCertificateStatusRequestExtension>() != nullptr;
  ExpectKeyExchange(hasStatus ? htCertificateStatus : htNothing);
}

void TClientHandshake12::ExpectKeyExchange(TVlHandshakeType orElse) {
  // With plain RSA there is no ServerKeyExchange: we encrypt to the key of the certificate.
  if (GetKeyExchange() == TKeyExchange::kxRSA)
    layer_.Expect({htCertificateRequest, htServerHelloDone, orElse});
  else
    layer_.Expect({htServerKeyExchange, orElse});
}

void TClientHandshake12::ProcessServerKeyExchange(THandshakeMessage& message) {
  const TVlSecurityOptions& options = layer_.Options;
  auto exchange =
      TServerKeyExchange::Read(message.Reader, layer_.GetSuite(),
                               options.ClientHelloExtensions.Find<TTLSSupportedGroupsExtension>(),
                               options.DHPrivateKeyLength);
  agreement_ = std::move(exchange.Agreement);
  // Copied, because ServerValue points into this message and is needed only after later ones.
  serverValue_.assign(exchange.ServerValue.begin(), exchange.ServerValue.end());
  if (GetKeyExchange() == TKeyExchange::kxDHAnon) return layer_.Expect({htServerHelloDone});
  // The signature stands right behind the parameters, where Read has left the reader.
  service_.VerifyServerKeyExchange(message, exchange.Parameters,
                                   layer_.RemoteCertificate->GetKey());
  layer_.Expect({htCertificateRequest, htServerHelloDone});
}

void TClientHandshake12::SendFlight() {
  if (certificateRequested_) layer_.SendCertificate();
  SendClientKeyExchange();
  // After an empty certificate list there is no key to prove.
  if (certificateRequested_ && !layer_.OwnCertificates.empty()) layer_.SendCertificateVerify();
  SendChangeCipherSpecAndFinished();
  ExpectServerFinished();
}

void TClientHandshake12::SendClientKeyExchange() {
  THandshakeMessage message(htClientKeyExchange);
  const TSecretBytes preMaster =
      agreement_
          ? WriteClientKeyExchange(message.Writer, layer_.GetSuite(), *agreement_, serverValue_)
          : WriteEncryptedPreMaster(message.Writer);
  // Sent before the master secret is made: the extended one hashes the transcript including this
  // message.
  layer_.SendMessage(message);
  service_.MakeMasterSecret(preMaster);
}

// RFC 5246, 7.4.7.1. The version is the one of our hello, so that nobody can lower it unnoticed.
TSecretBytes TClientHandshake12::WriteEncryptedPreMaster(TByteWriter& writer) const {
  TSecretBytes secret(48);
  TVlRandom::Random(secret);
  // The version goes in high byte first, so 0x0303 gives 3 and 3; the other 46 bytes stay random.
  secret[0] = static_cast<std::uint8_t>(offeredVersion_ >> 8);
  secret[1] = static_cast<std::uint8_t>(offeredVersion_);
  const TBytes encrypted =
      layer_.RemoteCertificate->GetKey().Encrypt(secret, TVlPaddingMode::pmPKCS1);
  // SSL 3.0 has no length here: a 2048-bit key gives 256 bytes, and 258 in TLS.
  if (service_.GetProtocol() == TVlSSLProtocol::spSsl3)
    writer.WriteBytes(encrypted);
  else
    writer.WriteVector(2, [&] { writer.WriteBytes(encrypted); });
  return secret;
}

void TClientHandshake12::SendChangeCipherSpecAndFinished() {
  layer_.SendChangeCipherSpec();
  // The new keys must be in use before Finished, the first message that they protect.
  layer_.ApplyKeys(true);
  layer_.SendFinished();
}

void TClientHandshake12::ExpectServerFinished() {
  const bool hasTicket =
      layer_.Options.ServerHelloExtensions.Find<TTLSSessionTicketExtension>() != nullptr;
  layer_.Expect({htChangeCipherSpec, hasTicket ? htNewSessionTicket : htNothing});
}

void TClientHandshake12::AfterFinished() {
  // In a full handshake our Finished went out with SendFlight. The secrets are cleared only after
  // this one, which is computed from them.
  if (layer_.Resumed) SendChangeCipherSpecAndFinished();
  service_.ClearSecrets();
  layer_.SetHandshaking(false);
  layer_.Expect({htHelloRequest});
}

}  // namespace vornask
