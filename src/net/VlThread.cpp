/*
 * Repeats the work on its own thread, sleeping in between until the returned deadline, a Wake or
 * the destructor.
 */
#include "net/VlThread.h"

#include <exception>
#include <utility>

namespace vornask {

TIntervalThread::TIntervalThread(std::function<TDeadline()> work)
    : thread_([this, work = std::move(work)] {
        try {
          Run(work);
        } catch (const std::exception&) {
        }
      }) {}

TIntervalThread::~TIntervalThread() {
  {
    const std::lock_guard guard(lock_);
    isEnding_ = true;
    changed_.notify_all();
  }
  thread_.join();
}

void TIntervalThread::Wake() {
  const std::lock_guard guard(lock_);
  isWoken_ = true;
  changed_.notify_all();
}

void TIntervalThread::Run(const std::function<TDeadline()>& work) {
  std::unique_lock guard(lock_);
  while (!isEnding_) {
    // Cleared before the work starts, not after: a Wake during the work then stays set and ends
    // the following wait at once.
    isWoken_ = false;
    guard.unlock();
    const TDeadline next = work();
    guard.lock();
    next.Wait(changed_, guard, [this] { return isWoken_ || isEnding_; });
  }
}

}  // namespace vornask
