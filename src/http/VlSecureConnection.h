// The connection of an HTTP client: buffered, over TCP, with TLS or without it.
//
// Construct, Open, use. What its reads buffered belongs to it, so that whoever takes it over, after
// an upgrade to another protocol, misses nothing.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "foundation/CancellationToken.h"
#include "foundation/Stream.h"
#include "net/QXVioTcp.h"
#include "tls/VlSSLClient.h"

namespace vornask {

// Where a connection leads and how. Connections with equal ones can stand in for one another.
struct TVlSecureConnectionParameters {
  std::string HostName = {};
  int Port = 0;
  TIPVersion IPVersion = TIPVersion::ivIPv4;
  bool Secure = false;
  TVlSSLSecurityOptions SSLOptions = {};     // as far as they can be compared
  std::shared_ptr<TVlStorage> Storage = {};  // instead of theirs, which may change or go
  TProxyOptions Proxy = {};
  std::string ProxyAuthorization = {};  // instead of the proxy's user and password
  std::string ProxyUserAgent = {};
  std::string BindAddress = {};
  std::string ConnectionGroupName = {};
  int MinPoolSize = 0;  // idle connections that a pool doesn't close as too many
  int MaxPoolSize = 100;
  int ConnectionLifeTime = 0;  // milliseconds after which it isn't used again; 0: no limit

  bool operator==(const TVlSecureConnectionParameters&) const = default;
};

// How many forks lie between this process and the one that asked first. What was opened before a
// fork is in use in the parent: another word under its keys, or a shutdown, would be the end of it.
unsigned GetForkCount();

class TVlSecureConnection final : public TQXVio {
 public:
  // Takes back what carried a connection, or null when that can't be used again.
  using TGiveBack = std::function<void(std::unique_ptr<TQXVio>)>;

  explicit TVlSecureConnection(const TVlSecureConnectionParameters& parameters);
  // Of a pool, over what it kept, or null for a new connection.
  TVlSecureConnection(const TVlSecureConnectionParameters& parameters, std::unique_ptr<TQXVio> kept,
                      TGiveBack giveBack);
  ~TVlSecureConnection() override;

  void Open(const TDeadline& deadline);
  // TLS from here on: a proxy may have been asked for the way before. A session is offered to go on
  // with. Revocation lists come through the proxy too.
  void StartTls(TVlSSLClientOptions options, const std::optional<TVlSSLSessionInfo>& session,
                const TProxyOptions& proxy);
  bool GetIsSecure() const { return GetSessionInfo().has_value(); }
  std::optional<TVlSSLSessionInfo> GetSessionInfo() const;  // nothing while plain
  void Renegotiate();                                       // nothing while plain
  TQXVioTcp& GetTransport() const;  // below TLS; for its addresses and socket options
  // Cancelling the token closes the connection, and what it interrupts says so.
  void SetToken(TVlCancellationToken* token);
  void SetDeadline(const TDeadline& deadline);  // for all of it together
  const TDeadline& GetDeadline() const { return deadline_; }

  // In a forked process it isn't: the pool is the parent's.
  bool IsPooled() const { return giveBack_ && forkCount_ == GetForkCount(); }
  bool IsReused() const { return isReused_; }  // it has carried another exchange
  // The last exchange is complete, and the next one may be another owner's.
  void AllowReuse() { isReusable_ = begin_ == end_ && !hasFailed_; }

  // Up to the next line end, which is left out. SocketException at the end of the connection,
  // HttpException when it takes more than `limit` bytes; they are taken off it.
  std::string ReadLine(std::size_t& limit);

  std::size_t ReadNoWait(std::span<std::uint8_t> target) override;
  void Write(TByteView data) override;
  bool WaitForData(const TDeadline& deadline) override;
  void SetTimeout(int seconds) override;
  bool GetConnected() const override { return vio_->GetConnected(); }
  void Close() noexcept override { vio_->Close(); }
  void Disconnect() noexcept override { vio_->Disconnect(); }
  void SetAsyncReceive(std::function<bool()> onReadable) override;

 private:
  template <class Operation>
  auto Interruptible(Operation operation);
  void ForwardClose();
  std::size_t Receive(std::span<std::uint8_t> target);
  void FillBuffer();

  const bool isReused_;
  const std::shared_ptr<TVlStorage> storage_;  // instead of that of the options
  std::unique_ptr<TQXVio> vio_;
  TGiveBack giveBack_;
  const unsigned forkCount_ = GetForkCount();
  bool isReusable_ = false;
  std::atomic<bool> hasFailed_ = false;
  std::atomic<int> timeout_ = 0;
  TDeadline deadline_ = TDeadline::Never();
  TBytes buffer_;
  std::size_t begin_ = 0, end_ = 0;  // what is unread in it
  TVlCancellationToken* token_ = nullptr;
  std::optional<TCancellationGuard> interrupt_;  // last: it uses the others
};

// A connection, which must outlive it, for what works on streams. It has no size and no position.
class TVlSecureConnectionStream final : public TStream {
 public:
  explicit TVlSecureConnectionStream(TVlSecureConnection& connection) : connection_(connection) {}

  std::size_t Read(std::span<std::uint8_t> target) override {
    return connection_.ReadNoWait(target);
  }
  std::size_t Write(std::span<const std::uint8_t> source) override {
    connection_.Write(source);
    return source.size();
  }
  std::int64_t Seek(std::int64_t, TSeekOrigin) override { return 0; }
  void SetSize(std::int64_t) override {}

 private:
  TVlSecureConnection& connection_;
};

[[noreturn]] void RaiseConnectionLost();
bool IsConnectionLoss(const std::exception& error);
// By the peer. A time-out is a loss, too, but the server may still be at work.
bool IsClosing(const std::exception& error);

}  // namespace vornask
