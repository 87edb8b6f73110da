// The handshake protocols from TLS 1.0 to 1.2 (RFC 2246, 4346, 5246).
#pragma once

#include <string_view>

#include "tls/handshake/HandshakeProtocolService.h"

namespace vornask {

// What SSL 3.0 and TLS 1.0 to 1.2 share.
class TClassicHandshakeProtocol : public THandshakeProtocolService {
 public:
  using THandshakeProtocolService::THandshakeProtocolService;

  TRecordKeys CreateCipherStates(bool forWriting) override;
  void ReadFinished(TByteView verifyData) override;
  void WriteFinished(THandshakeMessage& message) override;
  void WriteCertificateVerify(THandshakeMessage& message, const TVlCertificate& own) override;
  void ReadCertificateVerify(THandshakeMessage& message, const TVlCertificate& peer) override;
  void WriteCertificateRequest(THandshakeMessage& message) override;
  bool ReadCertificateRequest(THandshakeMessage& message,
                              std::vector<TVlDistinguishedName>& authorities) override;
  void WriteNewSessionTicket(THandshakeMessage& message) override;
  void ReadNewSessionTicket(THandshakeMessage& message) override;

  // `parameters` is the body of the ServerKeyExchange up to the signature.
  virtual void SignServerKeyExchange(THandshakeMessage& message, TByteView parameters,
                                     const TVlCertificate& own);
  virtual void VerifyServerKeyExchange(THandshakeMessage& message, TByteView parameters,
                                       const TVlCertificate& peer);
};

}  // namespace vornask
