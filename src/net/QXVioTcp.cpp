#include "net/QXVioTcp.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>

#include <array>
#include <cerrno>
#include <utility>

#include "net/ProxyHandshake.h"

namespace vornask {
namespace {

constexpr int kMaxFarewell = 5;  // seconds

void BindSocket(const TSocket& socket, const TSocketAddress& address) {
  socket.SetOption(SOL_SOCKET, SO_REUSEADDR, 1);
  if (::bind(socket.Descriptor(), address.Get(), address.Size) == -1)
    throw SocketError(sBindingFailed, errno);
}

}  // namespace

TQXVioTcp::TQXVioTcp(const TProxyOptions& proxy, std::string userAgent, std::string host, int port,
                     TIPVersion version)
    : proxy_(proxy),
      userAgent_(std::move(userAgent)),
      host_(std::move(host)),
      port_(port),
      version_(version) {}

TQXVioTcp::TQXVioTcp(std::shared_ptr<TSocket> accepted, TIPVersion version)
    : TQXVioTcp({}, 0, version) {
  socket_ = std::move(accepted);
  isOpen_ = true;
}

TQXVioTcp::~TQXVioTcp() { Close(); }

void TQXVioTcp::ThrowIfClosed() const {
  if (isClosed_) throw SocketException(sSocketNotConnected);
}

std::shared_ptr<TSocket> TQXVioTcp::UseSocket() const {
  const std::lock_guard guard(lock_);
  if (!socket_) throw SocketException(sSocketNotConnected);
  return socket_;
}

void TQXVioTcp::Connect(const TDeadline& deadline, TVlCancellationToken* token) {
  try {
    const TCancellationGuard interrupt(token, [this] { Close(); });
    OpenConnection(deadline);
  } catch (...) {
    Close();
    if (token) token->ThrowIfCancellationRequested();
    throw;
  }
  if (token) token->ThrowIfCancellationRequested();
}

void TQXVioTcp::OpenConnection(const TDeadline& deadline) {
  const bool hasProxy = !proxy_.Hostname.empty();
  ConnectToAny(hasProxy ? LookUp(proxy_.Hostname, proxy_.Port, version_, deadline)
                        : LookUp(host_, port_, version_, deadline),
               deadline);
  // Requests are written in pieces, and none should wait for the answer to the one before.
  UseSocket()->SetOption(IPPROTO_TCP, TCP_NODELAY, 1);
  if (hasProxy) AskProxy(deadline);
  const std::lock_guard guard(lock_);
  ThrowIfClosed();
  isOpen_ = true;
}

std::vector<TSocketAddress> TQXVioTcp::LookUp(const std::string& host, int port, TIPVersion version,
                                              const TDeadline& deadline) {
  const auto lookup = std::make_shared<THostLookup>(host, port, version);
  {
    const std::lock_guard guard(lock_);
    ThrowIfClosed();
    lookup_ = lookup;
  }
  return lookup->Wait(deadline);
}

void TQXVioTcp::ConnectToAny(const std::vector<TSocketAddress>& addresses,
                             const TDeadline& deadline) {
  const auto race = std::make_shared<TAddressRace>([&](const TSocketAddress& address) {
    auto socket = TSocket::Open(address.Storage.ss_family);
    if (!bindAddress_.empty())
      BindSocket(*socket, LookUp(bindAddress_, 0, TIPVersion::ivIPBoth, deadline).front());
    return socket;
  });
  {
    const std::lock_guard guard(lock_);
    ThrowIfClosed();
    race_ = race;
  }
  auto socket = race->Run(addresses, deadline);
  const std::lock_guard guard(lock_);
  ThrowIfClosed();
  socket_ = std::move(socket);
}

void TQXVioTcp::AskProxy(const TDeadline& deadline) {
  const bool isSocks = proxy_.SocksVersion != TQXSocksVersion::svNoSocks;
  std::string host = host_;
  if (isSocks && !proxy_.ResolveDNS) {
    const bool isOld = proxy_.SocksVersion == TQXSocksVersion::svSocks4;  // it knows only IPv4
    host = LookUp(host_, port_, isOld ? TIPVersion::ivIPv4 : version_, deadline).front().GetText();
  }
  const auto socket = UseSocket();
  const TProxyChannel channel{[&](TByteView data) {
                                while (!data.empty())
                                  data = data.subspan(socket->Send(data, deadline));
                              },
                              [&](std::span<std::uint8_t> target) {
                                while (!target.empty()) {
                                  const std::size_t count = socket->Receive(target, deadline);
                                  if (count == 0)
                                    throw SocketException("The proxy server closed the connection");
                                  target = target.subspan(count);
                                }
                              }};
  OpenThroughProxy(channel, proxy_, userAgent_, host, port_);
}

void TQXVioTcp::SetBindAddress(std::string address) {
  if (GetConnected()) throw SocketException("Cannot change bind address for the active connection");
  bindAddress_ = std::move(address);
}

void TQXVioTcp::SetPort(int port) {
  if (GetConnected()) throw SocketException(sPortChangeWhileOpen);
  port_ = port;
}

void TQXVioTcp::Bind() {
  const TSocketAddress address = LookUp(host_, port_, version_, NextDeadline()).front();
  auto socket = TSocket::Open(address.Storage.ss_family);
  BindSocket(*socket, address);
  const std::lock_guard guard(lock_);
  ThrowIfClosed();
  socket_ = std::move(socket);
  isOpen_ = true;
}

bool TQXVioTcp::TryBind() {
  try {
    Bind();
    return true;
  } catch (const SocketException&) {
    return false;
  }
}

void TQXVioTcp::Listen(int backlog) {
  const auto socket = UseSocket();
  // Accepted sockets take it over, so that it is as for those that connect.
  socket->SetOption(IPPROTO_TCP, TCP_NODELAY, 1);
  if (::listen(socket->Descriptor(), backlog) == -1) throw SocketError(sListeningFailed, errno);
}

std::unique_ptr<TQXVioTcp> TQXVioTcp::Accept() {
  const auto socket = UseSocket();
  for (;;) {
    const int accepted =
        ::accept4(socket->Descriptor(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (accepted != -1)
      return std::unique_ptr<TQXVioTcp>(
          new TQXVioTcp(std::make_shared<TSocket>(accepted), version_));
    // A peer that gave up before its turn is no reason to stop.
    if (errno == EINTR || errno == ECONNABORTED) continue;
    if (errno != EAGAIN) throw SocketError(sAcceptingFailed, errno);
    if (!socket->Wait(POLLIN, NextDeadline())) throw SocketError(sAcceptingFailed, ETIMEDOUT);
  }
}

std::size_t TQXVioTcp::ReadNoWait(std::span<std::uint8_t> target) {
  const std::size_t count = UseSocket()->Receive(target, NextDeadline());
  // An end that this side made, perhaps by cancelling, must not pass for the end of the data.
  if (count == 0) UseSocket();
  return count;
}

void TQXVioTcp::Write(TByteView data) {
  if (!GetConnected()) throw SocketException(std::string(sWritingFailed) + ": Invalid socket");
  const auto socket = UseSocket();
  while (!data.empty()) data = data.subspan(socket->Send(data, NextDeadline()));
}

bool TQXVioTcp::WaitForData(const TDeadline& deadline) {
  return UseSocket()->Wait(POLLIN, TDeadline::Earlier(deadline_, deadline));
}

bool TQXVioTcp::GetConnected() const {
  const std::lock_guard guard(lock_);
  return isOpen_;
}

void TQXVioTcp::Close() noexcept {
  bool wasOpen = false;
  {
    const std::lock_guard guard(lock_);
    isClosed_ = true;
    wasOpen = std::exchange(isOpen_, false);
    if (lookup_) lookup_->Cancel();
    if (const auto race = race_.lock()) race->Cancel();
    if (const auto socket = std::exchange(socket_, nullptr)) {
      // Something unread would reset the connection, and what is under way to the peer be lost.
      socket->SkipReceived();
      ::shutdown(socket->Descriptor(), SHUT_RDWR);
    }
  }
  if (!wasOpen || !OnClose) return;
  try {
    OnClose();
  } catch (const std::exception&) {  // nobody could be told: it is closed all the same
  }
}

void TQXVioTcp::Disconnect() noexcept {
  try {
    const auto socket = UseSocket();
    ::shutdown(socket->Descriptor(), SHUT_WR);
    const TDeadline deadline = TDeadline::AfterSeconds(kMaxFarewell);
    std::array<std::uint8_t, 32768> ignored;
    while (socket->Receive(ignored, deadline) != 0 && !deadline.HasPassed()) continue;
  } catch (const std::exception&) {  // it is closed or broken already
  }
  Close();
}

void TQXVioTcp::SetAsyncReceive(std::function<bool()> onReadable) {
  std::unique_lock guard(lock_);
  auto socket = socket_;
  guard.unlock();
  receiver_.Set(std::move(socket), std::move(onReadable));
}

void TQXVioTcp::ShutdownSocket(int direction) { ::shutdown(UseSocket()->Descriptor(), direction); }

void TQXVioTcp::SetSocketOption(int level, int option, int value) {
  UseSocket()->SetOption(level, option, value);
}

TSocketAddress TQXVioTcp::GetLocal() const {
  TSocketAddress address;
  const std::lock_guard guard(lock_);
  if (socket_) ::getsockname(socket_->Descriptor(), address.Get(), &address.Size);
  return address;
}

TSocketAddress TQXVioTcp::GetRemote() const {
  TSocketAddress address;
  const std::lock_guard guard(lock_);
  if (socket_) ::getpeername(socket_->Descriptor(), address.Get(), &address.Size);
  return address;
}

}  // namespace vornask
