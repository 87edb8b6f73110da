// The handshake protocol of TLS 1.3 (RFC 8446): its key schedule, signatures and tickets.
//
// The secrets follow from one another in this order: DeriveEarlySecret,
// DeriveHandshakeTrafficSecrets once the transcript ends with the ServerHello,
// DeriveApplicationTrafficSecrets with the server's Finished, DeriveResumptionMasterSecret with the
// client's.
#pragma once

#include "tls/handshake/HandshakeProtocolService.h"
#include "tls/handshake/tls13/Hkdf.h"

namespace vornask {

class TTls13HandshakeProtocol : public THandshakeProtocolService {
 public:
  using THandshakeProtocolService::THandshakeProtocolService;

  TVlSSLProtocol GetProtocol() const override { return TVlSSLProtocol::spTls13; }

  // After a HelloRetryRequest the digest of the first ClientHello stands in its place (RFC 8446,
  // 4.4.1). Called when the transcript holds nothing else.
  void WriteMessageHash();

  void DeriveEarlySecret(TByteView preSharedKey = {});
  void DeriveHandshakeTrafficSecrets(TByteView sharedSecret);
  void DeriveApplicationTrafficSecrets();
  void DeriveResumptionMasterSecret();  // into the session
  // The keys follow from the handshake secret of a direction until this changes it to the
  // application secret. The Finished of that direction is written or read before.
  void UseApplicationTrafficSecret(bool forWriting);
  TRecordKeys CreateCipherStates(bool forWriting) override;
  void UpdateTrafficSecret(bool forWriting) override;

  // The binder of a ticket, with the resumption secret and nonce of its session, whose suite must
  // be the negotiated one already. `hello` ends before the list of binders; after a
  // HelloRetryRequest the transcript counts too. Derives the early secret.
  TSecretBytes ComputeBinder(TByteView hello, TByteView resumptionSecret, TByteView ticketNonce);

  void WriteFinished(THandshakeMessage& message) override;
  void ReadFinished(THandshakeMessage& message) override;
  void WriteCertificate(THandshakeMessage& message, std::span<const TByteView> chain) override;
  std::vector<TByteView> ReadCertificate(THandshakeMessage& message) override;
  void WriteCertificateVerify(THandshakeMessage& message, const TVlKey& own) override;
  void ReadCertificateVerify(THandshakeMessage& message, const TVlKey& peer) override;
  // The client of a request after the handshake finds its context again in the answer.
  void WriteCertificateRequest(THandshakeMessage& message,
                               std::span<const TBytes> authorities) override;
  TCertificateRequest ReadCertificateRequest(THandshakeMessage& message) override;
  void WriteNewSessionTicket(THandshakeMessage& message,
                             const TVlNewSessionTicket& ticket) override;
  void ReadNewSessionTicket(THandshakeMessage& message) override;

 private:
  struct TTrafficSecrets {
    TSecretBytes Current, Application;
  };
  TTrafficSecrets& GetSecrets(bool forWriting) { return forWriting ? own_ : peer_; }
  TTrafficSecrets& GetSecretsOf(bool server) { return GetSecrets(server == state_.IsServer); }

  THkdf GetHkdf() const;
  std::unique_ptr<THashAlgorithm> CreateHandshakeHash() const override;
  TSecretBytes ComputeFinished(bool forWriting);
  TBytes MakeSignedContent(bool byServer) const;

  TSecretBytes secret_;  // from which the next stage follows
  TTrafficSecrets own_, peer_;
  TBytes requestContext_;
};

}  // namespace vornask
