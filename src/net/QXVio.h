// A connected stream of bytes, whatever carries it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Deadline.h"
#include "foundation/Exceptions.h"
#include "foundation/Handler.h"
#include "foundation/TransportOptions.h"

namespace vornask {

enum class TIPVersion : std::uint8_t { ivIPv4, ivIPv6, ivIPBoth };

class SocketException : public Exception {
 public:
  explicit SocketException(std::string_view message, int errorCode = 0)
      : Exception(message), ErrorCode(errorCode) {}
  int ErrorCode;  // the operating system's; 0 when it had no part in it
};

// One thread may read while another writes. Close and the questions are for every thread.
class TQXVio {
 public:
  virtual ~TQXVio() = default;  // closes and joins its thread; not from one of its own calls
  THandler<void()> OnClose;     // called once, by the thread that closes an open connection

  // One receive, which waits for the first byte; 0: the peer is done. After Close, also when that
  // ended the wait, it throws.
  virtual std::size_t ReadNoWait(std::span<std::uint8_t> target) = 0;
  virtual void Write(TByteView data) = 0;  // all of it
  // Whether there is something to read, or the end.
  virtual bool WaitForData(const TDeadline& deadline) = 0;
  // For each wait of ReadNoWait and Write, 0 for no limit; also while open.
  virtual void SetTimeout(int seconds) = 0;
  virtual bool GetConnected() const = 0;
  // From any thread; ends a read, a write and a connect that wait, by shutting the socket down. The
  // descriptor is given back only when no operation uses it: the host opens files all the time, and
  // would get the same number.
  virtual void Close() noexcept = 0;
  // For who has written all that he wanted: ends his direction and waits until the peer leaves too,
  // for 5 seconds at most. What is still under way would be lost if the peer said more after a
  // Close.
  virtual void Disconnect() noexcept { Close(); }
  // Calls the handler on a thread of its own, once at the start (layers above may hold bytes that
  // came early), then whenever there is something to read (or the end), until it answers false. On
  // a closed connection there is only the first call. Readiness instead of a buffer armed in
  // advance: nothing can be freed under a running read. Another handler takes the place of the
  // first one, none ends the thread: when this returns, the first one neither runs nor will, unless
  // it is itself the caller.
  virtual void SetAsyncReceive(std::function<bool()> onReadable) = 0;
  // For a layer above that has read on another thread: has the handler called once more, and
  // doesn't wait for that. Only sockets do it.
  virtual void WakeReceiver() {}
};

// Makes the transport of an HTTP tunnel.
using TVioFactory =
    std::function<std::unique_ptr<TQXVio>(const THttpOptions&, std::string host, int port)>;

}  // namespace vornask
