/*
 * Makes the secrets of a handshake from SSL 3.0 to TLS 1.2 and writes or checks the messages that
 * depend on them or on the version. The base class holds the common course, and the derived
 * classes supply the pseudo-random function, the transcript hash and the form of signatures;
 * Create picks one by version. They share the caller's THandshakeState. MakeMasterSecret must come
 * before record keys and Finished in a full handshake, and results depend on what the transcript
 * holds at the moment of the call.
 */
#include "tls/handshake/tls12/Tls12HandshakeProtocol.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "tls/handshake/Signatures.h"
#include "tls/handshake/tls12/MD5SHA1CSP.h"

namespace vornask {

namespace {

constexpr std::size_t kMasterSecretSize = 48, kVerifyDataSize = 12;

// ClientCertificateType: RFC 5246, 7.4.4, and RFC 8422, 5.5.
constexpr std::uint8_t kRsaSign = 1, kEcdsaSign = 64;

// Randoms holds 64 bytes, the client's 32 first and then the server's.
TByteView ClientRandom(const THandshakeState& state) { return std::span(state.Randoms).first(32); }
TByteView ServerRandom(const THandshakeState& state) { return std::span(state.Randoms).last(32); }

TBytes Join(TByteView first, TByteView second) {
  TBytes bytes(first.begin(), first.end());
  bytes.insert(bytes.end(), second.begin(), second.end());
  return bytes;
}

}  // namespace

// For an extended master secret the transcript must reach up to ClientKeyExchange and no further,
// or the two ends get different secrets.
void TTlsCustomHandshakeProtocol::MakeMasterSecret(TByteView preMasterSecret) {
  // RFC 7627, 4: the session hash instead of the randoms ties the secret to this handshake.
  const auto prf = state_.ExtendedMasterSecretUsed
                       ? CreatePRF(preMasterSecret, "extended master secret", GetTranscriptHash())
                       : CreatePRF(preMasterSecret, "master secret", state_.Randoms);
  masterSecret_ = prf->GetBytes(kMasterSecretSize);
  // The session needs it as well, since a resumption starts from the master secret and not from a
  // new key exchange.
  state_.SessionInfo.MasterSecret = masterSecret_;
}

// Gives the keys of one direction. Each call starts the key block anew, so reading and writing
// keys can be made at different times and still come from the same bytes.
TRecordKeys TTlsCustomHandshakeProtocol::CreateCipherStates(bool forWriting) {
  const TCipherSuiteParams& suite = state_.GetSuite();
  const auto prf =
      CreatePRF(masterSecret_, "key expansion", Join(ServerRandom(state_), ClientRandom(state_)));
  // The key block (RFC 5246, 6.3) has each of them for the client and then for the server.
  const bool isServers = forWriting == state_.IsServer;
  const auto take = [&](std::size_t size) {
    // Both are drawn, even though one is dropped, to keep the place in the stream, and the
    // client's must come first. With sizes of 20, 16 and 16 the server's MAC key is bytes 20 to 39
    // and the client's key 40 to 55. A size of zero takes nothing.
    TSecretBytes client = prf->GetBytes(size), server = prf->GetBytes(size);
    return isServers ? server : client;
  };
  TRecordKeys keys{.Protocol = GetProtocol(),
                   .CipherAlgorithm = state_.SessionInfo.CipherAlgorithm};
  // The order of these three is that of the key block and can't be changed.
  keys.MacKey = take(suite.MacSize);
  keys.Key = take(suite.KeySize);
  keys.IV = take(suite.IVSize);
  return keys;
}

// The hash covers the transcript as it stands, so a Finished message must not be in it yet when
// its own value is computed. The second Finished of a handshake does cover the first. SSL 3.0 has
// its own way and overrides this.
TBytes TTlsCustomHandshakeProtocol::ComputeFinished(bool ofServer) const {
  const auto prf = CreatePRF(masterSecret_, ofServer ? "server finished" : "client finished",
                             GetTranscriptHash());
  const TSecretBytes verifyData = prf->GetBytes(kVerifyDataSize);
  return {verifyData.begin(), verifyData.end()};
}

void TTlsCustomHandshakeProtocol::WriteFinished(THandshakeMessage& message) {
  message.Writer.WriteBytes(ComputeFinished(state_.IsServer));
}

void TTlsCustomHandshakeProtocol::ReadFinished(THandshakeMessage& message) {
  // The peer's role, not ours: a client expects "server finished". The length comes from the
  // expected value, 12 bytes in TLS and 36 in SSL 3.0, as the message has no length field of its
  // own.
  const TBytes expected = ComputeFinished(!state_.IsServer);
  const TByteView received = message.Reader.ReadBytes(expected.size());
  if (!EqualSecrets(received, expected))
    SendAlert(TVlAlertDescription::adDecryptError, TVlErrorCode::seHashVerificationNotCorrespond);
}

void TTlsCustomHandshakeProtocol::WriteCertificateVerify(THandshakeMessage& message,
                                                         const TVlKey& own) {
  // The text itself is handed on and not a hash of it, because the key or the scheme decides which
  // hash is signed. It must end before this CertificateVerify.
  WriteSignature(message, transcript_, own);
}

void TTlsCustomHandshakeProtocol::ReadCertificateVerify(THandshakeMessage& message,
                                                        const TVlKey& peer) {
  ReadSignature(message, transcript_, peer);
}

void TTlsCustomHandshakeProtocol::SignServerKeyExchange(THandshakeMessage& message,
                                                        TByteView parameters, const TVlKey& own) {
  // The randoms in front tie the parameters to this handshake, so a signature from another one
  // doesn't fit. VerifyServerKeyExchange must join them in the same order.
  WriteSignature(message, Join(state_.Randoms, parameters), own);
}

void TTlsCustomHandshakeProtocol::VerifyServerKeyExchange(THandshakeMessage& message,
                                                          TByteView parameters,
                                                          const TVlKey& peer) {
  ReadSignature(message, Join(state_.Randoms, parameters), peer);
}

void TTlsCustomHandshakeProtocol::WriteCertificateRequest(THandshakeMessage& message,
                                                          std::span<const TBytes> authorities) {
  TByteWriter& writer = message.Writer;
  // Both kinds of certificate are asked for, whatever kind our own is.
  writer.WriteVector(1, [&] { writer.WriteBytes(std::array{kRsaSign, kEcdsaSign}); });
  // TLS 1.2 puts its schemes here, between the types and the names.
  WriteSignatureAlgorithms(message);
  writer.WriteVector(2, [&] {
    for (const TBytes& name : authorities) writer.WriteVector(2, [&] { writer.WriteBytes(name); });
  });
}

TCertificateRequest TTlsCustomHandshakeProtocol::ReadCertificateRequest(
    THandshakeMessage& message) {
  TByteReader& reader = message.Reader;
  TCertificateRequest request;
  const TByteView types = reader.ReadBytes(reader.Read<std::uint8_t>());
  // One type that we can sign with is enough; others in the list are passed over.
  request.IsUsable = ByteInArray(kRsaSign, types) || ByteInArray(kEcdsaSign, types);
  ReadSignatureAlgorithms(message);
  if (reader.AtEnd()) return request;  // some servers leave out an empty list
  // The names are read from a part of their own, so none can reach beyond the length of the list.
  TByteReader names = reader.ReadPart(reader.Read<std::uint16_t>());
  while (!names.AtEnd())
    request.Authorities.push_back(names.ReadBytes(names.Read<std::uint16_t>()));
  return request;
}

// RFC 5077, 3.3
void TTlsCustomHandshakeProtocol::WriteNewSessionTicket(THandshakeMessage& message,
                                                        const TVlNewSessionTicket& ticket) {
  // The lifetime is sent as 32 bits of seconds, so a day is 86400.
  message.Writer.Write(static_cast<std::uint32_t>(ticket.Lifetime.count()));
  message.Writer.WriteVector(2, [&] { message.Writer.WriteBytes(ticket.Ticket); });
}

void TTlsCustomHandshakeProtocol::ReadNewSessionTicket(THandshakeMessage& message) {
  TVlNewSessionTicket ticket;
  ticket.Lifetime = std::chrono::seconds(message.Reader.Read<std::uint32_t>());
  const TByteView bytes = message.Reader.ReadBytes(message.Reader.Read<std::uint16_t>());
  if (bytes.empty()) return;  // the server has changed its mind, and an earlier ticket stays good
  ticket.Ticket.assign(bytes.begin(), bytes.end());
  // The message has only a lifetime, so its start is taken from our own clock on arrival.
  ticket.CreationTime = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  state_.SessionInfo.Tickets = {std::move(ticket)};  // a resumed session brought its old one
}

namespace {

// Up to TLS 1.1 an RSA key signs MD5 and SHA-1 together, and another one SHA-1 alone (RFC 8422,
// 5.4).
class TDigestHandshakeProtocol : public TTlsCustomHandshakeProtocol {
 protected:
  using TTlsCustomHandshakeProtocol::TTlsCustomHandshakeProtocol;

  // Its 36 bytes are the transcript hash that goes into the pseudo-random function as a seed.
  std::unique_ptr<THashAlgorithm> CreateHandshakeHash() const override {
    return std::make_unique<TMD5SHA1CryptoServiceProvider>();
  }

  void WriteSignature(THandshakeMessage& message, TByteView text, const TVlKey& own) override {
    // No master secret is set, so these are plain digests, in SSL 3.0 too. A ServerKeyExchange is
    // signed before there is such a secret.
    WriteDigestSignature(message, TMD5SHA1CryptoServiceProvider().ComputeHash(text), own);
  }
  void ReadSignature(THandshakeMessage& message, TByteView text, const TVlKey& peer) override {
    ReadDigestSignature(message, TMD5SHA1CryptoServiceProvider().ComputeHash(text), peer);
  }

  // Takes a finished digest and not the text, so that SSL 3.0 can pass a keyed one. No algorithm
  // is written: the peer has to tell it from the kind of key.
  static void WriteDigestSignature(THandshakeMessage& message, TByteView digest,
                                   const TVlKey& own) {
    message.Writer.WriteVector(2, [&] {
      message.Writer.WriteBytes(own.SignHash(SignedPart(digest, own), GetParams(own)));
    });
  }
  static void ReadDigestSignature(THandshakeMessage& message, TByteView digest,
                                  const TVlKey& peer) {
    const TByteView signature = message.Reader.ReadBytes(message.Reader.Read<std::uint16_t>());
    if (!peer.VerifyHashSign(SignedPart(digest, peer), signature, GetParams(peer)))
      SendAlert(TVlAlertDescription::adDecryptError, TVlErrorCode::seHashVerificationNotCorrespond);
  }

 private:
  static bool IsRSA(const TVlKey& key) {
    return key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA;
  }
  static TByteView SignedPart(TByteView digest, const TVlKey& key) {
    // MD5 takes the first 16 of the 36 bytes, so the last 20 are SHA-1.
    return IsRSA(key) ? digest : digest.last(CipherFactory::GetHashSize(TVlHashAlgorithm::haSHA1));
  }
  static TSignatureParams GetParams(const TVlKey& key) {
    // With RSA the 36 bytes are signed as they are, without the name of a hash, since they belong
    // to two.
    return {.Hash = IsRSA(key) ? TVlHashAlgorithm::haNone : TVlHashAlgorithm::haSHA1};
  }
};

// SSL 3.0 keys its digests with the master secret in Finished and CertificateVerify. Other
// signatures go the common way.
class TSsl3HandshakeProtocol final : public TDigestHandshakeProtocol {
 public:
  using TDigestHandshakeProtocol::TDigestHandshakeProtocol;
  TVlSSLProtocol GetProtocol() const override { return TVlSSLProtocol::spSsl3; }

  void WriteCertificateVerify(THandshakeMessage& message, const TVlKey& own) override {
    WriteDigestSignature(message, KeyedDigest({}), own);
  }
  void ReadCertificateVerify(THandshakeMessage& message, const TVlKey& peer) override {
    ReadDigestSignature(message, KeyedDigest({}), peer);
  }

 private:
  // The label is dropped, as SSL 3.0 has none. Master secret and key block differ by their secret
  // and by the order of the randoms in the seed.
  std::unique_ptr<TPseudoRandomDeriveBytes> CreatePRF(TByteView secret, std::string_view,
                                                      TByteView seed) const override {
    return std::make_unique<TSsl3DeriveBytes>(secret, seed);
  }
  TBytes ComputeFinished(bool ofServer) const override {
    return KeyedDigest(ofServer ? "SRVR" : "CLNT");
  }
  // The order matters: transcript, then sender, then the secret and pads that TransformFinalBlock
  // adds. A CertificateVerify has no sender and passes an empty one.
  TBytes KeyedDigest(std::string_view sender) const {
    TMD5SHA1CryptoServiceProvider hash;
    hash.SetMasterSecret(masterSecret_);
    hash.TransformBlock(transcript_);
    return hash.TransformFinalBlock(AsBytes(sender));
  }
};

class TTls10HandshakeProtocol : public TDigestHandshakeProtocol {
 public:
  using TDigestHandshakeProtocol::TDigestHandshakeProtocol;
  TVlSSLProtocol GetProtocol() const override { return TVlSSLProtocol::spTls1; }

 private:
  std::unique_ptr<TPseudoRandomDeriveBytes> CreatePRF(TByteView secret, std::string_view label,
                                                      TByteView seed) const override {
    return std::make_unique<TPseudoRandomDeriveBytes1>(secret, label, seed);
  }
};

// Nothing differs from TLS 1.0 here but the version that it reports.
class TTls11HandshakeProtocol final : public TTls10HandshakeProtocol {
 public:
  using TTls10HandshakeProtocol::TTls10HandshakeProtocol;
  TVlSSLProtocol GetProtocol() const override { return TVlSSLProtocol::spTls11; }
};

class TTls12HandshakeProtocol final : public TTlsCustomHandshakeProtocol {
 public:
  using TTlsCustomHandshakeProtocol::TTlsCustomHandshakeProtocol;
  TVlSSLProtocol GetProtocol() const override { return TVlSSLProtocol::spTls12; }

 private:
  std::unique_ptr<TPseudoRandomDeriveBytes> CreatePRF(TByteView secret, std::string_view label,
                                                      TByteView seed) const override {
    return std::make_unique<TPseudoRandomDeriveBytes12>(state_.GetSuite().Hash, secret, label,
                                                        seed);
  }
  std::unique_ptr<THashAlgorithm> CreateHandshakeHash() const override {
    // The same choice as in TPseudoRandomDeriveBytes12, and it must stay so: the protocol uses one
    // hash for both. Suites with any hash but SHA-384 get SHA-256.
    const bool isLong = state_.GetSuite().Hash == TVlHashAlgorithm::haSHA2_384;
    return CipherFactory::CreateHash(isLong ? TVlHashAlgorithm::haSHA2_384
                                            : TVlHashAlgorithm::haSHA2_256);
  }

  void WriteSignature(THandshakeMessage& message, TByteView text, const TVlKey& own) override {
    // The peer's order decides. A client gets no default, because the server's CertificateRequest
    // has said what it takes, and ends with the alert if nothing fits.
    const auto* scheme = ChooseSignatureScheme(own, state_.RemoteSchemes, GetProtocol());
    // A client needn't list any, and some that list only SHA-1 take SHA-256 too.
    if (scheme == nullptr && state_.IsServer) scheme = FindDefaultScheme(own);
    if (scheme == nullptr)
      SendAlert(TVlAlertDescription::adUnsupportedCertificate,
                TVlErrorCode::seCertificateNotCorrespondToCertificateRequest);
    WriteSchemeSignature(message, *scheme, text, own);
  }
  void ReadSignature(THandshakeMessage& message, TByteView text, const TVlKey& peer) override {
    // The last argument is true on a client, which checks a ServerKeyExchange, and false on a
    // server, which checks a CertificateVerify.
    ReadSchemeSignature(message, text, peer, GetProtocol(), !state_.IsServer);
  }
  const TSignatureSchemeParams* FindDefaultScheme(const TVlKey& own) const {
    using enum TVlSSLSignatureScheme;
    // One scheme for RSA keys and one for EC keys; the key picks the one that it can sign with.
    // The result can still be null.
    return ChooseSignatureScheme(own, std::array{ssRSA_PKCS1_SHA256, ssECDSA_SECP256r1_SHA256},
                                 GetProtocol());
  }

  void WriteSignatureAlgorithms(THandshakeMessage& message) override {
    WriteSignatureSchemes(message.Writer);
  }
  void ReadSignatureAlgorithms(THandshakeMessage& message) override {
    // Replaces what was there before, so that WriteSignature chooses from this list for our
    // CertificateVerify.
    state_.RemoteSchemes = ReadSignatureSchemes(message.Reader);
  }
};

}  // namespace

// The object keeps working on the given state, which therefore has to outlive it.
std::unique_ptr<TTlsCustomHandshakeProtocol> TTlsCustomHandshakeProtocol::Create(
    TVlSSLProtocol protocol, THandshakeState& state) {
  switch (protocol) {
    case TVlSSLProtocol::spSsl3:
      return std::make_unique<TSsl3HandshakeProtocol>(state);
    case TVlSSLProtocol::spTls1:
      return std::make_unique<TTls10HandshakeProtocol>(state);
    case TVlSSLProtocol::spTls11:
      return std::make_unique<TTls11HandshakeProtocol>(state);
    case TVlSSLProtocol::spTls12:
      return std::make_unique<TTls12HandshakeProtocol>(state);
    case TVlSSLProtocol::spTls13:
      break;
  }
  // Reached for TLS 1.3, which these classes don't cover, and for values outside the enumeration.
  throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

}  // namespace vornask
