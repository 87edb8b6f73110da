#include "net/AsyncReceiver.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <array>
#include <cerrno>
#include <utility>

namespace vornask {

void TAsyncReceiver::Set(std::shared_ptr<const TSocket> socket, std::function<bool()> onReadable) {
  if (runner_ == std::this_thread::get_id()) {
    if (!onReadable) ended_ = true;
    const std::lock_guard guard(lock_);
    next_ = std::move(onReadable);
    return;
  }
  const std::lock_guard setting(settingLock_);
  if (thread_.joinable()) {
    ended_ = true;
    ::eventfd_write(wake_->Descriptor(), 1);
    thread_.join();
  }
  if (!onReadable) return;
  wake_ = std::make_unique<TSocket>(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
  if (wake_->Descriptor() == -1) throw SocketError(sWaitingFailed, errno);
  next_ = std::move(onReadable);
  ended_ = false;
  thread_ = std::thread([this, socket = std::move(socket)] {
    runner_ = std::this_thread::get_id();
    try {
      Run(*socket);
    } catch (const std::exception&) {  // a handler without a way to tell its owner
    }
    runner_ = std::thread::id();
  });
}

std::function<bool()> TAsyncReceiver::TakeNext() {
  const std::lock_guard guard(lock_);
  return std::exchange(next_, nullptr);
}

void TAsyncReceiver::Run(const TSocket& socket) {
  std::array<pollfd, 2> waits = {pollfd{socket.Descriptor(), POLLIN, 0},
                                 pollfd{wake_->Descriptor(), POLLIN, 0}};
  std::function<bool()> handler = TakeNext();
  while (!ended_) {
    const bool goesOn = handler();
    if (auto next = TakeNext()) {
      handler = std::move(next);
      continue;
    }
    if (!goesOn || ended_) return;
    while (::poll(waits.data(), waits.size(), -1) == -1 && errno == EINTR) continue;
  }
}

}  // namespace vornask
