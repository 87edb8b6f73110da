// TLS over a transport that it doesn't know: one session, from its handshake to its end.
//
// Any number of threads may write and one reads at a time. There is no thread of its own: whoever
// waits for data reads the records, and when nobody does, a Write runs the handshake that it waits
// for. The owner's functions are never called under a lock that others need, but for `Send`, which
// is called under the one that writers share. Only Renegotiate waits for an event that runs.
//
// An error ends the session. Who reads learns it once, after the last data, and so does who writes,
// whichever thread ran into it.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

#include "foundation/Bytes.h"
#include "foundation/Deadline.h"
#include "foundation/Handler.h"
#include "tls/buffers/VlReceiveBuffer.h"
#include "tls/handshake/HandshakeLayer.h"

namespace vornask {

struct TSecureTransport {
  std::function<void(TByteView)> Send;                // a whole flight, or up to 64 KB of records
  std::function<bool(const TDeadline&)> WaitForData;  // false when time is up
  std::function<std::size_t(std::span<std::uint8_t>)> Receive;  // what is there; 0 at the end
  std::function<void()> Close;  // called once, from any thread; ends the others
  // A Write has read data or the end, which the transport therefore no longer shows.
  THandler<void()> WakeReceiver = {};
};

class TSecureController {
 public:
  // `createLayer` makes the client's or the server's layer.
  TSecureController(const TVlSecurityOptions& options, TSecureTransport transport,
                    const THandshakeLayerFactory& createLayer);
  ~TSecureController();  // closes; no other thread may be inside

  // The handshake, unless AsyncStartTLS. The peer has no longer than the time-out, either: once
  // until it has shown its certificate, and once from then on.
  void Start(const TDeadline& deadline);
  // What the deadlines below are made of, for the error of a read that ends with one.
  void SetTimeout(int seconds) { timeout_ = seconds; }

  // Waits for data; 0 once the peer has ended the session or it was closed here. A transport that
  // ends without the peer's farewell is an error: somebody may have cut the data short.
  std::size_t Read(std::span<std::uint8_t> target, const TDeadline& deadline);
  void Write(TByteView data, const TDeadline& deadline);  // waits for a running handshake
  // Reads what comes; false when time is up, and at the end.
  bool WaitForData(const TDeadline& deadline);
  std::size_t GetAvailable() const { return received_.DataLength(); }  // decrypted bytes
  // What has arrived, for a transport that tells when something did. False at the end.
  bool ProcessReceived();
  void SetOnDataReceived(std::function<void()> event) {
    received_.SetOnDataReceived(std::move(event));
  }

  // Begins a new handshake, which whoever reads or writes next runs; in TLS 1.3 a key update.
  void Renegotiate();
  void Shutdown();                                          // says farewell; the peer may go on
  void Close(std::exception_ptr error = nullptr) noexcept;  // ends what other threads do here
  void Detach() noexcept { End(false); }  // closes the session, but not the transport
  bool GetConnected() const { return !isClosed_; }

  TVlSSLSessionInfo GetSessionInfo() const;  // a copy: tickets go on arriving
  // What was sent and received, once the handshake is over.
  const TTLSHelloExtensions& GetClientHelloExtensions() const {
    return options_.ClientHelloExtensions;
  }
  const TTLSHelloExtensions& GetServerHelloExtensions() const {
    return options_.ServerHelloExtensions;
  }

 private:
  class TReadingRole;

  void CheckOptions() const;
  void ThrowError(std::exception_ptr& error);
  [[noreturn]] void ThrowEnd(std::exception_ptr& error);
  void Guard(const std::function<void()>& action) noexcept;

  void RunHandshake(const TDeadline& deadline);
  bool ReadStep(const TDeadline& deadline, std::uint64_t seen);
  void ReceiveRecords();
  void ReceiveLastWords();
  void ProcessRecord(const TReceivedRecord& record);
  void ProcessData(TByteView text);
  void ProcessAlert(TByteView text);
  void CountIdleRecord();
  void RequestNewKeys();
  void StartRenegotiation();
  void SaveSessionInfo();

  bool TrySendData(TByteView data);
  bool NeedsNewKeys() const;
  bool NeedsEmptyRecord() const;
  void SendAlertRecord(TVlAlertDescription alert) noexcept;
  void End(bool closesTransport, std::exception_ptr error = nullptr) noexcept;

  TVlSecurityOptions options_;
  const TSecureTransport transport_;
  TRecordLayer recordLayer_;
  std::unique_ptr<THandshakeLayer> layer_;
  TReceiveBuffer received_;

  // Of the thread that reads
  int idleRecords_ = 0;      // in a row, without data
  bool isPeerGone_ = false;  // it sent an alert that ends the session
  bool areKeysRequested_ = false;

  // Held while the handshake layer handles what was received, but not while a thread waits for it.
  std::recursive_mutex processing_;

  std::atomic<int> timeout_ = 0;
  std::atomic<bool> isClosed_ = false;
  std::atomic<std::uint64_t> steps_ = 0;  // how often somebody read; changes under the lock
  bool isFarewellSent_ = false;           // under the write lock
  mutable std::mutex lock_;               // guards what follows
  std::condition_variable changed_;
  bool isReading_ = false;
  std::exception_ptr readError_, writeError_;  // null once thrown
  TVlSSLSessionInfo sessionInfo_;
};

}  // namespace vornask
