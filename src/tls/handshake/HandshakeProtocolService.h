// What differs by version in a handshake: key schedule, signatures, Finished, and the form of some
// messages. A service knows the transcript and the secrets; it never sends anything.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pki/VlCertificate.h"
#include "tls/record/RecordProtection.h"
#include "tls/types/SSLSessionInfo.h"

namespace vornask {

struct TVlSecurityOptions;
class THandshakeMessage;

// What both ends and all versions know of a handshake.
struct THandshakeState {
  explicit THandshakeState(TVlSecurityOptions& options) : Options(options) {}

  TVlSecurityOptions& Options;
  TVlSSLSessionInfo SessionInfo;
  std::array<std::uint8_t, 64> Randoms{};  // the client's, then the server's
  bool ExtendedMasterSecretUsed = false;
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
  TBytes GetTranscriptHash() const;
  void ClearSecrets();  // the transcript and the master secret

  // Below TLS 1.3 the keys follow from the master secret, in TLS 1.3 from the traffic secrets.
  virtual TRecordKeys CreateCipherStates(bool forWriting) = 0;
  virtual void UpdateTrafficSecret(bool forWriting);  // a key update; only in TLS 1.3
  void MakeMasterSecret(TByteView preMasterSecret);
  void SetMasterSecret(TByteView secret);

  // Both over the transcript as it stands, without the message itself.
  virtual void WriteFinished(THandshakeMessage& message) = 0;
  virtual void ReadFinished(TByteView verifyData) = 0;

  virtual void WriteCertificate(THandshakeMessage& message, std::span<const TCertificatePtr> chain);
  virtual std::vector<TCertificatePtr> ReadCertificate(THandshakeMessage& message);
  virtual void WriteCertificateVerify(THandshakeMessage& message, const TVlCertificate& own) = 0;
  virtual void ReadCertificateVerify(THandshakeMessage& message, const TVlCertificate& peer) = 0;

  // A server's wish for a certificate, with the names of the authorities that it accepts.
  virtual void WriteCertificateRequest(THandshakeMessage& message) = 0;
  // False when no certificate of a kind that we can use would do.
  virtual bool ReadCertificateRequest(THandshakeMessage& message,
                                      std::vector<TVlDistinguishedName>& authorities) = 0;

  virtual void WriteNewSessionTicket(THandshakeMessage& message) = 0;
  virtual void ReadNewSessionTicket(THandshakeMessage& message) = 0;

 protected:
  virtual std::unique_ptr<THashAlgorithm> CreateHandshakeHash() const = 0;
  virtual TSecretBytes ComputeMasterSecret(TByteView preMasterSecret, TByteView seed,
                                           std::string_view label) = 0;

  THandshakeState& state_;
  TSecretBytes transcript_, masterSecret_;
};

}  // namespace vornask
