// Pairs of connected sockets, as the transport of sessions under test.
#pragma once

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>

#include "net/QXVio.h"
#include "tls/SecureController.h"

namespace vornask {

// Long enough for whatever a test waits for.
inline TDeadline Soon() { return TDeadline::After(std::chrono::seconds(20)); }

class TTestSocket {
 public:
  explicit TTestSocket(int handle) : handle_(handle) {}
  ~TTestSocket() { close(handle_); }
  // A copy would close the same handle a second time.
  TTestSocket(const TTestSocket&) = delete;

  static std::pair<std::shared_ptr<TTestSocket>, std::shared_ptr<TTestSocket>> MakePair() {
    int handles[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, handles) != 0) throw std::runtime_error("socketpair");
    return {std::make_shared<TTestSocket>(handles[0]), std::make_shared<TTestSocket>(handles[1])};
  }

  void Send(TByteView data) {
    while (!data.empty()) {
      // The system may take just a part of the data, hence the loop. Without MSG_NOSIGNAL, a peer
      // that has gone would end the whole test program with SIGPIPE instead of giving an error
      // here.
      const ssize_t count = send(handle_, data.data(), data.size(), MSG_NOSIGNAL);
      if (count <= 0) throw SocketException("send");
      data = data.subspan(static_cast<std::size_t>(count));
    }
  }
  // True also when the other side has hung up: then Receive returns 0 at once.
  bool Wait(const TDeadline& deadline) {
    pollfd waited{handle_, POLLIN, 0};
    return poll(&waited, 1, deadline.PollTimeout()) > 0;
  }
  // Gives 0 for an end and for an error alike.
  std::size_t Receive(std::span<std::uint8_t> target) {
    const ssize_t count = recv(handle_, target.data(), target.size(), 0);
    return count > 0 ? static_cast<std::size_t>(count) : 0;
  }
  // Unlike close, this wakes a thread that waits in recv and keeps the handle's number taken until
  // the destructor runs.
  void Shutdown() { shutdown(handle_, SHUT_RDWR); }
  int GetHandle() const { return handle_; }

  // The functions share ownership, so the socket lives as long as one of them does.
  static TSecureTransport MakeTransport(std::shared_ptr<TTestSocket> socket) {
    return {[=](TByteView data) { socket->Send(data); },
            [=](const TDeadline& deadline) { return socket->Wait(deadline); },
            [=](std::span<std::uint8_t> target) { return socket->Receive(target); },
            [=] { socket->Shutdown(); }};
  }

 private:
  const int handle_;
};

}  // namespace vornask
