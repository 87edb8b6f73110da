#include "net/AsyncReceiver.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <array>
#include <cerrno>
#include <utility>

namespace vornask {

void TAsyncReceiver::Set(std::shared_ptr<const TSocket> socket, std::function<bool()> onReadable) {
  if (runner_ == std::this_thread::get_id()) {
    next_ = std::move(onReadable);
    isReplaced_ = true;
    return;
  }
  const std::lock_guard setting(settingLock_);
  if (thread_.joinable()) {
    ended_ = true;
    Wake();
    thread_.join();
  }
  next_ = std::move(onReadable);
  if (!next_) return;
  {
    const std::lock_guard guard(wakeLock_);
    wake_ = std::make_unique<TSocket>(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (wake_->Descriptor() == -1) throw SocketError(sWaitingFailed, errno);
  }
  ended_ = false;
  thread_ = std::thread([this, socket = std::move(socket)] {
    runner_ = std::this_thread::get_id();
    try {
      Run(socket.get());
    } catch (const std::exception&) {  // a handler without a way to tell its owner
    }
    runner_ = std::thread::id();
  });
}

void TAsyncReceiver::Wake() {
  const std::lock_guard guard(wakeLock_);
  if (wake_) ::eventfd_write(wake_->Descriptor(), 1);
}

void TAsyncReceiver::Run(const TSocket* socket) {
  std::array<pollfd, 2> waits = {pollfd{socket ? socket->Descriptor() : -1, POLLIN, 0},
                                 pollfd{wake_->Descriptor(), POLLIN, 0}};
  isReplaced_ = true;
  for (std::function<bool()> handler; !ended_;) {
    if (std::exchange(isReplaced_, false)) handler = std::exchange(next_, nullptr);
    if (!handler) return;
    const bool goesOn = handler();
    if (isReplaced_) continue;
    if (!goesOn || ended_ || !socket) return;
    while (::poll(waits.data(), waits.size(), -1) == -1 && errno == EINTR) continue;
    if (eventfd_t count; waits[1].revents != 0) ::eventfd_read(waits[1].fd, &count);
  }
}

}  // namespace vornask
