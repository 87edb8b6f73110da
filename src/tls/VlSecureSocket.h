// A connection as its owner sees it: a stream of bytes that is plain at first and becomes TLS when
// the owner wants it.
//
// Construct, AssignOptions, SetIsSecure, Open; or Open first, and SetIsSecure after an exchange in
// plain text. An object connects once; after Close it stays closed. One thread may receive while
// others send. Close and the questions are for every thread.
#pragma once

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

#include "foundation/CancellationToken.h"
#include "foundation/Handler.h"
#include "net/QXVioTcp.h"
#include "tls/SecureController.h"

namespace vornask {

class TCustomSecureConnection {
 public:
  virtual ~TCustomSecureConnection();  // closes; not from a handler that it calls
  TCustomSecureConnection(const TCustomSecureConnection&) = delete;

  THandler<void()> OnClose;  // called once, by the thread that finds or makes the end

  void AssignOptions(const TVlSecurityOptions& options);
  void SetTimeout(int seconds);  // for each wait, and for a handshake as a whole; 0: without limit

  // OperationCanceledException once the token is cancelled, here and below.
  void Open(TVlCancellationToken* token = nullptr);
  // True runs the handshake when open, else Open will. False never uncovers a running session.
  void SetIsSecure(bool value, TVlCancellationToken* token = nullptr,
                   const TDeadline& deadline = TDeadline::Never());
  bool GetIsSecure() const { return isSecure_; }

  void Send(TByteView data);
  // What is there, after waiting for the first byte; 0: the peer is done. After Close it throws: an
  // end that this side made must not pass for the end of the data.
  std::size_t Receive(std::span<std::uint8_t> target);
  bool WaitForData(const TDeadline& deadline);  // false also at the end of a session
  bool GetConnected() const;                    // as of the last read
  // For whoever tells the owner: whether there is data, or an end that he didn't know until now.
  bool TakeNews();
  bool IsDone() const { return isClosed_ || !owesEnd_; }  // there is nothing more to tell
  // As TQXVio describes it.
  void SetAsyncReceive(std::function<bool()> onReadable);

  void Renegotiate();        // seConnectionNotSecure
  void Shutdown() noexcept;  // says farewell
  void Close() noexcept { Close(nullptr); }
  void Close(std::exception_ptr error) noexcept;  // the next Receive or Send of a session throws it
  void Disconnect() noexcept;                     // as TQXVio describes it
  TSecureController* GetController() const;       // null while plain
  TQXVio& GetVio() const { return *vio_; }

 protected:
  explicit TCustomSecureConnection(std::shared_ptr<TQXVio> vio) : vio_(std::move(vio)) {}

  virtual void ConnectTransport(const TDeadline&, TVlCancellationToken*) {}

 private:
  void StartSession(const TDeadline& deadline, TVlCancellationToken* token);
  TDeadline NextDeadline() const { return TDeadline::AfterSeconds(timeout_); }
  TSecureTransport MakeTransport();
  void CloseTransport() noexcept;

  const std::shared_ptr<TQXVio> vio_;
  TVlSecurityOptions options_;
  std::atomic<bool> isSecure_ = false, isOpen_ = false, isClosed_ = false, owesEnd_ = false;
  std::atomic<int> timeout_ = 0;
  mutable std::mutex lock_;  // guards the pointer, which is set once
  std::unique_ptr<TSecureController> controller_;
};

// Over a socket, or another stream that is connected already.
class TSecureSocket final : public TCustomSecureConnection {
 public:
  explicit TSecureSocket(std::shared_ptr<TQXVio> vio) : TCustomSecureConnection(std::move(vio)) {}
  // Open connects it.
  explicit TSecureSocket(std::shared_ptr<TQXVioTcp> vio)
      : TCustomSecureConnection(vio), unconnected_(vio.get()) {}

 private:
  void ConnectTransport(const TDeadline& deadline, TVlCancellationToken* token) override {
    if (unconnected_) unconnected_->Connect(deadline, token);
  }

  TQXVioTcp* const unconnected_ = nullptr;
};

// Over whatever carries the bytes to the peer and back.
struct TDataEvents {
  std::function<void(TByteView)> OnSendDataToTarget;  // all of it
  // Waits for at least one byte; 0: the peer is done.
  std::function<std::size_t(std::span<std::uint8_t>)> OnReceiveDataFromSource;
  // Whether there is something to receive, or the end. Without it, waits last as long as a receive.
  std::function<bool(const TDeadline&)> OnWaitForData = {};
};
class TSecureConnection final : public TCustomSecureConnection {
 public:
  explicit TSecureConnection(TDataEvents events);  // seEventHandlerNotDefined
};

}  // namespace vornask
