// Joins a connection to the handler of what it receives, and closes both once, whoever ends it.
//
// Construct with an open connection, then either call Receive, or StartReceive and leave the rest
// to the handler. Every thread may send and close. Destruction is for the owner, not for the
// handler.
#pragma once

#include <atomic>
#include <cstddef>
#include <memory>

#include "foundation/Bytes.h"
#include "net/HostLookup.h"
#include "net/QXVio.h"
#include "pubkey/ssh/DataHandler.h"

namespace vornask {

using TIPEndPoint = TSocketAddress;

class TPlainSocket {
 public:
  // Both must outlive it. The connection's OnClose is called behind ours.
  TPlainSocket(TQXVio& vio, TDataHandler& handler);
  ~TPlainSocket();  // closes
  TPlainSocket(const TPlainSocket&) = delete;
  TPlainSocket& operator=(const TPlainSocket&) = delete;

  void Close() noexcept;
  bool IsClosed() const { return !vio_.GetConnected(); }

  void Send(TByteView data) { vio_.Write(data); }
  // Waits until so many bytes have come; with 0, until there are some at all. seSocketClosed when
  // the connection ends before.
  TDataPacket& Receive(std::size_t count);
  // From now on the handler gets what comes, on the connection's thread.
  void StartReceive();

 private:
  struct TCloseLink;

  std::size_t ReadOnce(std::size_t room);
  bool ReceiveCompleted();
  void ProcessReceived(std::size_t count);

  TQXVio& vio_;
  TDataHandler& handler_;
  TDataPacket received_;
  std::size_t needed_ = 0;  // before the handler is called again
  std::atomic<bool> isClosed_ = false;
  std::shared_ptr<TCloseLink> closeLink_;
};

}  // namespace vornask
