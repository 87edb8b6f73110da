// TCP connections, directly or through a proxy, and the sockets that wait for them.
//
// A client: construct, Connect, use, Close. A listener: construct with the local address, Bind,
// Listen, then WaitForData and Accept. An object connects once; after Close it stays closed.
#pragma once

#include <atomic>
#include <mutex>

#include "foundation/CancellationToken.h"
#include "net/AddressRace.h"
#include "net/AsyncReceiver.h"
#include "net/HostLookup.h"
#include "net/QXVio.h"

namespace vornask {

class TQXVioTcp final : public TQXVio {
 public:
  // The user agent is for the CONNECT request to an HTTP proxy.
  TQXVioTcp(const TProxyOptions& proxy, std::string userAgent, std::string host, int port,
            TIPVersion version);
  // For a connection without a proxy and for listeners. An empty host is every local address.
  TQXVioTcp(std::string host, int port, TIPVersion version)
      : TQXVioTcp({}, {}, std::move(host), port, version) {}
  ~TQXVioTcp() override;

  // The deadline is for all of it: name, connection and proxy. SocketException, or
  // OperationCanceledException once the token is cancelled.
  void Connect(const TDeadline& deadline, TVlCancellationToken* token = nullptr);
  void SetBindAddress(std::string address);  // the local address that Connect uses

  void SetPort(int port);
  void Bind();     // SocketException
  bool TryBind();  // false instead; another port may be tried
  void Listen(int backlog);
  // The next connection. Waits for it as a read does.
  std::unique_ptr<TQXVioTcp> Accept();

  std::size_t ReadNoWait(std::span<std::uint8_t> target) override;
  void Write(TByteView data) override;
  bool WaitForData(const TDeadline& deadline) override;
  void SetTimeout(int seconds) override { timeout_ = seconds; }
  void SetDeadline(const TDeadline& deadline) { deadline_ = deadline; }  // of all waits together
  bool GetConnected() const override;
  void Close() noexcept override;
  void Disconnect() noexcept override;
  void SetAsyncReceive(std::function<bool()> onReadable) override;
  void WakeReceiver() override { receiver_.Wake(); }

  void ShutdownSocket(int direction);  // as shutdown(2) names it
  void SetSocketOption(int level, int option, int value);
  // Empty and 0 without a connection. Behind a proxy, the remote side is the proxy.
  std::string GetLocalAddress() const { return GetLocal().GetText(); }
  int GetLocalPort() const { return GetLocal().GetPort(); }
  std::string GetRemoteAddress() const { return GetRemote().GetText(); }
  int GetRemotePort() const { return GetRemote().GetPort(); }

 private:
  TQXVioTcp(std::shared_ptr<TSocket> accepted, TIPVersion version);

  TDeadline NextDeadline() const {
    return TDeadline::Earlier(deadline_, TDeadline::AfterSeconds(timeout_));
  }
  std::shared_ptr<TSocket> UseSocket() const;  // SocketException when there is none
  void ThrowIfClosed() const;                  // the lock is held
  TSocketAddress GetLocal() const;
  TSocketAddress GetRemote() const;

  std::vector<TSocketAddress> LookUp(const std::string& host, int port, TIPVersion version,
                                     const TDeadline& deadline);
  void OpenConnection(const TDeadline& deadline);
  void ConnectToAny(const std::vector<TSocketAddress>& addresses, const TDeadline& deadline);
  void AskProxy(const TDeadline& deadline);

  const TProxyOptions proxy_;
  const std::string userAgent_;
  const std::string host_;
  int port_;
  const TIPVersion version_;
  std::string bindAddress_;
  std::atomic<int> timeout_ = 0;
  std::atomic<TDeadline> deadline_{TDeadline::Never()};

  mutable std::mutex lock_;  // guards what follows
  std::shared_ptr<TSocket> socket_;
  // What Connect may be waiting for.
  std::shared_ptr<THostLookup> lookup_;
  std::weak_ptr<TAddressRace> race_;
  bool isOpen_ = false;
  bool isClosed_ = false;

  TAsyncReceiver receiver_;
};

}  // namespace vornask
