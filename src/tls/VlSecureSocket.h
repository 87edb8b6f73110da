// A connection as its owner sees it, plain or TLS.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

#include "foundation/Bytes.h"
#include "foundation/CancellationToken.h"
#include "foundation/Deadline.h"
#include "tls/SecureController.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

class TCustomSecureConnection {  // TSecureSocket over a TQXVio, TSecureConnection over a caller's
                                 // functions
 public:
  std::function<void()> OnClose;  // called once
  virtual ~TCustomSecureConnection() = default;
  void AssignOptions(const TVlSecurityOptions& options);
  virtual void Open(TVlCancellationToken* token = nullptr) = 0;
  void SetIsSecure(
      bool value);  // true runs the handshake when open; false never uncovers a running session
  void Send(TByteView data);  // this and Receive: within the options' Timeout
  std::size_t Receive(std::span<std::uint8_t> target);
  bool WaitForData(const TDeadline& deadline);
  bool GetConnected() const;  // as of the last read: a pool calls WaitForData without waiting first
  void SetOnAsyncReceive(std::function<void()> event);
  void Shutdown() noexcept;
  void Close() noexcept;
  TSecureController* GetController();  // null while plain
};

}  // namespace vornask
