#include "foundation/CancellationToken.h"

#include <algorithm>
#include <exception>

#include "foundation/OperationExceptions.h"

namespace vornask {

using enum TVlCancellationTokenState;

void TVlCancellationToken::ThrowIfCancellationRequested() const {
  if (IsCancellationRequested()) throw OperationCanceledException("Operation canceled");
}

std::optional<TVlCancellationToken::TRegistration> TVlCancellationToken::TakeFirst() {
  const std::lock_guard guard(lock_);
  if (callbacks_.empty()) return std::nullopt;
  const TRegistration first = callbacks_.front();
  callbacks_.erase(callbacks_.begin());
  return first;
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
  while (const auto registration = TakeFirst()) {
    try {
      registration->Callback(registration->Argument);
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
  callbacks_.clear();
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
  const std::lock_guard guard(lock_);
  std::erase(callbacks_, TRegistration{callback, argument});
}

void TVlCancellationToken::Wait(std::chrono::milliseconds timeout) {
  cancelled_.WaitFor(timeout);
  ThrowIfCancellationRequested();
}

}  // namespace vornask
