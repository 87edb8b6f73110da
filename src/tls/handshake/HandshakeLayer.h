// The half of a handshake that both ends and all versions share: joins messages, knows which may
// come next, keeps the transcript, changes keys, judges the peer's certificate.
//
// A client's and a server's layer derive from it. They read and write the hellos, and leave what
// follows to the handshake of the version that was agreed on, in tls12 and tls13.
//
// It has no lock of its own: the controller lets one thread at a time in. SendKeyUpdate needs only
// the write lock of the record layer.
#pragma once

#include <atomic>
#include <bitset>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "tls/handshake/HandshakeProtocolService.h"
#include "tls/handshake/SecurityOptions.h"
#include "tls/record/RecordLayer.h"

namespace vornask {

// Knows the services of all versions, as this layer doesn't.
using THandshakeProtocolFactory =
    std::unique_ptr<THandshakeProtocolService> (*)(TVlSSLProtocol protocol, THandshakeState& state);

class THandshakeLayer : public THandshakeState {
 public:
  // Starts with the lowest version that the options allow.
  THandshakeLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options,
                  THandshakeProtocolFactory createService);
  virtual ~THandshakeLayer() = default;

  virtual void StartHandshake() = 0;  // a client's hello; a server waits for it
  virtual void Renegotiate() = 0;     // below TLS 1.3, after a handshake

  // What the controller hands over. Answers are queued in the record layer.
  void ProcessHandshakeRecord(TByteView text);
  void ProcessChangeCipherSpec(TByteView text);
  bool IsHandshaking() const { return handshaking_; }
  bool HasFinished() const { return hasFinished_; }  // a handshake, be it that another one runs
  bool HasPartOfMessage() const { return !pending_.empty(); }
  // During a handshake only for a client that renegotiates, until the server has heard of it.
  bool IsDataAllowed() const;

  // TLS 1.3: new keys for what we send, because the peer asked or to ask it for the same. Called
  // after a handshake, with the write lock held.
  void SendKeyUpdate(TVlKeyUpdateRequest request);
  bool IsKeyUpdateRequested() const { return keyUpdateRequested_; }

  // For the handshakes of the versions.

  // The messages that may come next; any other ends the session. Each message empties the set, so
  // that who forgets to name the next ones lets nothing in. htChangeCipherSpec stands for that
  // record below TLS 1.3, and htNothing for none. A key update leaves the set as it is.
  void Expect(std::initializer_list<TVlHandshakeType> messages);
  // From the first hello on. False lets the waiting writers go, once the last keys are in force.
  void SetHandshaking(bool value);

  TVlSSLProtocol GetProtocol() const { return service_->GetProtocol(); }
  THandshakeProtocolService& GetService() { return *service_; }
  template <class Service>  // of the version that is in force
  Service& GetService() {
    return static_cast<Service&>(*service_);
  }
  // The version that was agreed on. Its service goes on with the transcript so far.
  void SetProtocol(TVlSSLProtocol protocol);

  // Adds the message to the transcript and queues it.
  void SendMessage(THandshakeMessage& message);
  void SendMessageOutsideTranscript(THandshakeMessage& message);
  void SendChangeCipherSpec();  // the record alone; ApplyKeys changes the keys
  void SendCertificate();       // OwnCertificates, be it none
  void SendCertificateVerify();
  void SendFinished();
  void ApplyKeys(bool forWriting);

  void ProcessCertificate(THandshakeMessage& message);
  void ProcessCertificateVerify(THandshakeMessage& message);
  void ProcessFinished(THandshakeMessage& message);

  TVlSecurityOptions& Options;
  TRecordLayer& RecordLayer;
  std::vector<TCertificatePtr> OwnCertificates;  // the leaf first
  TCertificatePtr RemoteCertificate;
  bool Resumed = false;
  // RFC 5746: of the last Finished messages, for the next handshake.
  TBytes OwnVerifyData, RemoteVerifyData;

 protected:
  // Before the message enters the transcript, and after it did: there the next flight is sent.
  virtual void ProcessHandshakeMessage(THandshakeMessage& message) = 0;
  virtual void AfterHandshakeMessage(TVlHandshakeType type) = 0;

 private:
  void ProcessMessage(THandshakeMessage& message);
  void ProcessKeyUpdate(THandshakeMessage& message);
  bool IsInTranscript(TVlHandshakeType type) const;

  THandshakeProtocolFactory createService_;
  std::unique_ptr<THandshakeProtocolService> service_;
  std::bitset<256> expected_;
  TBytes pending_;  // the beginning of a message that continues in the next record
  bool remoteKeysChanged_ = false;
  bool hasFinished_ = false;
  int ignoredRequests_ = 0;
  std::atomic<bool> handshaking_ = true, keyUpdateRequested_ = false;
};

// What follows the hellos, for one version and one end.
class TVersionHandshake {
 public:
  virtual ~TVersionHandshake() = default;
  virtual void ProcessHandshakeMessage(THandshakeMessage& message) = 0;
  virtual void AfterHandshakeMessage(TVlHandshakeType type) = 0;
};

using THandshakeLayerFactory =
    std::function<std::unique_ptr<THandshakeLayer>(TRecordLayer&, TVlSecurityOptions&)>;

}  // namespace vornask
