// TLS over a transport that it doesn't know; one reader and many writers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <exception>
#include <functional>
#include <span>

#include "foundation/Bytes.h"
#include "foundation/Deadline.h"
#include "tls/handshake/HandshakeLayer.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

struct TSecureTransport {
  std::function<void(TByteView)>
      Send;  // a whole flight, or up to 64 KB of records, from one buffer
  std::function<std::size_t(std::span<std::uint8_t>, const TDeadline&)>
      Receive;                  // 0: the peer is done
  std::function<void()> Close;  // called once
};
class TSecureController {
 public:
  // `createLayer` makes the client's or the server's layer; a test hands in one with fixed keys.
  TSecureController(const TVlSecurityOptions& options, TSecureTransport transport,
                    THandshakeLayerFactory createLayer);
  void Start(const TDeadline& deadline);  // the handshake, unless AsyncStartTLS
  std::size_t Read(std::span<std::uint8_t> target,
                   const TDeadline& deadline);            // 0: closed by the peer
  void Write(TByteView data, const TDeadline& deadline);  // after a running handshake
  bool WaitForData(
      const TDeadline& deadline);    // reads what comes; false when time is up, and at the end
  std::size_t GetAvailable() const;  // decrypted bytes
  bool ProcessReceived();  // one Receive and the whole records in it, for SetAsyncReceive; false at
                           // the end
  void Renegotiate();      // a key update in TLS 1.3
  void Shutdown();         // close_notify
  void Close(std::exception_ptr error =
                 nullptr) noexcept;          // once, any thread; the next caller gets the error
  TVlSSLSessionInfo GetSessionInfo() const;  // a copy: tickets go on arriving
  // What was sent and received. AfterClientHello reads the one and may still add answers to the
  // other.
  TTLSHelloExtensions& GetClientHelloExtensions();
  TTLSHelloExtensions& GetServerHelloExtensions();
};

}  // namespace vornask
