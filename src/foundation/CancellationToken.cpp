#include "foundation/CancellationToken.h"

#include <algorithm>
#include <exception>
#include <memory>

#include "foundation/OperationExceptions.h"

namespace vornask {

using enum TVlCancellationTokenState;

void TVlCancellationToken::ThrowIfCancellationRequested() const {
  if (IsCancellationRequested()) throw OperationCanceledException("Operation canceled");
}

bool TVlCancellationToken::RunNext() {
  std::unique_lock guard(lock_);
  const auto next = std::find_if(callbacks_.begin(), callbacks_.end(),
                                 [](const auto& each) { return each.Runner == std::thread::id(); });
  if (next == callbacks_.end()) return false;
  next->Runner = std::this_thread::get_id();
  const TRegistration running = *next;
  const auto finish = [&](void*) {
    guard.lock();
    std::erase(callbacks_, running);
    finished_.notify_all();
  };
  const std::unique_ptr<void, decltype(finish)> whateverHappens(this, finish);
  guard.unlock();
  running.Callback(running.Argument);
  return true;
}

void TVlCancellationToken::Cancel() {
  {
    const std::lock_guard guard(lock_);
    if (state_ != ctsInited) return;
    state_ = ctsNotifying;
    cancelled_.SetEvent();
  }
  // Taken one by one, so that one unregistered meanwhile isn't called any more.
  std::vector<std::exception_ptr> errors;
  for (bool more = true; more;) {
    try {
      more = RunNext();
    } catch (const std::exception&) {
      errors.push_back(std::current_exception());
    }
  }
  {
    const std::lock_guard guard(lock_);
    if (state_ == ctsNotifying) state_ = ctsCanceled;
  }
  if (!errors.empty()) throw AggregateException(std::move(errors));
}

void TVlCancellationToken::Reset() {
  const std::lock_guard guard(lock_);
  state_ = ctsInited;
  std::erase_if(callbacks_, [](const auto& each) { return each.Runner == std::thread::id(); });
  cancelled_.ResetEvent();
}

void TVlCancellationToken::Register(TCallback callback, void* argument) {
  const TRegistration registration{callback, argument};
  {
    const std::lock_guard guard(lock_);
    if (state_ == ctsInited) {
      if (std::find(callbacks_.begin(), callbacks_.end(), registration) == callbacks_.end())
        callbacks_.push_back(registration);
      return;
    }
  }
  callback(argument);
}

void TVlCancellationToken::Unregister(TCallback callback, void* argument) {
  std::unique_lock guard(lock_);
  std::erase(callbacks_, TRegistration{callback, argument});
  finished_.wait(guard, [&] {
    return std::none_of(callbacks_.begin(), callbacks_.end(), [&](const auto& each) {
      return each.Callback == callback && each.Argument == argument &&
             each.Runner != std::this_thread::get_id();
    });
  });
}

void TVlCancellationToken::Wait(std::chrono::milliseconds timeout) {
  cancelled_.WaitFor(timeout);
  ThrowIfCancellationRequested();
}

}  // namespace vornask
