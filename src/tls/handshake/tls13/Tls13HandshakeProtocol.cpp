/*
 * Runs the key schedule of TLS 1.3 and writes and reads the bodies of its handshake messages.
 * secret_ carries the schedule from stage to stage: early, handshake, application, then empty once
 * the resumption secret is taken. The traffic and resumption secrets hash the transcript as it
 * stands, so a call made one message too early or too late yields other keys than the peer's. Each
 * direction has a Current secret, from which record keys and the Finished are computed, and an
 * Application secret that waits to replace it.
 */
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

#include "crypto/CipherFactory.h"
#include "tls/handshake/Signatures.h"

namespace vornask {

namespace {

// The nonce is 12 bytes in each TLS 1.3 suite, so unlike the key size it is not looked up.
constexpr std::size_t kIVSize = 12;

// The extensions of a CertificateRequest that we look at.
constexpr std::uint16_t kSignatureAlgorithms = 13, kCertificateAuthorities = 47;

}  // namespace

THkdf TTls13HandshakeProtocol::GetHkdf() const { return THkdf(state_.GetSuite().Hash); }

std::unique_ptr<THashAlgorithm> TTls13HandshakeProtocol::CreateHandshakeHash() const {
  return CipherFactory::CreateHash(state_.GetSuite().Hash);
}

// After a HelloRetryRequest the first ClientHello counts only as its digest: with SHA-256 the
// transcript becomes a 4-byte header and 32 bytes. The digest must be taken before the transcript
// is cleared.
void TTls13HandshakeProtocol::WriteMessageHash() {
  THandshakeMessage message(TVlHandshakeType::htMessageHash);
  message.Writer.WriteBytes(GetTranscriptHash());
  transcript_.clear();
  AddToTranscript(message.GetBytes());
}

// Without a pre-shared key the schedule starts from a hash length of zeros, 32 for SHA-256. What
// stays in secret_ is not the early secret itself but the "derived" one, the salt of the next
// extraction.
void TTls13HandshakeProtocol::DeriveEarlySecret(TByteView preSharedKey) {
  const THkdf hkdf = GetHkdf();
  const TBytes zeros(hkdf.GetHashSize());
  const TSecretBytes early = hkdf.HkdfExtract({}, preSharedKey.empty() ? zeros : preSharedKey);
  secret_ = hkdf.DeriveSecret(early, "derived", hkdf.Hash({}));
}

// The transcript must end with the ServerHello. GetSecretsOf picks by sender, false for the
// client, while GetSecrets picks by direction.
void TTls13HandshakeProtocol::DeriveHandshakeTrafficSecrets(TByteView sharedSecret) {
  const THkdf hkdf = GetHkdf();
  const TSecretBytes handshake = hkdf.HkdfExtract(secret_, sharedSecret);
  const TBytes hash = GetTranscriptHash();
  GetSecretsOf(false).Current = hkdf.DeriveSecret(handshake, "c hs traffic", hash);
  GetSecretsOf(true).Current = hkdf.DeriveSecret(handshake, "s hs traffic", hash);
  secret_ = hkdf.DeriveSecret(handshake, "derived", hkdf.Hash({}));
}

void TTls13HandshakeProtocol::DeriveApplicationTrafficSecrets() {
  const THkdf hkdf = GetHkdf();
  // No new key material enters at this stage, so zeros take its place. secret_ now holds the
  // master secret, which DeriveResumptionMasterSecret still needs.
  secret_ = hkdf.HkdfExtract(secret_, TBytes(hkdf.GetHashSize()));
  const TBytes hash = GetTranscriptHash();
  GetSecretsOf(false).Application = hkdf.DeriveSecret(secret_, "c ap traffic", hash);
  GetSecretsOf(true).Application = hkdf.DeriveSecret(secret_, "s ap traffic", hash);
}

void TTls13HandshakeProtocol::DeriveResumptionMasterSecret() {
  state_.SessionInfo.MasterSecret =
      GetHkdf().DeriveSecret(secret_, "res master", GetTranscriptHash());
  secret_ = {};
}

void TTls13HandshakeProtocol::UseApplicationTrafficSecret(bool forWriting) {
  TTrafficSecrets& secrets = GetSecrets(forWriting);
  // The move gives Application away, so this works once per direction; later changes go through
  // UpdateTrafficSecret.
  secrets.Current = std::move(secrets.Application);
}

void TTls13HandshakeProtocol::UpdateTrafficSecret(bool forWriting) {
  TSecretBytes& secret = GetSecrets(forWriting).Current;
  secret = GetHkdf().DeriveSecret(secret, "traffic upd", {});
}

TRecordKeys TTls13HandshakeProtocol::CreateCipherStates(bool forWriting) {
  const THkdf hkdf = GetHkdf();
  const TSecretBytes& secret = GetSecrets(forWriting).Current;
  TRecordKeys keys{.Protocol = GetProtocol(),
                   .CipherAlgorithm = state_.SessionInfo.CipherAlgorithm};
  keys.Key = hkdf.HkdfExpandLabel(secret, "key", {}, state_.GetSuite().KeySize);
  keys.IV = hkdf.HkdfExpandLabel(secret, "iv", {}, kIVSize);
  return keys;
}

TSecretBytes TTls13HandshakeProtocol::ComputeBinder(TByteView hello, TByteView resumptionSecret,
                                                    TByteView ticketNonce) {
  const THkdf hkdf = GetHkdf();
  // The nonce gives each ticket of a session its own key, though they share one resumption secret.
  const TSecretBytes preSharedKey =
      hkdf.HkdfExpandLabel(resumptionSecret, "resumption", ticketNonce, hkdf.GetHashSize());
  // This also sets secret_, so computing a binder leaves the schedule ready for a handshake with
  // this key.
  DeriveEarlySecret(preSharedKey);
  const TSecretBytes binderKey =
      hkdf.DeriveSecret(hkdf.HkdfExtract({}, preSharedKey), "res binder", hkdf.Hash({}));
  const TSecretBytes finishedKey = hkdf.DeriveSecret(binderKey, "finished", {});
  const auto hash = CreateHandshakeHash();
  // The hello must stop before its list of binders, which cannot cover itself. It is hashed after
  // the messages kept so far, without joining the transcript.
  hash->TransformBlock(transcript_);
  return hkdf.Hmac(finishedKey, hash->TransformFinalBlock(hello));
}

// Keyed by the sender's Current secret, so it must run before that direction changes keys. The
// transcript must not yet hold the Finished being computed.
TSecretBytes TTls13HandshakeProtocol::ComputeFinished(bool forWriting) {
  const THkdf hkdf = GetHkdf();
  const TSecretBytes key = hkdf.DeriveSecret(GetSecrets(forWriting).Current, "finished", {});
  return hkdf.Hmac(key, GetTranscriptHash());
}

void TTls13HandshakeProtocol::WriteFinished(THandshakeMessage& message) {
  message.Writer.WriteBytes(ComputeFinished(true));
}

void TTls13HandshakeProtocol::ReadFinished(THandshakeMessage& message) {
  const TSecretBytes expected = ComputeFinished(false);
  const TByteView received = message.Reader.ReadBytes(expected.size());
  if (!EqualSecrets(received, expected))
    SendAlert(TVlAlertDescription::adDecryptError, TVlErrorCode::seHashVerificationNotCorrespond);
}

// With an empty context, an empty chain gives four zero bytes, and a single certificate of 1000
// bytes gives 1 + 3 + 3 + 1000 + 2 = 1009.
void TTls13HandshakeProtocol::WriteCertificate(THandshakeMessage& message,
                                               std::span<const TByteView> chain) {
  TByteWriter& writer = message.Writer;
  writer.WriteVector(1, [&] { writer.WriteBytes(requestContext_); });
  writer.WriteVector(3, [&] {
    for (const TByteView certificate : chain) {
      writer.WriteVector(3, [&] { writer.WriteBytes(certificate); });
      writer.Write<std::uint16_t>(0);  // no extensions
    }
  });
}

std::vector<TByteView> TTls13HandshakeProtocol::ReadCertificate(THandshakeMessage& message) {
  // We ask for certificates during the handshake only, and then the context is empty.
  if (message.Reader.Read<std::uint8_t>() != 0) RaiseInvalidMessage();
  // The chain holds views into the message, not copies, so it must not outlive the message's
  // bytes.
  std::vector<TByteView> chain;
  TByteReader list = message.Reader.ReadPart(message.Reader.Read<std::uint32_t, 3>());
  while (!list.AtEnd()) {
    chain.push_back(list.ReadBytes(list.Read<std::uint32_t, 3>()));
    list.ReadBytes(list.Read<std::uint16_t>());  // extensions
  }
  return chain;
}

// RFC 8446, 4.4.3: the context keeps a signature from serving another purpose.
TBytes TTls13HandshakeProtocol::MakeSignedContent(bool byServer) const {
  TByteWriter content;
  content.WriteBytes(TBytes(64, ' '));
  content.WriteBytes(AsBytes(byServer ? "TLS 1.3, server CertificateVerify"
                                      : "TLS 1.3, client CertificateVerify"));
  content.Write<std::uint8_t>(0);
  content.WriteBytes(GetTranscriptHash());
  return std::move(content.Bytes);
}

void TTls13HandshakeProtocol::WriteCertificateVerify(THandshakeMessage& message,
                                                     const TVlKey& own) {
  // The choice depends on our key and on the schemes the peer announced; null means that they have
  // none in common.
  const auto* scheme = ChooseSignatureScheme(own, state_.RemoteSchemes, GetProtocol());
  if (scheme == nullptr)
    SendAlert(TVlAlertDescription::adHandshakeFailure,
              TVlErrorCode::seCertificateNotCorrespondToRequiredSignatureAlgorithms);
  WriteSchemeSignature(message, *scheme, MakeSignedContent(state_.IsServer), own);
}

void TTls13HandshakeProtocol::ReadCertificateVerify(THandshakeMessage& message,
                                                    const TVlKey& peer) {
  // The peer signed in its own role, hence the inverted flag.
  ReadSchemeSignature(message, MakeSignedContent(!state_.IsServer), peer, GetProtocol());
}

void TTls13HandshakeProtocol::WriteCertificateRequest(THandshakeMessage& message,
                                                      std::span<const TBytes> authorities) {
  TByteWriter& writer = message.Writer;
  writer.Write<std::uint8_t>(0);  // no context during a handshake
  writer.WriteVector(2, [&] {
    writer.Write(kSignatureAlgorithms);
    writer.WriteVector(2, [&] { WriteSignatureSchemes(writer); });
    // The extension may not carry an empty list, so it is left out altogether.
    if (authorities.empty()) return;
    writer.Write(kCertificateAuthorities);
    // Three lengths nest here: for one name of 10 bytes they are 14 for the extension, 12 for the
    // list and 10 for the name.
    writer.WriteVector(2, [&] {
      writer.WriteVector(2, [&] {
        for (const TBytes& name : authorities)
          writer.WriteVector(2, [&] { writer.WriteBytes(name); });
      });
    });
  });
}

TCertificateRequest TTls13HandshakeProtocol::ReadCertificateRequest(THandshakeMessage& message) {
  TCertificateRequest request;
  const TByteView context = message.Reader.ReadBytes(message.Reader.Read<std::uint8_t>());
  requestContext_.assign(context.begin(), context.end());
  TByteReader extensions = message.Reader.ReadPart(message.Reader.Read<std::uint16_t>());
  // A request replaces the schemes of an earlier one instead of adding to them.
  state_.RemoteSchemes.clear();
  while (!extensions.AtEnd()) {
    const auto type = extensions.Read<std::uint16_t>();
    // ReadPart steps over the whole body, so an extension of another type is skipped unread.
    TByteReader body = extensions.ReadPart(extensions.Read<std::uint16_t>());
    if (type == kSignatureAlgorithms) {
      state_.RemoteSchemes = ReadSignatureSchemes(body);
      body.ExpectEnd();
    } else if (type == kCertificateAuthorities) {
      for (TByteReader names = body.ReadPart(body.Read<std::uint16_t>()); !names.AtEnd();)
        request.Authorities.push_back(names.ReadBytes(names.Read<std::uint16_t>()));
    }
  }
  return request;
}

void TTls13HandshakeProtocol::WriteNewSessionTicket(THandshakeMessage& message,
                                                    const TVlNewSessionTicket& ticket) {
  TByteWriter& writer = message.Writer;
  writer.Write(static_cast<std::uint32_t>(ticket.Lifetime.count()));
  writer.Write(ticket.AgeAdd);
  writer.WriteVector(1, [&] { writer.WriteBytes(ticket.Nonce); });
  writer.WriteVector(2, [&] { writer.WriteBytes(ticket.Ticket); });
  writer.Write<std::uint16_t>(0);  // no extensions
}

void TTls13HandshakeProtocol::ReadNewSessionTicket(THandshakeMessage& message) {
  TByteReader& reader = message.Reader;
  TVlNewSessionTicket ticket;
  ticket.Lifetime = std::chrono::seconds(reader.Read<std::uint32_t>());
  ticket.AgeAdd = reader.Read<std::uint32_t>();
  const TByteView nonce = reader.ReadBytes(reader.Read<std::uint8_t>());
  const TByteView bytes = reader.ReadBytes(reader.Read<std::uint16_t>());
  reader.ReadBytes(reader.Read<std::uint16_t>());  // extensions: only for early data
  ticket.Nonce.assign(nonce.begin(), nonce.end());
  ticket.Ticket.assign(bytes.begin(), bytes.end());
  // The message carries no time of issue, so the time of arrival is recorded, in whole seconds.
  ticket.CreationTime = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  state_.SessionInfo.Tickets.push_back(std::move(ticket));
}

}  // namespace vornask
