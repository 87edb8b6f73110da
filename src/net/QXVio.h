// A connected stream of bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/CancellationToken.h"
#include "foundation/Deadline.h"
#include "foundation/Exceptions.h"
#include "foundation/TransportOptions.h"

namespace vornask {

enum class TIPVersion : std::uint8_t { ivIPv4, ivIPv6, ivIPBoth };
class SocketException : public Exception {
 public:
  explicit SocketException(std::string_view message, int errorCode = 0)
      : Exception(message), ErrorCode(errorCode) {}
  int ErrorCode;
};
class TQXVio {
 public:
  virtual ~TQXVio() = default;    // closes and joins its thread
  std::function<void()> OnClose;  // called once
  virtual std::size_t ReadNoWait(
      std::span<std::uint8_t> target) = 0;  // one receive; 0: the peer is done
  virtual void Write(TByteView data) = 0;   // all of it
  virtual bool WaitForData(const TDeadline& deadline) = 0;
  virtual void SetTimeout(
      int seconds) = 0;  // for each wait of ReadNoWait and Write; also while open
  virtual bool GetConnected() const = 0;
  // From any thread; ends a read, a write and a connect that wait, by shutting the socket down. The
  // descriptor is given back only when no operation uses it: the host opens files all the time, and
  // would get the same number.
  virtual void Close() noexcept = 0;
  // Calls the handler on a thread of its own, once at the start (layers above may hold bytes that
  // came early), then whenever there is something to read (or the end), until it answers false.
  // Readiness instead of a buffer armed in advance: nothing can be freed under a running read.
  virtual void SetAsyncReceive(std::function<bool()> onReadable) = 0;
};
class TQXVioTcp : public TQXVio {  // proxies, options, addresses; every socket is close-on-exec
 public:
  TQXVioTcp(const TProxyOptions& proxy, std::string userAgent, std::string host, int port,
            TIPVersion version);
  void Connect(const TDeadline& deadline, TVlCancellationToken* token = nullptr);
  bool TryBind();
  void Listen(int backlog);
  std::unique_ptr<TQXVioTcp> Accept();
};
using TVioFactory =
    std::function<std::unique_ptr<TQXVio>(const THttpOptions&, std::string host, int port)>;

}  // namespace vornask
