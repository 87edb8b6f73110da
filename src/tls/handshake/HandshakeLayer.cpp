/*
 * Cuts handshake records into messages and takes each along a fixed path: the check against the
 * expected set, the derived layer's handler, the transcript, then the derived layer's next step.
 * What depends on the version goes to service_, which SetProtocol swaps while the transcript moves
 * along. SendMessage is the way out: it adds to the same transcript and queues in the record
 * layer. Handlers must name the next messages through Expect, because a handled message other than
 * a key update leaves the set empty.
 */
#include "tls/handshake/HandshakeLayer.h"

#include <mutex>
#include <utility>

#include "tls/handshake/RemoteCertificate.h"

namespace vornask {

namespace {

using enum TVlAlertDescription;
using enum TVlHandshakeType;

// Longer than any honest certificate chain, and little enough to keep for somebody unknown.
constexpr std::size_t kMaxMessageSize = 256 * 1024;

// The 33rd since the last SetHandshaking is no longer skipped but has to pass the check of
// expected messages.
constexpr int kMaxIgnoredRequests = 32;

constexpr std::uint8_t kChangeCipherSpec = 1;

// Judges a message by its header, before its body is collected. One type byte and three length
// bytes are needed; with fewer it waits for more. A length of 04 00 00 (262144) still passes, 04
// 00 01 doesn't.
void CheckMessageSize(TByteView begun) {
  if (begun.size() < 4) return;
  TByteReader header(begun.subspan(1), RaiseInvalidMessage);
  if (header.Read<std::uint32_t, 3>() > kMaxMessageSize)
    SendAlert(adDecodeError, TVlErrorCode::seInvalidMessageLength);
}

}  // namespace

THandshakeLayer::THandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options,
                                 THandshakeProtocolFactory createService)
    : Options(options),
      RecordLayer(recordLayer),
      createService_(createService),
      service_(createService(TVlSSLVersionHelper::LowestProtocol(options.Protocols), *this)) {
  // The service was created before this line, so its constructor still finds IsServer false in the
  // state.
  IsServer = options.IsServer;
  RecordLayer.SetProtocol(GetProtocol());
}

void THandshakeLayer::SetProtocol(TVlSSLProtocol protocol) {
  // Set even when the service stays the same, since the constructor leaves it alone.
  SessionInfo.Protocol = protocol;
  if (protocol == GetProtocol()) return;
  auto service = createService_(protocol, *this);
  // The old service must still be alive here, as it hands over its transcript and secret.
  // References from GetService end with the next line.
  service->ContinueFrom(*service_);
  service_ = std::move(service);
  RecordLayer.SetProtocol(protocol);
}

void THandshakeLayer::Expect(std::initializer_list<TVlHandshakeType> messages) {
  expected_.reset();
  for (const TVlHandshakeType message : messages) expected_.set(WireCode(message));
  // Stands for no message here, but for all that are unknown when they arrive.
  expected_.reset(WireCode(htNothing));
}

void THandshakeLayer::SetHandshaking(bool value) {
  // A writer finishes what it began under the keys so far.
  const std::scoped_lock lock(RecordLayer.GetWriteLock());
  ignoredRequests_ = 0;
  // Stays true once a handshake has ended, also while a renegotiation runs.
  hasFinished_ = hasFinished_ || !value;
  handshaking_ = value;
}

bool THandshakeLayer::IsDataAllowed() const {
  // Turns false when the ServerHello arrives, because ProcessMessage empties the set before
  // handling it.
  return !handshaking_ || (hasFinished_ && expected_[WireCode(htServerHello)]);
}

void THandshakeLayer::ProcessHandshakeRecord(TByteView text) {
  if (text.empty()) RaiseInvalidMessage();
  // Whole messages are read where they lie, the others where they are joined. There they stay until
  // they are whole: copying them for each record would let many tiny ones keep us busy.
  const bool isJoined = !pending_.empty();
  if (isJoined) {
    pending_.insert(pending_.end(), text.begin(), text.end());
    // From here text points into pending_, so pending_ mustn't change until the loop is done.
    text = pending_;
  }
  while (auto message = THandshakeMessage::TryRead(text)) {
    // Moved on before the message is handled, so that the check of changed keys sees only what
    // follows it.
    text = text.subspan(message->GetBytes().size());
    ProcessMessage(*message);
    // RFC 8446, 5.1: no message may lie across a change of keys.
    if (std::exchange(remoteKeysChanged_, false) && !text.empty())
      SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
  }
  CheckMessageSize(text);
  // Keeps the unread rest. With 5 bytes pending and 10 new ones, a message of 12 leaves 3, which
  // are copied out before they replace pending_. If nothing was taken from joined bytes, they
  // already lie where they should.
  if (!isJoined || text.size() < pending_.size()) pending_ = TBytes(text.begin(), text.end());
}

void THandshakeLayer::ProcessMessage(THandshakeMessage& message) {
  const TVlHandshakeType type = message.HandshakeType;
  // RFC 5246, 7.4.1.1: ignored by a client that is negotiating already.
  if (type == htHelloRequest && !IsServer && handshaking_ &&
      GetProtocol() != TVlSSLProtocol::spTls13 && ++ignoredRequests_ <= kMaxIgnoredRequests)
    return message.Reader.ExpectEnd();

  if (!expected_[WireCode(type)])
    SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
  // Leaves before the set is emptied and before the transcript, for a key update belongs to no
  // handshake.
  if (type == htKeyUpdate) return ProcessKeyUpdate(message);
  // Emptied before the handler runs; done later, it would wipe out what the handler names through
  // Expect.
  expected_.reset();
  ProcessHandshakeMessage(message);
  message.Reader.ExpectEnd();
  // Only after handling, since Finished and CertificateVerify are checked over the transcript
  // without themselves.
  if (IsInTranscript(type)) service_->AddToTranscript(message.GetBytes());
  AfterHandshakeMessage(type);
}

// Below TLS 1.3 a ticket comes before the server's Finished and is covered by it; in TLS 1.3 it
// follows the handshake.
bool THandshakeLayer::IsInTranscript(TVlHandshakeType type) const {
  return type != htHelloRequest &&
         (type != htNewSessionTicket || GetProtocol() != TVlSSLProtocol::spTls13);
}

void THandshakeLayer::ProcessChangeCipherSpec(TByteView text) {
  if (text.size() != 1 || text[0] != kChangeCipherSpec) RaiseInvalidMessage();
  // In TLS 1.3 it means nothing, but is known as a part of handshakes (RFC 8446, D.4).
  const bool isKnown = GetProtocol() == TVlSSLProtocol::spTls13
                           ? IsHandshaking()
                           : expected_[WireCode(htChangeCipherSpec)] && pending_.empty();
  if (!isKnown) SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
  if (GetProtocol() == TVlSSLProtocol::spTls13) return;
  ApplyKeys(false);
  // ApplyKeys has set this, but the record stands alone and pending_ was empty. Left set, it would
  // make the loop refuse a message that shares a record with the next one handled.
  remoteKeysChanged_ = false;
  Expect({htFinished});
}

void THandshakeLayer::ProcessKeyUpdate(THandshakeMessage& message) {
  const auto request = message.Reader.Read<std::uint8_t>();
  message.Reader.ExpectEnd();
  if (request > WireCode(TVlKeyUpdateRequest::kurUpdateRequested))
    SendAlert(adIllegalParameter, TVlErrorCode::seInvalidMessage);
  // The secret moves on first, since the new keys are derived from it. ApplyKeys then marks the
  // change, so bytes behind the key update in the same record are refused.
  service_->UpdateTrafficSecret(false);
  ApplyKeys(false);
  // Answered before our next data: reading doesn't wait for a writer that is stuck.
  if (request == WireCode(TVlKeyUpdateRequest::kurUpdateRequested)) keyUpdateRequested_ = true;
}

void THandshakeLayer::SendKeyUpdate(TVlKeyUpdateRequest request) {
  // Cleared first: a request that arrives while this one is being answered sets it again and isn't
  // lost.
  keyUpdateRequested_ = false;
  THandshakeMessage message(htKeyUpdate);
  message.Writer.Write(WireCode(request));
  // Queued before the keys change, because the peer reads this message under the old ones.
  SendMessageOutsideTranscript(message);
  service_->UpdateTrafficSecret(true);
  ApplyKeys(true);
}

void THandshakeLayer::SendMessage(THandshakeMessage& message) {
  service_->AddToTranscript(message.GetBytes());
  SendMessageOutsideTranscript(message);
}

void THandshakeLayer::SendMessageOutsideTranscript(THandshakeMessage& message) {
  RecordLayer.Queue(TVlContentType::ctHandshake, message.GetBytes());
}

void THandshakeLayer::SendChangeCipherSpec() {
  RecordLayer.Queue(TVlContentType::ctChangeCipherSpec, std::span(&kChangeCipherSpec, 1));
}

void THandshakeLayer::SendCertificate() {
  std::vector<TByteView> chain;
  // Without certificates the chain is empty and the message is still sent, which is how a client
  // says that it has none.
  for (const TCertificatePtr& certificate : OwnCertificates)
    chain.push_back(certificate->GetRawData());
  THandshakeMessage message(htCertificate);
  service_->WriteCertificate(message, chain);
  SendMessage(message);
}

void THandshakeLayer::SendCertificateVerify() {
  THandshakeMessage message(htCertificateVerify);
  // Needs a certificate: at(0) throws on an empty list. Call it after SendCertificate, as the
  // signature covers that message too.
  service_->WriteCertificateVerify(message, OwnCertificates.at(0)->GetKey());
  SendMessage(message);
}

void THandshakeLayer::SendFinished() {
  THandshakeMessage message(htFinished);
  service_->WriteFinished(message);
  // Skips the type and the three length bytes: in TLS 1.2 a Finished of 16 bytes leaves 12 of
  // verify data.
  const TByteView verifyData = message.GetBytes().subspan(4);
  OwnVerifyData.assign(verifyData.begin(), verifyData.end());
  SendMessage(message);
}

void THandshakeLayer::ApplyKeys(bool forWriting) {
  const TRecordKeys keys = service_->CreateCipherStates(forWriting);
  if (forWriting) {
    RecordLayer.SetLocalKeys(keys);
  } else {
    RecordLayer.SetRemoteKeys(keys);
    remoteKeysChanged_ = true;
  }
}

void THandshakeLayer::ProcessCertificate(THandshakeMessage& message) {
  SessionInfo.RemoteChain =
      AcceptRemoteCertificate(service_->ReadCertificate(message), Options, GetProtocol());
  // The layer's own reference is the one that ProcessCertificateVerify takes the key from.
  SessionInfo.RemoteCertificate = RemoteCertificate = SessionInfo.RemoteChain.GetLeaf();
}

void THandshakeLayer::ProcessCertificateVerify(THandshakeMessage& message) {
  if (!RemoteCertificate) SendAlert(adHandshakeFailure, TVlErrorCode::sePeerCertificateNotReceived);
  service_->ReadCertificateVerify(message, RemoteCertificate->GetKey());
}

void THandshakeLayer::ProcessFinished(THandshakeMessage& message) {
  // Taken before ReadFinished, which moves the reader to the end of the message.
  const TByteView verifyData = message.Reader.Rest();
  RemoteVerifyData.assign(verifyData.begin(), verifyData.end());
  service_->ReadFinished(message);
}

}  // namespace vornask
