// The handshake protocols from SSL 3.0 to TLS 1.2 (RFC 6101, 2246, 4346, 5246).
#pragma once

#include <string_view>

#include "tls/handshake/HandshakeProtocolService.h"
#include "tls/handshake/tls12/PseudoRandom.h"

namespace vornask {

class TTlsCustomHandshakeProtocol : public THandshakeProtocolService {
 public:
  using THandshakeProtocolService::THandshakeProtocolService;

  // For a version below TLS 1.3.
  static std::unique_ptr<TTlsCustomHandshakeProtocol> Create(TVlSSLProtocol protocol,
                                                             THandshakeState& state);

  // Called once the transcript ends with the ClientKeyExchange. The session keeps the result.
  void MakeMasterSecret(TByteView preMasterSecret);
  // To resume a session.
  void SetMasterSecret(TByteView secret) { masterSecret_.assign(secret.begin(), secret.end()); }

  TRecordKeys CreateCipherStates(bool forWriting) override;
  void WriteFinished(THandshakeMessage& message) override;
  void ReadFinished(THandshakeMessage& message) override;

  void WriteCertificateVerify(THandshakeMessage& message, const TVlKey& own) override;
  void ReadCertificateVerify(THandshakeMessage& message, const TVlKey& peer) override;
  void WriteCertificateRequest(THandshakeMessage& message,
                               std::span<const TBytes> authorities) override;
  TCertificateRequest ReadCertificateRequest(THandshakeMessage& message) override;
  void WriteNewSessionTicket(THandshakeMessage& message,
                             const TVlNewSessionTicket& ticket) override;
  void ReadNewSessionTicket(THandshakeMessage& message) override;

  // Writes or reads the signature behind the parameters of a ServerKeyExchange, which are all that
  // stands in its body before.
  void SignServerKeyExchange(THandshakeMessage& message, TByteView parameters, const TVlKey& own);
  void VerifyServerKeyExchange(THandshakeMessage& message, TByteView parameters,
                               const TVlKey& peer);

 protected:
  // The pseudo-random function of the version.
  virtual std::unique_ptr<TPseudoRandomDeriveBytes> CreatePRF(TByteView secret,
                                                              std::string_view label,
                                                              TByteView seed) const = 0;
  virtual TBytes ComputeFinished(bool ofServer) const;

  // A signature of the text, with its scheme where the version has them.
  virtual void WriteSignature(THandshakeMessage& message, TByteView text, const TVlKey& own) = 0;
  virtual void ReadSignature(THandshakeMessage& message, TByteView text, const TVlKey& peer) = 0;
  virtual void WriteSignatureAlgorithms(THandshakeMessage&) {}
  virtual void ReadSignatureAlgorithms(THandshakeMessage&) {}
};

}  // namespace vornask
