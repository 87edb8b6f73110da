// Sockets of this host for tests: pairs of connected ones, and connections from other programs.
#pragma once

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <memory>
#include <stdexcept>

#include "tls/SecureController.h"

namespace vornask {

class TTestSocket {
 public:
  explicit TTestSocket(int handle) : handle_(handle) {}
  ~TTestSocket() { close(handle_); }
  TTestSocket(const TTestSocket&) = delete;

  static std::pair<std::shared_ptr<TTestSocket>, std::shared_ptr<TTestSocket>> MakePair() {
    int handles[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, handles) != 0) throw std::runtime_error("socketpair");
    return {std::make_shared<TTestSocket>(handles[0]), std::make_shared<TTestSocket>(handles[1])};
  }

  void Send(TByteView data) {
    while (!data.empty()) {
      const ssize_t count = send(handle_, data.data(), data.size(), MSG_NOSIGNAL);
      if (count <= 0) throw std::runtime_error("send");
      data = data.subspan(static_cast<std::size_t>(count));
    }
  }
  bool Wait(const TDeadline& deadline) {
    pollfd waited{handle_, POLLIN, 0};
    return poll(&waited, 1, deadline.PollTimeout()) > 0;
  }
  std::size_t Receive(std::span<std::uint8_t> target) {
    const ssize_t count = recv(handle_, target.data(), target.size(), 0);
    return count > 0 ? static_cast<std::size_t>(count) : 0;
  }
  void Shutdown() { shutdown(handle_, SHUT_RDWR); }

  static TSecureTransport MakeTransport(std::shared_ptr<TTestSocket> socket) {
    return {[=](TByteView data) { socket->Send(data); },
            [=](const TDeadline& deadline) { return socket->Wait(deadline); },
            [=](std::span<std::uint8_t> target) { return socket->Receive(target); },
            [=] { socket->Shutdown(); }};
  }

 private:
  const int handle_;
};

class TTestListener {
 public:
  TTestListener() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof(address);
    if (bind(handle_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        listen(handle_, 8) != 0 ||
        getsockname(handle_, reinterpret_cast<sockaddr*>(&address), &size) != 0)
      throw std::runtime_error("listen");
    port_ = ntohs(address.sin_port);
  }
  ~TTestListener() { close(handle_); }

  int GetPort() const { return port_; }
  std::shared_ptr<TTestSocket> Accept() {
    return std::make_shared<TTestSocket>(accept4(handle_, nullptr, nullptr, SOCK_CLOEXEC));
  }

 private:
  const int handle_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  int port_ = 0;
};

}  // namespace vornask
