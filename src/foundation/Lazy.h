// A value that is made when it is first asked for.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

namespace vornask {

// For many threads: one makes it while the others wait. If that throws, the next one tries again;
// std::call_once promises the same, but hangs afterwards in some C libraries.
template <class T>
class TLazy {
 public:
  template <class Make>
  const T& Get(const Make& make) const {
    if (!isMade_.load(std::memory_order_acquire)) {
      const std::lock_guard guard(lock_);
      if (!value_) {
        value_.emplace(make());
        isMade_.store(true, std::memory_order_release);
      }
    }
    return *value_;
  }

 private:
  mutable std::mutex lock_;
  mutable std::optional<T> value_;
  mutable std::atomic<bool> isMade_ = false;
};

}  // namespace vornask
