/*
 * Runs the server's side of a TLS handshake up to its ServerHello and leaves the rest to an object
 * for the negotiated version. ProcessClientHello reads the client's hello and settles protocol,
 * certificate, extensions and session, in that order, as each step uses the ones before.
 * AfterHandshakeMessage then sends the answer: a ServerHello, a request for another key share, or
 * a warning that refuses a renegotiation. What must outlast one hello stays in members:
 * isProtocolFixed_ and retryGroup_ tell a repeated hello from a first one, and SessionInfo and the
 * verify data tie a renegotiation to the handshake before it.
 */
#include "tls/ServerHandshakeLayer.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <mutex>

#include "tls/HandshakeProtocols.h"
#include "tls/ServerSelection.h"
#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/SignatureAlgorithmsExtension.h"
#include "tls/extensions/SizeExtensions.h"
#include "tls/extensions/VersionExtensions.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/handshake/ServerMessages.h"
#include "tls/handshake/tls12/ServerHandshake12.h"
#include "tls/handshake/tls13/ServerHandshake13.h"

namespace vornask {

namespace {

using enum TVlAlertDescription;
using enum TVlHandshakeType;

// RFC 5746, 3.3: stands for an empty renegotiation_info.
constexpr std::uint16_t kEmptyRenegotiationInfo = 0x00FF;

constexpr std::size_t kMaxEarlyData = 64 * 1024;

std::chrono::sys_seconds Now() {
  return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
}

}  // namespace

TServerHandshakeLayer::TServerHandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options)
    : THandshakeLayer(recordLayer, options, CreateHandshakeProtocol),
      ownAnswers_(options.ServerHelloExtensions) {
  using enum TTLSExtensionType;
  // The answers to these depend on each hello. One left over from the owner's settings could
  // promise the client something that this handshake hasn't negotiated, such as a resumption.
  for (const TTLSExtensionType type :
       {etSupportedVersions, etKeyShare, etPreSharedKey, etExtendedMasterSecret, etSessionTicket,
        etRenegotiationIndication, etMaxFragmentLength, etRecordSizeLimit})
    ownAnswers_.Remove(type);
  Expect({htClientHello});
}

void TServerHandshakeLayer::Renegotiate() {
  // Also refuses in TLS 1.3, where AnswerExtensions returns before the flag could be set.
  if (!isRenegotiationSecure_) throw EVlError(TVlErrorCode::seRenegotiationDenied);
  // Set before the request goes out: the client's hello may be handled on another thread at once
  // and would otherwise count as the client's own idea.
  isHelloRequested_ = true;
  THandshakeMessage request(htHelloRequest);
  // The handshake hashes of TLS leave a HelloRequest out, so it mustn't enter the transcript.
  SendMessageOutsideTranscript(request);
}

void TServerHandshakeLayer::ProcessHandshakeMessage(THandshakeMessage& message) {
  if (message.HandshakeType == htClientHello) return ProcessClientHello(message);
  // There is an object by now: until a hello has been answered, only another hello is expected.
  versionHandshake_->ProcessHandshakeMessage(message);
}

void TServerHandshakeLayer::AfterHandshakeMessage(TVlHandshakeType type) {
  if (type == htClientHello) {
    if (isIgnored_) {
      GetService().ClearSecrets();  // the hello begins no transcript
      RefuseRenegotiation();
      return Expect({htClientHello});
    }
    // An empty share means that the chosen group is one for which the client sent no key. This
    // happens once at most, since ChooseSession13 refuses a second hello that still lacks it.
    if (GetProtocol() == TVlSSLProtocol::spTls13 && keyShare_.KeyExchange.empty())
      return SendHelloRetryRequest();
    AnswerClientHello();
  }
  // Follows a hello, too: the object made for the version goes on after the ServerHello.
  versionHandshake_->AfterHandshakeMessage(type);
}

// Left out, as other alerts are, when a writer is stuck because the client doesn't read.
void TServerHandshakeLayer::RefuseRenegotiation() {
  const std::unique_lock lock(RecordLayer.GetWriteLock(), std::chrono::seconds(1));
  if (!lock) return;
  // Only a warning, so the session goes on with the keys it has.
  RecordLayer.Queue(TVlContentType::ctAlert,
                    std::array{WireCode(TVlAlertLevel::alWarning), WireCode(adNoRenegotiation)});
  RecordLayer.Flush();
}

void TServerHandshakeLayer::ProcessClientHello(THandshakeMessage& message) {
  // The order matters: a hello during a handshake is never ignored and doesn't use up a request.
  // Otherwise exchange takes the request back, so that one HelloRequest admits one hello.
  isIgnored_ = !IsHandshaking() && !isHelloRequested_.exchange(false) &&
               !Options.ClientInitiatedRenegotiationIsAllowed;
  if (isIgnored_) {
    message.Reader.ReadBytes(message.Reader.Rest().size());
    return;
  }
  // A renegotiation begins a new transcript. The second hello after a retry request comes while
  // handshaking and must keep the old one.
  if (!IsHandshaking()) GetService().ClearSecrets();
  SetHandshaking(true);

  hello_ = TClientHello::Read(message.Reader);
  Options.ClientHelloExtensions.ReadExtensions(message.Reader, TExtensionPlace::ClientHello);
  std::ranges::copy(hello_.Random, Randoms.begin());
  ChooseProtocol();
  PrepareOwnCertificates();
  AnswerExtensions();
  if (GetProtocol() == TVlSSLProtocol::spTls13)
    ChooseSession13(message.GetBytes());
  else
    ChooseSession12();
  // Comes after the choice of a session, because TryResume12 replaces SessionInfo as a whole. TLS
  // 1.3 and a resumption send the client's identifier back; SendServerHello clears it otherwise.
  SessionInfo.SessionId = hello_.SessionId;
  if (Options.AfterClientHello &&
      !Options.AfterClientHello(Options.ClientHelloExtensions, Options.ServerHelloExtensions))
    SendAlert(adHandshakeFailure, TVlErrorCode::seSSLNegotiationCommandFailed);
  // Clients break off when they get an extension that they didn't ask for, and ownAnswers_ may
  // hold some.
  Options.ServerHelloExtensions.RemoveUnasked(Options.ClientHelloExtensions);
}

void TServerHandshakeLayer::ChooseProtocol() {
  const TVlSSLProtocol protocol = SelectProtocol(hello_, Options);
  // A client that was asked to retry in TLS 1.3, or that renegotiates, can't move to another
  // version with its new hello.
  if (isProtocolFixed_ && protocol != GetProtocol())
    SendAlert(adProtocolVersion, TVlErrorCode::seNotAgreeOnProtocol);
  SetProtocol(protocol);
}

void TServerHandshakeLayer::PrepareOwnCertificates() {
  // Asked for only once, so later hellos on this connection meet the same certificate.
  if (OwnCertificates.empty()) Options.OnGetCertificateChain({}, OwnCertificates);
  if (OwnCertificates.empty())
    SendAlert(adHandshakeFailure, TVlErrorCode::seServerCertificateNotSpecified);
  // From here on front() is used without a check, which relies on SendAlert not returning above.
  if (!OwnCertificates.front()->GetKey().GetIsPrivate())
    SendAlert(adHandshakeFailure, TVlErrorCode::seCertificateMustBePrivate);
}

void TServerHandshakeLayer::AnswerExtensions() {
  const TTLSHelloExtensions& received = Options.ClientHelloExtensions;
  TTLSHelloExtensions& answers = Options.ServerHelloExtensions;
  // Starts afresh, or answers to an earlier hello would be sent again after a retry or in a
  // renegotiation.
  answers = ownAnswers_;
  const auto* schemes = received.Find<TTLSSignatureAlgorithmsExtension>();
  RemoteSchemes = schemes ? schemes->GetSchemes() : std::vector<TVlSSLSignatureScheme>();
  AnswerRecordSizes();
  if (GetProtocol() == TVlSSLProtocol::spTls13) {
    if (!schemes) SendAlert(adMissingExtension, TVlErrorCode::seMissingExtension);
    // The client sends early data before it hears whether the server takes it. It isn't taken
    // here, so the record layer has to pass over up to 65,536 bytes.
    if (received.Find<TTLSEarlyDataExtension>()) RecordLayer.SkipEarlyData(kMaxEarlyData);
    answers.FindOrAdd<TTLSSupportedVersionsExtension>().Versions = {TVlSSLProtocol::spTls13};
    return;
  }
  AnswerRenegotiationInfo();
  AnswerExtendedMasterSecret();
  // The empty answer promises a ticket, so it is given only when at least one will be made.
  if (received.Find<TTLSSessionTicketExtension>() && CountNewSessionTickets(Options) > 0 &&
      GetProtocol() != TVlSSLProtocol::spSsl3)
    answers.FindOrAdd<TTLSSessionTicketExtension>();
}

void TServerHandshakeLayer::AnswerRecordSizes() {
  const TTLSHelloExtensions& received = Options.ClientHelloExtensions;
  // Undoes the limit of an earlier hello, in case this one names none.
  RecordLayer.SetMaxSentLength(MaxRecordText);
  // RFC 8449, 5: the newer extension counts when both are there.
  if (const auto* limit = received.Find<TTLSRecordSizeLimitExtension>()) {
    // TLS 1.3 counts the byte for the type of the record too.
    const std::size_t typeSize = GetProtocol() == TVlSSLProtocol::spTls13 ? 1 : 0;
    // A limit of 1024 leaves 1023 bytes of data in TLS 1.3 and all 1024 before it.
    RecordLayer.SetMaxSentLength(limit->GetRecordSizeLimit() - typeSize);
    if (Options.RecordSizeLimit > 0) {
      // A setting of 20 is raised to 64, the least that the RFC allows. In TLS 1.3 the upper bound
      // is one byte more than MaxRecordText, which the subtraction below takes off again.
      const auto own =
          std::clamp<std::size_t>(Options.RecordSizeLimit, 64, MaxRecordText + typeSize);
      Options.ServerHelloExtensions.FindOrAdd<TTLSRecordSizeLimitExtension>().SetRecordSizeLimit(
          static_cast<std::uint16_t>(own));
      RecordLayer.SetMaxReceivedLength(own - typeSize);
    }
  } else if (const auto* fragment = received.Find<TTLSMaxFragmentLengthExtension>()) {
    // This extension binds both directions, and the answer must repeat the client's value.
    RecordLayer.SetMaxSentLength(fragment->GetFragmentSize());
    RecordLayer.SetMaxReceivedLength(fragment->GetFragmentSize());
    Options.ServerHelloExtensions.FindOrAdd<TTLSMaxFragmentLengthExtension>() = *fragment;
  }
}

// RFC 5746: a new handshake must know how the last one ended, or somebody in between could put his
// own data before a client's.
void TServerHandshakeLayer::AnswerRenegotiationInfo() {
  const auto* info = Options.ClientHelloExtensions.Find<TTLSRenegotiationIndicationExtension>();
  const bool isSecure = info || std::ranges::find(hello_.CipherSuites, kEmptyRenegotiationInfo) !=
                                    hello_.CipherSuites.end();
  // Here a fixed protocol means a renegotiation, as retry requests belong to TLS 1.3, which
  // doesn't come this way. The cipher suite value is no longer enough then: the extension itself
  // must be there, and the last handshake must have been secure as well.
  if (isProtocolFixed_ && (!info || !isRenegotiationSecure_))
    SendAlert(adHandshakeFailure, TVlErrorCode::seRenegotiationDenied);
  isRenegotiationSecure_ = isSecure;
  if (!isSecure) return;
  // In a first handshake nothing has been verified yet, so the client's value must be empty.
  if (info && !EqualSecrets(info->RenegotiatedConnection, RemoteVerifyData))
    SendAlert(adHandshakeFailure, TVlErrorCode::seInvalidRenegotiationInfo);
  TBytes& answer = Options.ServerHelloExtensions.FindOrAdd<TTLSRenegotiationIndicationExtension>()
                       .RenegotiatedConnection;
  // The client's part goes first. With verify data of 12 bytes each, a renegotiation answers with
  // 24; a first handshake answers with none.
  answer = RemoteVerifyData;
  answer.insert(answer.end(), OwnVerifyData.begin(), OwnVerifyData.end());
}

void TServerHandshakeLayer::AnswerExtendedMasterSecret() {
  using enum TVlExtendedMasterSecretMode;
  ExtendedMasterSecretUsed =
      Options.ExtendedMasterSecretMode != emsmDisable && GetProtocol() != TVlSSLProtocol::spSsl3 &&
      Options.ClientHelloExtensions.Find<TTLSExtendedMasterSecretExtension>() != nullptr;
  // RFC 7627, 5.4: a renegotiation mustn't lose it.
  if (isProtocolFixed_ && SessionInfo.ExtendedMasterSecret && !ExtendedMasterSecretUsed)
    SendAlert(adHandshakeFailure, TVlErrorCode::seExtendedMasterSecretModeRequired);
  if (ExtendedMasterSecretUsed)
    Options.ServerHelloExtensions.FindOrAdd<TTLSExtendedMasterSecretExtension>();
  else if (Options.ExtendedMasterSecretMode == emsmRequire)
    SendAlert(adHandshakeFailure, TVlErrorCode::seExtendedMasterSecretModeRequired);
}

void TServerHandshakeLayer::ChooseSession12() {
  auto& service = GetService<TTlsCustomHandshakeProtocol>();
  // A renegotiation always makes a full handshake, and TryResume12 can't overwrite the running
  // session's data.
  Resumed = !isProtocolFixed_ && TryResume12();
  if (Resumed)
    service.SetMasterSecret(SessionInfo.MasterSecret);
  else
    SessionInfo.CipherAlgorithm =
        SelectCipherSuite(hello_, Options, GetProtocol(), OwnCertificates.front()->GetKey());
  // Kept for the next renegotiation, which AnswerExtendedMasterSecret compares with it.
  SessionInfo.ExtendedMasterSecret = ExtendedMasterSecretUsed;
  versionHandshake_ = std::make_unique<TServerHandshake12>(
      *this, service, SelectGroup(GetSuite(), Options), hello_.Version);
}

// A resumed session shows no certificate again: who requires one must know it from the ticket.
bool TServerHandshakeLayer::IsResumable(const std::optional<TVlSSLSessionInfo>& session) const {
  return session && !session->MasterSecret.empty() && session->Protocol == GetProtocol() &&
         (!Options.IsClientCertificateRequired || session->RemoteCertificate);
}

bool TServerHandshakeLayer::TryResume12() {
  const auto* extension = Options.ClientHelloExtensions.Find<TTLSSessionTicketExtension>();
  if (!extension || extension->Ticket.empty()) return false;
  // A ticket that can't be used is no error: the result is false and a full handshake follows.
  const auto session =
      DecodeTicket(extension->Ticket, OwnCertificates.front()->GetRawData(), Options, Now());
  // RFC 7627, 5.3: both handshakes have the extended master secret, or it is of no use.
  if (!IsResumable(session) || !ExtendedMasterSecretUsed || !session->ExtendedMasterSecret ||
      !IsSuiteUsable(session->CipherAlgorithm, hello_, Options, GetProtocol()))
    return false;
  // Only after the last check, so that a refused ticket leaves SessionInfo untouched.
  SessionInfo = *session;
  return true;
}

void TServerHandshakeLayer::ChooseSession13(TByteView message) {
  keyShare_ = SelectKeyShare(Options);
  // RFC 8446, 4.1.2: the second hello has a share for the group that we asked for.
  if (retryGroup_ && (keyShare_.Group != *retryGroup_ || keyShare_.KeyExchange.empty()))
    SendAlert(adIllegalParameter, TVlErrorCode::seVerifyKeyExAlgFailed);
  // Holds the suite that the retry request named, if there was one. The second hello must lead to
  // the same suite.
  const auto previous = SessionInfo.CipherAlgorithm;
  SessionInfo.CipherAlgorithm =
      SelectCipherSuite(hello_, Options, GetProtocol(), OwnCertificates.front()->GetKey());
  if (retryGroup_ && SessionInfo.CipherAlgorithm != previous)
    SendAlert(adIllegalParameter, TVlErrorCode::seVerifyEncAlgFailed);
  ExtendedMasterSecretUsed = false;
  // Without a share a retry request follows, and the client's next hello offers its sessions
  // again.
  Resumed = !keyShare_.KeyExchange.empty() && TryResume13(message);
}

bool TServerHandshakeLayer::TryResume13(TByteView message) {
  const TTLSHelloExtensions& received = Options.ClientHelloExtensions;
  const auto* offered = received.Find<TTLSPreSharedKeyExtension>();
  const auto* modes = received.Find<TTLSPskKeyExchangeModesExtension>();
  // A session is resumed only together with a fresh key exchange; a client that offers the
  // pre-shared key alone gets a full handshake.
  if (!offered || !modes || !modes->Modes.Contains(TVlPskKeyExchangeMode::kemPskWithECDHE))
    return false;
  // The binders stand at the very end of the hello and can't cover themselves. If they take 35
  // bytes of a 512-byte hello, the first 477 are covered.
  const TByteView covered = message.first(message.size() - offered->GetBindersSize());
  // The client's order counts: the first identity that passes is taken, and its index, from 0, is
  // the answer.
  for (std::size_t i = 0; i < offered->Identities.size(); ++i) {
    const auto& identity = offered->Identities[i];
    const auto session =
        DecodeTicket(identity.Ticket, OwnCertificates.front()->GetRawData(), Options, Now());
    // The binder is made with the digest of the session's suite, so this must be the one chosen.
    if (!IsResumable(session) || session->CipherAlgorithm != SessionInfo.CipherAlgorithm) continue;
    const TSecretBytes binder = GetService<TTls13HandshakeProtocol>().ComputeBinder(
        covered, session->MasterSecret, session->TicketNonce);
    if (!EqualSecrets(binder, identity.Binder)) continue;
    Options.ServerHelloExtensions.FindOrAdd<TTLSPreSharedKeyExtension>().SelectedIdentity =
        static_cast<std::uint16_t>(i);
    // The client won't show its certificate again, so it comes from the ticket. The suite is the
    // same already.
    SessionInfo.RemoteCertificate = session->RemoteCertificate;
    return true;
  }
  return false;
}

void TServerHandshakeLayer::SendHelloRetryRequest() {
  retryGroup_ = keyShare_.Group;
  // TLS 1.3 replaces the first hello in the transcript by its hash, and this must happen before
  // the retry request is added.
  GetService<TTls13HandshakeProtocol>().WriteMessageHash();
  // The share has no key in it, so the entry only names the group that the client should use.
  Options.ServerHelloExtensions.FindOrAdd<TTLSKeyShareExtension>().Entries = {keyShare_};
  SendServerHello(TExtensionPlace::HelloRetryRequest, kHelloRetryRequestRandom);
  SendChangeCipherSpec();
  Expect({htClientHello});
}

void TServerHandshakeLayer::AnswerClientHello() {
  const bool isTls13 = GetProtocol() == TVlSSLProtocol::spTls13;
  if (isTls13) {
    // The share isn't empty here, as AfterHandshakeMessage has sent a retry request in that case.
    // The public value must come from the same object that made the agreement, or the two sides
    // get different secrets.
    const auto agreement = TKeyAgreement::Create(keyShare_.Group);
    versionHandshake_ = std::make_unique<TServerHandshake13>(
        *this, GetService<TTls13HandshakeProtocol>(), agreement->Agree(keyShare_.KeyExchange));
    Options.ServerHelloExtensions.FindOrAdd<TTLSKeyShareExtension>().Entries = {
        {keyShare_.Group, agreement->GetPublicValue()}};
  }
  SendServerHello(TExtensionPlace::ServerHello, MakeRandom());
  // After a retry request it has been sent already.
  if (isTls13 && !retryGroup_) SendChangeCipherSpec();
}

// RFC 8446, 4.1.3: the end of the random tells a client that the server knows newer versions, in
// case somebody in between made it believe otherwise.
THelloRandom TServerHandshakeLayer::MakeRandom() const {
  THelloRandom random;
  TVlRandom::Random(random);
  const TVlSSLProtocol highest = TVlSSLVersionHelper::HighestProtocol(Options.Protocols);
  // With TLS 1.3 enabled, a client that gets 1.2 sees the second mark and one that gets 1.1 the
  // first. If 1.2 is the highest, only older versions are marked. The comparisons need the
  // protocols declared in rising order.
  if (GetProtocol() < TVlSSLProtocol::spTls12 && highest >= TVlSSLProtocol::spTls12)
    std::ranges::copy(kDowngradeBelowTls12, random.end() - kDowngradeBelowTls12.size());
  else if (GetProtocol() == TVlSSLProtocol::spTls12 && highest == TVlSSLProtocol::spTls13)
    std::ranges::copy(kDowngradeToTls12, random.end() - kDowngradeToTls12.size());
  return random;
}

void TServerHandshakeLayer::SendServerHello(TExtensionPlace place, const THelloRandom& random) {
  // The second half of Randoms; ProcessClientHello has put the client's random into the first.
  std::ranges::copy(random, Randoms.begin() + random.size());
  // An older client takes its own session identifier for a promise to resume.
  if (GetProtocol() != TVlSSLProtocol::spTls13 && !Resumed) SessionInfo.SessionId.clear();
  THandshakeMessage message(htServerHello);
  TServerHello{.Version = TVlSSLVersionHelper::ProtocolToWireVersion(GetProtocol()),
               .Random = random,
               .SessionId = SessionInfo.SessionId,
               .CipherSuite = GetSuite().Code}
      .Write(message.Writer);
  Options.ServerHelloExtensions.WriteExtensions(message.Writer, place, GetProtocol());
  SendMessage(message);
  // Holds from a retry request on, too, not only from the real ServerHello.
  isProtocolFixed_ = true;
}

}  // namespace vornask
