// A thread that does some work again and again, at times that the work itself sets.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "foundation/Deadline.h"

namespace vornask {

class TIntervalThread {
 public:
  // The work says when it wants to run again. It first runs at once; an exception ends it.
  explicit TIntervalThread(std::function<TDeadline()> work);
  ~TIntervalThread();  // waits for running work, so not from there
  TIntervalThread(const TIntervalThread&) = delete;
  TIntervalThread& operator=(const TIntervalThread&) = delete;

  void Wake();  // runs the work now, or once more when it is running

 private:
  void Run(const std::function<TDeadline()>& work);

  std::mutex lock_;
  std::condition_variable changed_;
  bool isWoken_ = false;
  bool isEnding_ = false;
  std::thread thread_;
};

}  // namespace vornask
