// What a TLS client and the server's end of a connection have in common: both hold a secure
// connection and are a stream themselves, so that what speaks over a socket speaks over them.
#pragma once

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>

#include "foundation/Handler.h"
#include "net/AsyncEvents.h"
#include "net/QXVio.h"
#include "pki/ObtainCRL.h"
#include "tls/VlSecureSocket.h"

namespace vornask {

class TSecureStream : public TQXVio {
 public:
  TSecureStream(const TSecureStream&) = delete;

  // Around Connect and Disconnect. OnClose follows when the connection has ended, whoever ended it.
  THandler<void()> BeforeConnect, AfterConnect, BeforeDisconnect;

  // In plain text at first. Nothing happens when connected. A closed one connects anew, but not
  // from an event that runs on the receiving thread.
  void Connect(TVlCancellationToken* token = nullptr);
  // Says farewell first. Without it, as by the destructor, the peer may miss what was written last.
  void Disconnect() noexcept override;
  // True runs the handshake, which may take as long as the time-out says, but not beyond the
  // deadline; false never uncovers a running session.
  void SetIsSecure(bool value, TVlCancellationToken* token = nullptr,
                   const TDeadline& deadline = TDeadline::Never());
  bool GetIsSecure() const;

  // Called when data has arrived, and at the end: on a thread that serves all connections, or
  // directly on the one that receives. There it reads what is available and doesn't wait for more.
  // The end gets a call of its own, also when it came with the last data. Where no socket carries
  // the bytes, data that a Write has read along with a handshake is told only with the next.
  void SetOnAsyncReceive(THandler<void()> event);
  void SetEventsCallMode(TVlEventCallMode mode);  // ecAsynchronous unless set; only while closed
  // What OnAsyncReceive throws. True closes the connection with it, so that the next read fails;
  // without a handler, only a direct call does.
  THandler<bool(std::exception_ptr)> OnAsyncError;

  std::size_t ReadNoWait(std::span<std::uint8_t> target) override;
  std::size_t ReadFull(std::span<std::uint8_t> target);  // less only at the end
  void Write(TByteView data) override;
  bool WaitForData(const TDeadline& deadline) override;  // false also at the end of a session
  void SetTimeout(int seconds) override;  // also for connecting and for a handshake as a whole
  bool GetConnected() const override;
  void Close() noexcept override;
  void SetAsyncReceive(std::function<bool()> onReadable) override;
  void Renegotiate();
  std::size_t GetAvailable() const;  // decrypted bytes that a read finds without waiting

  // Of the socket. Where something else carries the bytes: empty, 0 and false.
  std::string GetLocalAddress() const;
  int GetLocalPort() const;
  std::string GetRemoteAddress() const;
  int GetRemotePort() const;
  bool SetSocketOption(int level, int option, int value);

  std::optional<TVlSSLSessionInfo> GetSessionInfo() const;         // nothing while plain
  std::shared_ptr<TCustomSecureConnection> GetConnection() const;  // null before the first one

 protected:
  // The errors are for options that are changed, or TLS that is asked for, at the wrong time.
  TSecureStream(int timeout, TVlErrorCode openedError, TVlErrorCode closedError)
      : timeout_(timeout), openedError_(openedError), closedError_(closedError) {}

  virtual std::shared_ptr<TCustomSecureConnection> MakeConnection() = 0;
  // They may refer to nothing that goes before this class does.
  virtual TVlSecurityOptions MakeSecurityOptions() = 0;
  // Where the lists come from that may revoke the peer's certificate; nothing: nobody looks.
  virtual std::optional<TCRLSources> GetCRLSources() const = 0;

  // Says farewell, closes and waits for the events. For the destructors of the final classes, which
  // the events still find whole. They must not run in one.
  void End() noexcept;

  void CheckInactive() const;
  void CheckNotSecure() const;

 private:
  std::shared_ptr<TCustomSecureConnection> UseConnection() const;
  void Leave(void (TCustomSecureConnection::*end)() noexcept) noexcept;
  void EndConnection() noexcept;
  void StartEvents();
  void StopEvents(TCustomSecureConnection& connection) noexcept;
  bool RunEvent() noexcept;
  void CallOnAsyncReceive();

  std::atomic<int> timeout_;
  const TVlErrorCode openedError_, closedError_;
  TVlEventCallMode callMode_ = TVlEventCallMode::ecAsynchronous;
  THandler<void()> onAsyncReceive_;
  std::shared_ptr<TAsyncEvents> events_;  // while somebody may need them
  std::atomic<int> stopsOfEvents_ = 0;    // that run

  mutable std::mutex lock_;  // guards the pointer
  std::shared_ptr<TCustomSecureConnection> connection_;
};

}  // namespace vornask
