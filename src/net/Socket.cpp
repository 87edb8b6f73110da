/*
 * Gives a non-blocking socket calls that wait, but only until a deadline. Receive and Send share
 * the loop in Transfer: it tries the system call first and polls through Wait only when the call
 * would block. Failures leave as SocketException, built by SocketError from an action text and an
 * errno value; a deadline that passes in a transfer counts as ETIMEDOUT.
 */
#include "net/Socket.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <system_error>

#include "foundation/Format.h"

namespace vornask {
namespace {

// Repeats a call that would block after waiting for the event.
template <class Call>
std::size_t Transfer(const TSocket& socket, short event, const TDeadline& deadline,
                     std::string_view action, Call call) {
  for (;;) {
    const ssize_t count = call();
    if (count >= 0) return static_cast<std::size_t>(count);
    // A signal came before anything was transferred, so the call can simply be repeated.
    if (errno == EINTR) continue;
    if (errno != EAGAIN) throw SocketError(action, errno);
    if (!socket.Wait(event, deadline)) throw SocketError(action, ETIMEDOUT);
  }
}

}  // namespace

SocketException SocketError(std::string_view action, int errorCode) {
  // The code appears in decimal and in hexadecimal: 110 becomes 110($6E).
  return SocketException(Format("%s:\r\n%s.\r\nSocket Error Code: %d($%X)", action,
                                std::generic_category().message(errorCode), errorCode, errorCode),
                         errorCode);
}

TSocket::~TSocket() { ::close(descriptor_); }

std::shared_ptr<TSocket> TSocket::Open(int family) {
  const int descriptor = ::socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (descriptor == -1) throw SocketError(sConnectingFailed, errno);
  return std::make_shared<TSocket>(descriptor);
}

bool TSocket::Wait(short events, const TDeadline& deadline) const {
  pollfd wanted{descriptor_, events, 0};
  for (;;) {
    // Computed anew each round, so that interruptions by signals don't prolong the wait.
    const int count = ::poll(&wanted, 1, deadline.PollTimeout());
    if (count > 0) return true;
    if (count == -1 && errno != EINTR) throw SocketError(sWaitingFailed, errno);
    if (count == 0 && deadline.HasPassed()) return false;
  }
}

std::size_t TSocket::Receive(std::span<std::uint8_t> target, const TDeadline& deadline) const {
  return Transfer(*this, POLLIN, deadline, sReadingFailed,
                  [&] { return ::recv(descriptor_, target.data(), target.size(), 0); });
}

// May send less than the whole of data; the caller goes on with the rest after the returned count.
std::size_t TSocket::Send(TByteView data, const TDeadline& deadline) const {
  // A peer that is gone is an error here, not a signal that ends the host's process.
  return Transfer(*this, POLLOUT, deadline, sWritingFailed,
                  [&] { return ::send(descriptor_, data.data(), data.size(), MSG_NOSIGNAL); });
}

void TSocket::SkipReceived() const {
  constexpr std::size_t kMost = 16 << 20;  // more than the system keeps; the peer may go on sending
  std::array<std::uint8_t, 32768> ignored;
  for (std::size_t total = 0; total < kMost;) {
    const ssize_t count = ::recv(descriptor_, ignored.data(), ignored.size(), 0);
    // Ends quietly at the peer's end (0), on an error, and when nothing is left, which a
    // non-blocking socket reports as -1.
    if (count <= 0) return;
    total += static_cast<std::size_t>(count);
  }
}

void TSocket::SetOption(int level, int option, int value) const {
  if (::setsockopt(descriptor_, level, option, &value, sizeof value) == -1)
    throw SocketError("Error on setting a socket option", errno);
}

}  // namespace vornask
