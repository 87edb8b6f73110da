/*
 * Runs the client's handshake up to the ServerHello and then passes messages on to the handshake
 * of the agreed version. StartHandshake fills hello_ and the extensions in Options,
 * SendClientHello writes them, and ProcessServerHello judges the answer against both. A retry
 * request leaves version_ empty, so that the same hello goes out again with changed extensions.
 * SessionInfo gathers the new session, while offered_ points to the old one inside Options, which
 * must stay in place until the ServerHello is dealt with.
 */
#include "tls/ClientHandshakeLayer.h"

#include <algorithm>
#include <chrono>

#include "crypto/CipherFactory.h"
#include "tls/ClientOffer.h"
#include "tls/HandshakeProtocols.h"
#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/VersionExtensions.h"
#include "tls/handshake/RemoteCertificate.h"
#include "tls/handshake/ServerAnswers.h"
#include "tls/handshake/tls12/ClientHandshake12.h"
#include "tls/handshake/tls13/ClientHandshake13.h"

namespace vornask {
namespace {

using enum TVlAlertDescription;
using enum TVlHandshakeType;
using enum TVlSSLProtocol;

// 32 bytes is the longest identifier that a hello has room for.
TBytes RandomSessionId() {
  TBytes id(32);
  TVlRandom::Random(id);
  return id;
}

}  // namespace

TClientHandshakeLayer::TClientHandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options)
    : THandshakeLayer(recordLayer, options, CreateHandshakeProtocol) {}

void TClientHandshakeLayer::StartHandshake() {
  // A cookie comes from a retry request only; AcceptRetryRequest adds it for the second hello.
  if (Options.ClientHelloExtensions.Find<TTLSCookieExtension>())
    throw EVlError(TVlErrorCode::seCookiesInInitialClientHello);
  SetHandshaking(true);
  Resumed = isRetry_ = false;
  // After a TLS 1.3 ServerHello, AfterHandshakeMessage takes an empty version_ for a retry, so the
  // object of an earlier handshake has to go.
  version_.reset();

  hello_.Version = TVlSSLVersionHelper::ProtocolToWireVersion(
      TVlSSLVersionHelper::HighestProtocol(Options.Protocols));
  hello_.CipherSuites = GetOfferedCipherSuites(Options);
  TVlRandom::Random(hello_.Random);
  // Randoms holds the client's random first; ProcessServerHello puts the server's behind it.
  std::ranges::copy(hello_.Random, Randoms.begin());
  // Comes before the steps below, which fill what it adds: the renegotiation extension gets its
  // data here, and the key shares get their values in MakeKeyShares.
  CompleteClientHelloExtensions(Options);
  if (auto* info = Options.ClientHelloExtensions.Find<TTLSRenegotiationIndicationExtension>())
    info->RenegotiatedConnection = OwnVerifyData;
  OfferSession(GetSessionTrust(Options));
  MakeKeyShares();
  SendClientHello();
}

// Serves the owner as well as a HelloRequest, which is ignored while a handshake runs. It goes on
// only if CheckRenegotiationInfo has found that the server supports RFC 5746.
void TClientHandshakeLayer::Renegotiate() {
  if (IsHandshaking()) return;
  if (!isRenegotiationSecure_) SendAlert(adNoRenegotiation, TVlErrorCode::seRenegotiationDenied);
  StartHandshake();
}

void TClientHandshakeLayer::OfferSession(const TVlSessionTrust& trust) {
  // There is verify data of our own only once a handshake is over, so a renegotiation offers no
  // session. The owner is asked last, and only about a session that could be resumed.
  const bool isFirst = OwnVerifyData.empty();
  const bool isOffered = isFirst && CanResumeSession(Options, trust) &&
                         AskOwnerAgain(Options.SessionInfo->RemoteChain, Options);
  offered_ = isOffered ? &*Options.SessionInfo : nullptr;
  SessionInfo = {};
  SessionInfo.Trust = trust;
  hello_.SessionId.clear();
  OfferTicket();
  // An old session with an identifier sends that one. One with a ticket alone gets random bytes
  // below, so hello_.SessionId is never empty while offered_ is set, which AcceptTls12 relies on.
  if (offered_ && offered_->Protocol != spTls13) hello_.SessionId = offered_->SessionId;
  // RFC 5077, 3.4: a server that takes a ticket answers with the identifier that came with it.
  // TLS 1.3 has one for the sake of boxes on the way that know older versions only.
  if (hello_.SessionId.empty() && (offered_ || Options.Protocols.Contains(spTls13)))
    hello_.SessionId = RandomSessionId();
}

void TClientHandshakeLayer::OfferTicket() {
  TTLSHelloExtensions& extensions = Options.ClientHelloExtensions;
  // SendClientHello computes a binder whenever this extension is there, and WriteBinder then reads
  // offered_. One left from an earlier handshake would find it null.
  extensions.Remove(TTLSExtensionType::etPreSharedKey);
  // An empty ticket extension still tells the server that we take new tickets (RFC 5077).
  if (auto* empty = extensions.Find<TTLSSessionTicketExtension>()) empty->Ticket.clear();
  const TVlNewSessionTicket* ticket = offered_ ? FindTicket(*offered_) : nullptr;
  if (!ticket) return;
  if (offered_->Protocol != spTls13) {
    extensions.FindOrAdd<TTLSSessionTicketExtension>().Ticket = ticket->Ticket;
    return;
  }
  // The binder needs the digest of the suite that the ticket belongs to, so the suite is set
  // before the size of the digest is asked for below.
  SessionInfo.CipherAlgorithm = offered_->CipherAlgorithm;
  SessionInfo.TicketNonce = ticket->Nonce;
  // The age goes out in milliseconds plus AgeAdd, modulo 2^32: 5000 ms and an AgeAdd of 4294967000
  // give 4704.
  const auto age = std::chrono::duration_cast<std::chrono::milliseconds>(
      std::chrono::system_clock::now() - ticket->CreationTime);
  // Zeros hold the binder's place, 32 bytes with SHA-256, because the length fields before it are
  // part of what the binder covers. WriteBinder puts in the real value.
  const std::size_t binderSize = CipherFactory::GetHashSize(GetSuite().Hash);
  extensions.FindOrAdd<TTLSPreSharedKeyExtension>().Identities = {
      {ticket->Ticket, static_cast<std::uint32_t>(age.count()) + ticket->AgeAdd,
       TBytes(binderSize)}};
}

// Makes a fresh key pair for each entry and writes its public value into the extension. It runs
// for the first hello and again when a retry request wants another group; earlier private values
// are dropped even if there is no extension now.
void TClientHandshakeLayer::MakeKeyShares() {
  keyShares_.clear();
  auto* shares = Options.ClientHelloExtensions.Find<TTLSKeyShareExtension>();
  if (!shares) return;
  for (auto& entry : shares->Entries) {
    keyShares_.push_back({entry.Group, TKeyAgreement::Create(entry.Group)});
    entry.KeyExchange = keyShares_.back().Agreement->GetPublicValue();
  }
}

// Sends the second hello after a retry request too. hello_ isn't touched in between, since RFC
// 8446, 4.1.2 wants the same random, identifier and suites.
void TClientHandshakeLayer::SendClientHello() {
  THandshakeMessage message(htClientHello);
  hello_.Write(message.Writer);
  const TVlSSLProtocol highest = TVlSSLVersionHelper::HighestProtocol(Options.Protocols);
  if (highest != spSsl3)  // whose servers may know no extensions
    Options.ClientHelloExtensions.WriteExtensions(message.Writer, TExtensionPlace::ClientHello,
                                                  highest);
  // The binder covers all that comes before it, so nothing may be added to the message afterwards.
  if (Options.ClientHelloExtensions.Find<TTLSPreSharedKeyExtension>()) WriteBinder(message);
  SendMessage(message);
  Expect({htServerHello});
}

void TClientHandshakeLayer::WriteBinder(THandshakeMessage& message) {
  const auto& extension = *Options.ClientHelloExtensions.Find<TTLSPreSharedKeyExtension>();
  const TByteView hello = message.GetBytes();
  const TSecretBytes binder =
      UseTls13().ComputeBinder(hello.first(hello.size() - extension.GetBindersSize()),
                               offered_->MasterSecret, SessionInfo.TicketNonce);
  std::ranges::copy(binder,
                    message.Writer.Bytes.end() - static_cast<std::ptrdiff_t>(binder.size()));
}

void TClientHandshakeLayer::ProcessHandshakeMessage(THandshakeMessage& message) {
  if (message.HandshakeType == htServerHello) return ProcessServerHello(message);
  // Counts on Expect in SendClientHello to hold back other messages until version_ exists. A
  // HelloRequest has no content to process; AfterHandshakeMessage acts on it.
  if (message.HandshakeType != htHelloRequest) version_->ProcessHandshakeMessage(message);
}

void TClientHandshakeLayer::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htHelloRequest) return Renegotiate();
  // With a retry, version_ is still empty at the first pass, which sends the record, and isRetry_
  // stops the second. Without one, version_ is set and isRetry_ false at the only pass.
  if (type == htServerHello && GetProtocol() == spTls13) {
    // RFC 8446, D.4: once, before our second flight.
    if (!version_ || !isRetry_) SendChangeCipherSpec();
    // The new hello waits until here because the retry request must be in the transcript before
    // it.
    if (!version_) return SendClientHello();
  }
  version_->AfterHandshakeMessage(type);
}

// The order matters: the extensions tell the version, the version tells which suites fit, and only
// then is it clear which of the three ways to go on applies.
void TClientHandshakeLayer::ProcessServerHello(THandshakeMessage& message) {
  const TServerHello hello = TServerHello::Read(message.Reader);
  // If TLS 1.3 isn't enabled, the special random means nothing and the message is judged as a
  // plain ServerHello.
  const bool isRetryRequest = hello.IsHelloRetryRequest() && Options.Protocols.Contains(spTls13);
  const auto place =
      isRetryRequest ? TExtensionPlace::HelloRetryRequest : TExtensionPlace::ServerHello;
  if (isRetryRequest && isRetry_)
    SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);

  TTLSHelloExtensions& answers = Options.ServerHelloExtensions;
  answers.ReadExtensions(message.Reader, place);
  const TVlSSLProtocol protocol = ChooseVersion(hello);
  AcceptServerAnswers(*this, answers, place, protocol);
  AcceptCipherSuite(hello.CipherSuite, protocol);
  // After a retry request, the real ServerHello overwrites this.
  std::ranges::copy(hello.Random, Randoms.begin() + hello_.Random.size());
  if (protocol != spTls13) return AcceptTls12(hello, protocol);
  // TLS 1.3 servers merely echo the identifier. In older versions a different one is allowed and
  // means a new session.
  if (hello.SessionId != hello_.SessionId)
    SendAlert(adIllegalParameter, TVlErrorCode::seIllegalSessionIDParameter);
  if (isRetryRequest) return AcceptRetryRequest();
  AcceptTls13();
}

TVlSSLProtocol TClientHandshakeLayer::ChooseVersion(const TServerHello& hello) const {
  const bool isTls13 =
      Options.ServerHelloExtensions.Find<TTLSSupportedVersionsExtension>() != nullptr;
  const TVlSSLProtocol protocol =
      isTls13 ? spTls13 : TVlSSLVersionHelper::WireVersionToProtocol(hello.Version);
  // The second ServerHello and a renegotiation must keep the version agreed on before. GetProtocol
  // alone can't tell that one is agreed on, as WriteBinder sets TLS 1.3 just to offer a ticket.
  const bool isSettled = isRetry_ || !OwnVerifyData.empty();
  if (hello.Version < 0x0300 || !Options.Protocols.Contains(protocol) ||
      (isSettled && protocol != GetProtocol()))
    SendAlert(adProtocolVersion, TVlErrorCode::seNotAgreeOnProtocol);
  CheckDowngrade(hello, protocol);
  return protocol;
}

void TClientHandshakeLayer::CheckDowngrade(const TServerHello& hello,
                                           TVlSSLProtocol protocol) const {
  // RFC 8446, 4.1.3: a server that knows a newer version than the one it was asked for says so.
  const auto end = std::span(hello.Random).last<8>();
  // A client with TLS 1.2 and 1.3 that is answered with 1.2 refuses either mark. One that knows
  // 1.2 at most and gets 1.1 looks for the second mark only. The comparisons need the versions to
  // be declared from old to new.
  const bool isBelowTls13 = Options.Protocols.Contains(spTls13) && protocol < spTls13;
  const bool isBelowTls12 = Options.Protocols.Contains(spTls12) && protocol < spTls12;
  if ((isBelowTls13 && std::ranges::equal(end, kDowngradeToTls12)) ||
      ((isBelowTls13 || isBelowTls12) && std::ranges::equal(end, kDowngradeBelowTls12)))
    SendAlert(adIllegalParameter, TVlErrorCode::seIllegalRandomParameter);
}

// The suite must be one that we offered, must exist in the chosen version and, after a retry
// request, must be the one named there. Without a retry, SessionInfo may still hold the suite of
// the offered ticket, which doesn't bind the server.
void TClientHandshakeLayer::AcceptCipherSuite(std::uint16_t code, TVlSSLProtocol protocol) {
  const TVlSSLCipherAlgorithm suite = TCipherSuites::CodeToCipherSuite(code);
  if (std::ranges::count(hello_.CipherSuites, code) == 0 ||
      !TCipherSuites::Get(suite).Protocols.Contains(protocol) ||
      (isRetry_ && suite != SessionInfo.CipherAlgorithm))
    SendAlert(adIllegalParameter, TVlErrorCode::seVerifyEncAlgFailed);
  SessionInfo.CipherAlgorithm = suite;
}

TTls13HandshakeProtocol& TClientHandshakeLayer::UseTls13() {
  SetProtocol(spTls13);
  return GetService<TTls13HandshakeProtocol>();
}

void TClientHandshakeLayer::AcceptRetryRequest() {
  isRetry_ = true;
  // RFC 8446, 4.4.1: a hash takes the place of the first hello in the transcript. It needs the
  // digest of the suite just accepted, and must be there before the retry request itself is added.
  UseTls13().WriteMessageHash();
  TTLSHelloExtensions& extensions = Options.ClientHelloExtensions;
  const TTLSHelloExtensions& answers = Options.ServerHelloExtensions;
  const auto* cookie = answers.Find<TTLSCookieExtension>();
  const auto* wanted = answers.Find<TTLSKeyShareExtension>();
  // A retry request that asks for no change would only bring the same hello again.
  if (!cookie && !wanted) SendAlert(adIllegalParameter, TVlErrorCode::seVerifyKeyExAlgFailed);
  if (cookie) extensions.FindOrAdd<TTLSCookieExtension>() = *cookie;
  if (wanted) {
    const TVlKExNamedGroupType group = wanted->Entries.at(0).Group;
    auto& shares = *extensions.Find<TTLSKeyShareExtension>();
    // RFC 8446, 4.2.8: one that we know and have sent no value for.
    if (!extensions.Find<TTLSSupportedGroupsExtension>()->Contains(group) || shares.Find(group))
      SendAlert(adIllegalParameter, TVlErrorCode::seVerifyKeyExAlgFailed);
    // RFC 8446, 4.1.2: the second hello has a single share, of the wanted group, so the one for
    // GREASE goes as well.
    shares.GreaseCode = 0;
    shares.Entries = {{group, {}}};
    MakeKeyShares();
  }
  // The binder is made with the digest of the suite, which the server has chosen now.
  if (offered_ && GetSuite().Hash != TCipherSuites::Get(offered_->CipherAlgorithm).Hash)
    extensions.Remove(TTLSExtensionType::etPreSharedKey);
}

void TClientHandshakeLayer::AcceptTls13() {
  const auto* answer = Options.ServerHelloExtensions.Find<TTLSKeyShareExtension>();
  const auto share = std::ranges::find_if(keyShares_, [&](const TKeyShare& own) {
    return answer && own.Group == answer->Entries.at(0).Group;
  });
  // A share is needed even with an accepted ticket: resumption without a fresh key exchange is
  // refused. The code below relies on SendAlert not returning.
  if (share == keyShares_.end())
    SendAlert(answer ? adIllegalParameter : adMissingExtension,
              TVlErrorCode::seIllegalKeyShareParameters);
  TTls13HandshakeProtocol& service = UseTls13();
  Resumed = IsTicketAccepted();
  // A resumed TLS 1.3 handshake brings no certificate, so the peer's identity comes from the old
  // session.
  if (Resumed) {
    SessionInfo.RemoteCertificate = RemoteCertificate = offered_->RemoteCertificate;
    SessionInfo.RemoteChain = offered_->RemoteChain;
  } else {
    // Also needed after a refused ticket, whose secret went into the binder but must not enter
    // this key schedule.
    service.DeriveEarlySecret();
  }
  version_ = std::make_unique<TClientHandshake13>(*this, service, std::move(share->Agreement));
  // Destroys the private values that the server didn't choose; the chosen one now belongs to
  // version_.
  keyShares_.clear();
}

bool TClientHandshakeLayer::IsTicketAccepted() const {
  const auto* answer = Options.ServerHelloExtensions.Find<TTLSPreSharedKeyExtension>();
  if (!answer) return false;
  // We offer one identity, so 0 is the only valid index. The suite may differ from the old one,
  // but not its digest.
  if (answer->SelectedIdentity != 0 ||
      GetSuite().Hash != TCipherSuites::Get(offered_->CipherAlgorithm).Hash)
    SendAlert(adIllegalParameter, TVlErrorCode::seWrongExtensionData);
  return true;
}

void TClientHandshakeLayer::AcceptTls12(const TServerHello& hello, TVlSSLProtocol protocol) {
  const TVlSSLCipherAlgorithm suite = SessionInfo.CipherAlgorithm;
  ExtendedMasterSecretUsed =
      Options.ServerHelloExtensions.Find<TTLSExtendedMasterSecretExtension>() != nullptr;
  CheckRenegotiationInfo();
  // An echoed identifier means that the server resumes. With offered_ null, an echo of the random
  // one sent for TLS 1.3 counts for nothing.
  Resumed = offered_ && offered_->Protocol != spTls13 && hello.SessionId == hello_.SessionId;
  if (Resumed) {
    if (offered_->Protocol != protocol)
      SendAlert(adIllegalParameter, TVlErrorCode::seNotAgreeOnProtocol);
    if (offered_->CipherAlgorithm != suite)
      SendAlert(adIllegalParameter, TVlErrorCode::seVerifyEncAlgFailed);
    // Brings in the old master secret and the peer's certificates; the fields that belong to this
    // handshake are set again afterwards.
    SessionInfo = *offered_;
    SessionInfo.IsCertificateRequested = false;
    RemoteCertificate = SessionInfo.RemoteCertificate;
  }
  // Must stand between the copy above, which brings the old session's flag to compare, and the
  // assignment below, which replaces it.
  CheckExtendedMasterSecret();
  SessionInfo.SessionId = hello.SessionId;
  SessionInfo.ExtendedMasterSecret = ExtendedMasterSecretUsed;

  SetProtocol(protocol);
  auto& service = GetService<TTlsCustomHandshakeProtocol>();
  if (Resumed) service.SetMasterSecret(SessionInfo.MasterSecret);
  version_ = std::make_unique<TClientHandshake12>(*this, service, hello_.Version);
}

// RFC 5746: the new handshake must come from whom the last one was made with.
void TClientHandshakeLayer::CheckRenegotiationInfo() {
  const auto* info = Options.ServerHelloExtensions.Find<TTLSRenegotiationIndicationExtension>();
  // A first handshake goes on without the extension, but isRenegotiationSecure_ stays false and
  // Renegotiate will refuse.
  if (!info) {
    if (!OwnVerifyData.empty()) SendAlert(adHandshakeFailure, TVlErrorCode::seRenegotiationDenied);
    return;
  }
  // Empty in a first handshake. In a renegotiation it is our verify data, then the server's: with
  // 12 bytes each, 24 in that order.
  TBytes expected = OwnVerifyData;
  expected.insert(expected.end(), RemoteVerifyData.begin(), RemoteVerifyData.end());
  if (info->RenegotiatedConnection != expected)
    SendAlert(adHandshakeFailure, TVlErrorCode::seInvalidRenegotiationInfo);
  isRenegotiationSecure_ = true;
}

void TClientHandshakeLayer::CheckExtendedMasterSecret() {
  // RFC 7627, 5.3: a session keeps to what it began with.
  if (Resumed && SessionInfo.ExtendedMasterSecret != ExtendedMasterSecretUsed)
    throw EVlAlertError(adHandshakeFailure,
                        EVlError::CreateFmt(TVlErrorCode::seUnsupportedExtension,
                                            "TTLSExtendedMasterSecretExtension"));
  // Holds for resumed sessions too: if neither the old session nor this answer has the extension,
  // the test above passes and this one decides.
  if (!ExtendedMasterSecretUsed &&
      Options.ExtendedMasterSecretMode == TVlExtendedMasterSecretMode::emsmRequire)
    SendAlert(adHandshakeFailure, TVlErrorCode::seExtendedMasterSecretModeRequired);
}

}  // namespace vornask
