// What differs by version in a handshake: key schedule, signatures, Finished, and the form of some
// messages. A service knows the transcript and the secrets; it never sends anything.
//
// What reads a message leaves it to the layer to see that nothing is left over.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"
#include "tls/record/RecordProtection.h"
#include "tls/types/HandshakeMessage.h"
#include "tls/types/SSLSessionInfo.h"
#include "tls/types/SignatureSchemes.h"

namespace vornask {

// What both ends and all versions know of a handshake.
struct THandshakeState {
  bool IsServer = false;
  TVlSSLSessionInfo SessionInfo;
  std::array<std::uint8_t, 64> Randoms{};  // the client's, then the server's
  bool ExtendedMasterSecretUsed = false;
  // The signature schemes that the peer accepts, as it listed them.
  std::vector<TVlSSLSignatureScheme> RemoteSchemes;

  const TCipherSuiteParams& GetSuite() const {
    return TCipherSuites::Get(SessionInfo.CipherAlgorithm);
  }
};

struct TCertificateRequest {
  bool IsUsable = true;                // false: for kinds of keys only that we don't have
  std::vector<TByteView> Authorities;  // their names in DER; refer to the message
};

class THandshakeProtocolService {
 public:
  explicit THandshakeProtocolService(THandshakeState& state) : state_(state) {}
  virtual ~THandshakeProtocolService() = default;

  virtual TVlSSLProtocol GetProtocol() const = 0;
  // Takes over the transcript and the master secret of the version that was assumed before.
  void ContinueFrom(THandshakeProtocolService& previous);

  // The transcript: whole messages with their headers.
  void AddToTranscript(TByteView message);
  TByteView GetTranscript() const { return transcript_; }
  TBytes GetTranscriptHash() const { return CreateHandshakeHash()->ComputeHash(transcript_); }
  void ClearSecrets();  // the transcript and the master secret

  // The keys of a direction. Below TLS 1.3 they follow from the master secret, in TLS 1.3 from the
  // traffic secrets.
  virtual TRecordKeys CreateCipherStates(bool forWriting) = 0;
  virtual void UpdateTrafficSecret(bool forWriting);  // a key update; only in TLS 1.3

  // Both over the transcript as it stands, without the message itself.
  virtual void WriteFinished(THandshakeMessage& message) = 0;
  virtual void ReadFinished(THandshakeMessage& message) = 0;

  // Certificates in DER, the leaf first. What is read refers to the message.
  virtual void WriteCertificate(THandshakeMessage& message, std::span<const TByteView> chain);
  virtual std::vector<TByteView> ReadCertificate(THandshakeMessage& message);
  virtual void WriteCertificateVerify(THandshakeMessage& message, const TVlKey& own) = 0;
  virtual void ReadCertificateVerify(THandshakeMessage& message, const TVlKey& peer) = 0;

  // A server's wish for a certificate, from one of these authorities if there are any.
  virtual void WriteCertificateRequest(THandshakeMessage& message,
                                       std::span<const TBytes> authorities) = 0;
  virtual TCertificateRequest ReadCertificateRequest(THandshakeMessage& message) = 0;

  // A server issues `ticket` for the session; a client adds what it reads to the session's tickets.
  virtual void WriteNewSessionTicket(THandshakeMessage& message,
                                     const TVlNewSessionTicket& ticket) = 0;
  virtual void ReadNewSessionTicket(THandshakeMessage& message) = 0;

 protected:
  virtual std::unique_ptr<THashAlgorithm> CreateHandshakeHash() const = 0;

  THandshakeState& state_;
  TSecretBytes transcript_, masterSecret_;
};

}  // namespace vornask
