// One end for a whole operation, however many waits it takes.
#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <limits>
#include <mutex>

namespace vornask {

class TDeadline {
 public:
  using TClock = std::chrono::steady_clock;

  static TDeadline Never() { return TDeadline(TClock::time_point::max()); }
  static TDeadline After(std::chrono::milliseconds timeout) {
    const auto now = TClock::now();
    // A time-out that reaches past the clock's range has no end.
    return timeout >= std::chrono::floor<std::chrono::milliseconds>(TClock::time_point::max() - now)
               ? Never()
               : TDeadline(now + timeout);
  }
  // As options count them: 0 is without limit.
  static TDeadline AfterSeconds(int seconds) {
    return seconds == 0 ? Never() : After(std::chrono::seconds(seconds));
  }

  static TDeadline Earlier(const TDeadline& a, const TDeadline& b) {
    return a.end_ < b.end_ ? a : b;
  }

  bool IsNever() const { return end_ == TClock::time_point::max(); }
  bool HasPassed() const { return !IsNever() && TClock::now() >= end_; }
  TClock::time_point GetEnd() const { return end_; }

  // What is left in milliseconds, as poll(2) takes it: 0 once it has passed, -1 without limit.
  int PollTimeout() const {
    if (IsNever()) return -1;
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end_ - TClock::now()).count();
    return static_cast<int>(std::clamp<std::int64_t>(left, 0, std::numeric_limits<int>::max()));
  }

  // Whether the condition held before the end. The farthest end is no time to wait until: the
  // system's own call would overflow.
  template <class Condition>
  bool Wait(std::condition_variable& changed, std::unique_lock<std::mutex>& guard,
            Condition condition) const {
    if (!IsNever()) return changed.wait_until(guard, end_, condition);
    changed.wait(guard, condition);
    return true;
  }

 private:
  explicit TDeadline(TClock::time_point end) : end_(end) {}

  TClock::time_point end_;
};

}  // namespace vornask
