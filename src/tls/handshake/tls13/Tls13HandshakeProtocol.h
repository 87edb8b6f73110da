// The handshake protocol of TLS 1.3 (RFC 8446): its key schedule, signatures and tickets.
//
// The secrets follow from one another in this order: DeriveEarlySecret,
// DeriveHandshakeTrafficSecrets once the transcript ends with the ServerHello,
// DeriveApplicationTrafficSecrets with the server's Finished, DeriveResumptionMasterSecret with the
// client's. CreateCipherStates gives the keys of the secrets in force.
#pragma once

#include <optional>

#include "tls/handshake/HandshakeProtocolService.h"

namespace vornask {

class TTls13HandshakeProtocol : public THandshakeProtocolService {
 public:
  using THandshakeProtocolService::THandshakeProtocolService;

  TVlSSLProtocol GetProtocol() const override;

  // After a HelloRetryRequest its digest stands for the first ClientHello (RFC 8446, 4.4.1). Called
  // when the transcript holds nothing but that ClientHello.
  void WriteMessageHash();

  void DeriveEarlySecret(TByteView preSharedKey = {});
  void DeriveHandshakeTrafficSecrets(TByteView sharedSecret);
  void DeriveApplicationTrafficSecrets();
  void DeriveResumptionMasterSecret();
  // Each direction changes to its application secret by itself.
  void UseApplicationTrafficSecret(bool forWriting);
  TRecordKeys CreateCipherStates(bool forWriting) override;
  void UpdateTrafficSecret(bool forWriting) override;

  // A client's binder for one ticket. `hello` ends before the list of binders, and what the
  // transcript holds already (after a HelloRetryRequest) counts too. Derives the early secret.
  TBytes ComputeBinder(TByteView hello, TByteView resumptionSecret, TByteView ticketNonce);

  void WriteFinished(THandshakeMessage& message) override;
  void ReadFinished(THandshakeMessage& message) override;
  void WriteCertificate(THandshakeMessage& message, std::span<const TByteView> chain) override;
  std::vector<TByteView> ReadCertificate(THandshakeMessage& message) override;
  void WriteCertificateVerify(THandshakeMessage& message, const TVlKey& own) override;
  void ReadCertificateVerify(THandshakeMessage& message, const TVlKey& peer) override;
  void WriteCertificateRequest(THandshakeMessage& message,
                               std::span<const TBytes> authorities) override;
  TCertificateRequest ReadCertificateRequest(THandshakeMessage& message) override;
  void WriteNewSessionTicket(THandshakeMessage& message,
                             const TVlNewSessionTicket& ticket) override;
  void ReadNewSessionTicket(THandshakeMessage& message) override;
};

}  // namespace vornask
