// A lock for one thread at a time that waits only so long. Its owner may acquire it again and
// releases it as often.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "foundation/Deadline.h"
#include "foundation/Exceptions.h"

namespace vornask {

class TSimpleSemaphore {
 public:
  // False when the time ran out; 0 tries once.
  bool Acquire(std::chrono::milliseconds timeout) { return Acquire(TDeadline::After(timeout)); }
  bool Acquire(const TDeadline& deadline) {
    const auto self = std::this_thread::get_id();
    std::unique_lock guard(lock_);
    if (!deadline.Wait(released_, guard, [&] { return depth_ == 0 || owner_ == self; }))
      return false;
    owner_ = self;
    ++depth_;
    return true;
  }

  void Release() {
    const std::lock_guard guard(lock_);
    Assert(depth_ > 0 && owner_ == std::this_thread::get_id());
    if (--depth_ == 0) released_.notify_one();
  }

 private:
  std::mutex lock_;
  std::condition_variable released_;
  std::thread::id owner_;
  int depth_ = 0;
};

}  // namespace vornask
