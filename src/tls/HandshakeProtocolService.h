// What differs by version; knows the transcript, never sends.
#pragma once

#include <functional>
#include <memory>

#include "foundation/Bytes.h"
#include "pki/VlCertificate.h"
#include "tls/RecordProtection.h"
#include "tls/VlSSLTypes.h"

namespace vornask {

class THandshakeProtocolService {  // TSsl3..., TTls10..., TTls11..., TTls12...,
                                   // TTls13HandshakeProtocol
 public:
  virtual ~THandshakeProtocolService() = default;
  virtual TRecordKeys CreateCipherStates(bool forWriting) = 0;
  virtual void WriteFinished(THandshakeMessage& message) = 0;
  virtual void ReadFinished(TByteView verifyData) = 0;
  virtual void WriteCertificateVerify(THandshakeMessage& message, const TVlCertificate& own) = 0;
  virtual void ReadCertificateVerify(THandshakeMessage& message, const TVlCertificate& peer) = 0;
  // And: key schedule, certificates, tickets
};
class THandshakeLayer {  // TClientHandshakeLayer, TServerHandshakeLayer
 public:
  virtual ~THandshakeLayer() = default;
  virtual void StartHandshake() = 0;
  virtual void Renegotiate() = 0;
  virtual void ProcessHandshakeMessage(
      THandshakeMessage& message) = 0;                            // before it enters the transcript
  virtual void AfterHandshakeMessage(TVlHandshakeType type) = 0;  // after it did
};
class TRecordLayer;  // frames, protects and sends; hands received records to the controller, knows
                     // no handshake
using THandshakeLayerFactory =
    std::function<std::unique_ptr<THandshakeLayer>(TRecordLayer&, TVlSecurityOptions&)>;

}  // namespace vornask
