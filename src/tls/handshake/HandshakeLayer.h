// The half of a handshake that both ends and all versions share: joins messages, knows which may
// come next, keeps the transcript, changes keys, judges the peer's certificate.
//
// A client's and a server's layer derive from it. They read and write the hellos and leave what
// follows to the handshake of the version that was agreed on, in tls12 and tls13.
//
// The thread that reads the session runs it. Only SendKeyUpdate may be called from others, who hold
// the record layer's write lock.
#pragma once

#include <atomic>
#include <bitset>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "tls/handshake/HandshakeProtocolService.h"
#include "tls/record/RecordLayer.h"

namespace vornask {

class THandshakeLayer : public THandshakeState {
 public:
  THandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options);
  virtual ~THandshakeLayer() = default;

  virtual void StartHandshake() = 0;  // a client's hello; a server waits for it
  virtual void Renegotiate() = 0;     // below TLS 1.3, after a handshake

  // What the controller hands over. Answers are queued in the record layer.
  void ProcessHandshakeRecord(TByteView text);
  void ProcessChangeCipherSpec(TByteView text);
  bool IsHandshaking() const { return handshaking_; }
  // Whether a version has been agreed on, and which.
  TVlSSLProtocol GetProtocol() const { return service_->GetProtocol(); }

  // TLS 1.3: new keys for what we send, when the peer asked for them or `request` asks it for its.
  void SendKeyUpdate(bool request);
  bool IsKeyUpdateRequested() const { return keyUpdateRequested_; }

  // For the handshakes of the versions.

  // The messages that may come next; any other ends the session. Each message empties the set, so
  // that who forgets to name the next ones lets nothing in. htChangeCipherSpec stands for that
  // record below TLS 1.3.
  void Expect(std::initializer_list<TVlHandshakeType> messages);
  // True from the first hello on; false lets the waiting writers go, once the last keys are in
  // force.
  void SetHandshaking(bool value);

  THandshakeProtocolService& GetService() { return *service_; }
  // A service knows its version; the one in force goes on with the transcript of the last.
  void SetService(std::unique_ptr<THandshakeProtocolService> service);

  // Completes the message, adds it to the transcript and queues it.
  void SendMessage(THandshakeMessage& message);
  void SendMessageOutsideTranscript(THandshakeMessage& message);
  void SendChangeCipherSpec();  // the record alone; keys change with ApplyKeys
  void SendCertificate();       // OwnCertificates
  void SendCertificateVerify();
  void SendFinished();
  void ApplyKeys(bool forWriting);

  void ProcessCertificate(THandshakeMessage& message);  // an empty one only from a client
  void ProcessCertificateVerify(THandshakeMessage& message);
  void ProcessFinished(THandshakeMessage& message);

  TVlSecurityOptions& Options;
  std::vector<TCertificatePtr> OwnCertificates;  // the leaf first
  TCertificatePtr RemoteCertificate;
  bool Resumed = false;

 protected:
  // Before the message enters the transcript, and after it did: there the next flight is sent.
  virtual void ProcessHandshakeMessage(THandshakeMessage& message) = 0;
  virtual void AfterHandshakeMessage(TVlHandshakeType type) = 0;

  TRecordLayer& recordLayer_;

 private:
  void ProcessMessage(TByteView message, bool isLastInRecord);
  void ProcessKeyUpdate(THandshakeMessage& message);
  void CheckRemoteChain(std::span<const TCertificatePtr> chain);

  std::unique_ptr<THandshakeProtocolService> service_;
  std::bitset<256> expected_;
  TBytes pending_;  // the beginning of a message that continues in the next record
  std::atomic<bool> handshaking_ = true, keyUpdateRequested_ = false;
};

using THandshakeLayerFactory =
    std::function<std::unique_ptr<THandshakeLayer>(TRecordLayer&, TVlSecurityOptions&)>;

// What follows the hellos, for one version and one end.
class TVersionHandshake {
 public:
  virtual ~TVersionHandshake() = default;
  virtual void ProcessHandshakeMessage(THandshakeMessage& message) = 0;
  virtual void AfterHandshakeMessage(TVlHandshakeType type) = 0;
};

}  // namespace vornask
