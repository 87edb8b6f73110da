/*
 * Connects to several addresses side by side and keeps the first connection that stands. Run
 * starts one address after another and waits in WaitForOne, in one thread, for any of those in
 * running_. Cancel may come from another thread, so changes of running_ and isCancelled_ are made
 * under lock_.
 */
#include "net/AddressRace.h"

#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <exception>
#include <utility>

namespace vornask {

constexpr std::chrono::milliseconds kHeadStart(250);

std::shared_ptr<TSocket> TAddressRace::Run(std::span<const TSocketAddress> addresses,
                                           const TDeadline& deadline) {
  std::exception_ptr error;
  for (std::size_t next = 0; next < addresses.size() || !running_.empty();) {
    try {
      // next moves on before Start can throw, so a failed address isn't tried twice.
      if (next < addresses.size()) Start(addresses[next++]);
      const bool isLast = next == addresses.size();
      if (auto socket = WaitForOne(
              isLast ? deadline : TDeadline::Earlier(deadline, TDeadline::After(kHeadStart))))
        return socket;
    } catch (const SocketException&) {
      // The next address starts at once, without the rest of the head start. The last error caught
      // is the one thrown when no address is left.
      error = std::current_exception();
      continue;
    }
    if (deadline.HasPassed()) throw SocketError(sConnectingFailed, ETIMEDOUT);
  }
  std::rethrow_exception(error);
}

void TAddressRace::Start(const TSocketAddress& address) {
  auto socket = open_(address);
  // Cancel either sees the connection being opened, and ends it, or prevents it here.
  const std::lock_guard guard(lock_);
  if (isCancelled_) throw SocketException(sSocketNotConnected);
  // After EINTR the attempt goes on by itself, as after EINPROGRESS, and poll tells its end.
  if (::connect(socket->Descriptor(), address.Get(), address.Size) == -1 && errno != EINPROGRESS &&
      errno != EINTR)
    throw SocketError(sConnectingFailed, errno);
  running_.push_back(std::move(socket));
}

// Null when time is up. A connection that failed leaves the race with its error.
std::shared_ptr<TSocket> TAddressRace::WaitForOne(const TDeadline& deadline) {
  std::vector<pollfd> waits;
  for (const auto& socket : running_) waits.push_back({socket->Descriptor(), POLLOUT, 0});
  while (::poll(waits.data(), waits.size(), deadline.PollTimeout()) <= 0) {
    if (deadline.HasPassed()) return nullptr;
  }
  const auto ended = std::ranges::find_if(waits, [](const pollfd& wait) { return wait.revents; });
  const std::lock_guard guard(lock_);
  if (isCancelled_) running_.clear();
  if (isCancelled_) throw SocketException(sSocketNotConnected);
  // waits was filled in the order of running_, and only this thread changes that list, so the
  // positions agree.
  const auto place = running_.begin() + (ended - waits.begin());
  const auto socket = std::move(*place);
  running_.erase(place);
  int error = 0;
  socklen_t size = sizeof error;
  ::getsockopt(socket->Descriptor(), SOL_SOCKET, SO_ERROR, &error, &size);
  if (error != 0) throw SocketError(sConnectingFailed, error);
  running_.clear();  // else their hosts would wait for what we have to say
  return socket;
}

void TAddressRace::Cancel() {
  const std::lock_guard guard(lock_);
  // Never reset, so a cancelled race stays so, and addresses still to come fail in Start.
  isCancelled_ = true;
  for (const auto& socket : running_) ::shutdown(socket->Descriptor(), SHUT_RDWR);
}

}  // namespace vornask
