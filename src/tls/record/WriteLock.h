// The lock of all who send in one session. A thread may take it again while it has it, and may give
// up waiting for it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "foundation/Deadline.h"

namespace vornask {

// As std::recursive_timed_mutex, whose timed waits the thread sanitizer doesn't see.
class TWriteLock {
 public:
  void lock() { LockUntil(TDeadline::Never()); }
  bool try_lock() { return LockUntil(TDeadline::After(std::chrono::milliseconds(0))); }
  bool try_lock_for(std::chrono::milliseconds time) { return LockUntil(TDeadline::After(time)); }

  void unlock() {
    const std::lock_guard guard(lock_);
    if (--depth_ == 0) freed_.notify_one();
  }

 private:
  bool LockUntil(const TDeadline& deadline) {
    std::unique_lock guard(lock_);
    const auto self = std::this_thread::get_id();
    if (!deadline.Wait(freed_, guard, [&] { return depth_ == 0 || owner_ == self; })) return false;
    owner_ = self;
    ++depth_;
    return true;
  }

  std::mutex lock_;
  std::condition_variable freed_;
  std::thread::id owner_;
  int depth_ = 0;
};

}  // namespace vornask
