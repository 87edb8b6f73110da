/*
 * Drives the client's side of TLS 1.3 from the ServerHello on. ProcessHandshakeMessage reads a
 * message and sets which ones may come next; AfterHandshakeMessage does the work that follows from
 * it, such as deriving secrets, changing keys or sending our own flight. The secrets move on
 * inside service_, so the steps must keep their order: key agreement, the server's flight, our
 * flight, application keys. Tickets and requests for a certificate may still arrive afterwards.
 */
#include "tls/handshake/tls13/ClientHandshake13.h"

#include <mutex>

#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/handshake/ClientCertificate.h"
#include "tls/handshake/ServerAnswers.h"

namespace vornask {
namespace {

using enum TVlHandshakeType;

constexpr std::size_t kMaxTickets = 8;

}  // namespace

void TClientHandshake13::ProcessHandshakeMessage(THandshakeMessage& message) {
  switch (message.HandshakeType) {
    case htEncryptedExtensions:
      return ProcessEncryptedExtensions(message);
    case htCertificateRequest:
      return ProcessCertificateRequest(message);
    case htCertificate:
      layer_.ProcessCertificate(message);
      return layer_.Expect({htCertificateVerify});
    case htCertificateVerify:
      layer_.ProcessCertificateVerify(message);
      return layer_.Expect({htFinished});
    case htFinished:
      return layer_.ProcessFinished(message);
    case htNewSessionTicket:
      return ProcessNewSessionTicket(message);
    default:
      return;
  }
}

void TClientHandshake13::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htServerHello) return AfterServerHello();
  if (type == htFinished) return AfterFinished();
  if (type == htCertificateRequest && !layer_.IsHandshaking()) return AnswerLaterRequest();
}

void TClientHandshake13::AfterServerHello() {
  const auto* share = layer_.Options.ServerHelloExtensions.Find<TTLSKeyShareExtension>();
  service_.DeriveHandshakeTrafficSecrets(agreement_->Agree(share->Entries.at(0).KeyExchange));
  agreement_.reset();
  layer_.ApplyKeys(false);
  layer_.ApplyKeys(true);
  layer_.Expect({htEncryptedExtensions});
}

void TClientHandshake13::ProcessEncryptedExtensions(THandshakeMessage& message) {
  TTLSHelloExtensions extensions;
  extensions.ReadExtensions(message.Reader, TExtensionPlace::EncryptedExtensions);
  AcceptServerAnswers(layer_, extensions, TExtensionPlace::EncryptedExtensions,
                      TVlSSLProtocol::spTls13);
  layer_.Options.ServerHelloExtensions.Append(std::move(extensions));
  // A resumed session is authenticated by its pre-shared key, so no certificate follows and the
  // next message is the Finished.
  if (layer_.Resumed)
    layer_.Expect({htFinished});
  else
    layer_.Expect({htCertificateRequest, htCertificate});
}

void TClientHandshake13::ProcessCertificateRequest(THandshakeMessage& message) {
  // After the handshake, the answer covers the handshake's transcript plus this request, so the
  // saved copy goes in first.
  if (!layer_.IsHandshaking()) service_.AddToTranscript(handshakeTranscript_);
  certificateRequested_ = true;
  ChooseClientCertificate(layer_, service_.ReadCertificateRequest(message));
  layer_.Expect({htCertificate});
}

void TClientHandshake13::AfterFinished() {
  // The application secrets cover the transcript up to the server's Finished, so they are derived
  // before our own messages extend it. The resumption secret covers our Finished too and has to
  // come after it.
  service_.DeriveApplicationTrafficSecrets();
  SendCertificateIfRequested();
  layer_.SendFinished();
  service_.DeriveResumptionMasterSecret();
  // Our Finished still goes out under the handshake keys, hence the change only now.
  for (const bool forWriting : {false, true}) {
    service_.UseApplicationTrafficSecret(forWriting);
    layer_.ApplyKeys(forWriting);
  }
  // Without this extension in our hello the copy stays empty, and ExpectLaterMessages then admits
  // no request.
  if (layer_.Options.ClientHelloExtensions.Find<TTLSPostHandshakeAuthExtension>()) {
    const TByteView transcript = service_.GetTranscript();
    handshakeTranscript_.assign(transcript.begin(), transcript.end());
  }
  service_.ClearSecrets();
  layer_.SetHandshaking(false);
  ExpectLaterMessages();
}

void TClientHandshake13::SendCertificateIfRequested() {
  if (!certificateRequested_) return;
  certificateRequested_ = false;
  layer_.SendCertificate();
  // An empty certificate message leaves no key whose possession could be proved, so no
  // CertificateVerify follows it.
  if (!layer_.OwnCertificates.empty()) layer_.SendCertificateVerify();
}

void TClientHandshake13::ExpectLaterMessages() {
  layer_.Expect({htNewSessionTicket, htKeyUpdate,
                 handshakeTranscript_.empty() ? htNothing : htCertificateRequest});
}

void TClientHandshake13::ProcessNewSessionTicket(THandshakeMessage& message) {
  service_.ReadNewSessionTicket(message);
  auto& tickets = layer_.SessionInfo.Tickets;
  // The new ticket already stands at the back, so a ninth one pushes out the oldest at the front.
  if (tickets.size() > kMaxTickets) tickets.erase(tickets.begin());
  ExpectLaterMessages();
}

void TClientHandshake13::AnswerLaterRequest() {
  // RFC 8446, 4.6.2: nothing else may stand between the messages of the answer.
  const std::scoped_lock lock(layer_.RecordLayer.GetWriteLock());
  SendCertificateIfRequested();
  layer_.SendFinished();
  layer_.RecordLayer.Flush();
  service_.ClearSecrets();
  ExpectLaterMessages();
}

}  // namespace vornask
