// A flag that threads wait for. It stays set, and lets everybody through, until it is reset.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "foundation/Deadline.h"

namespace vornask {

class TEvent {
 public:
  explicit TEvent(bool isSet = false) : isSet_(isSet) {}

  void SetEvent() {
    const std::lock_guard guard(lock_);
    isSet_ = true;
    changed_.notify_all();
  }
  void ResetEvent() {
    const std::lock_guard guard(lock_);
    isSet_ = false;
  }

  void Wait() {
    std::unique_lock guard(lock_);
    changed_.wait(guard, [this] { return isSet_; });
  }
  // Whether it was set before the time ran out.
  bool WaitUntil(const TDeadline& deadline) {
    std::unique_lock guard(lock_);
    return deadline.Wait(changed_, guard, [this] { return isSet_; });
  }
  bool WaitFor(std::chrono::milliseconds timeout) { return WaitUntil(TDeadline::After(timeout)); }

 private:
  std::mutex lock_;
  std::condition_variable changed_;
  bool isSet_;
};

}  // namespace vornask
