// Lets one thread ask for the end of what another is doing. The long operation tests the token or
// registers a callback that interrupts it. All operations may come from any thread; callbacks run
// without a lock held and may use the token.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>
#include <vector>

#include "foundation/Event.h"

namespace vornask {

enum class TVlCancellationTokenState { ctsInited, ctsNotifying, ctsCanceled };

class TVlCancellationToken {
 public:
  using TCallback = void (*)(void* argument);

  static constexpr bool CanBeCanceled() { return true; }
  bool IsCancellationRequested() const { return state_ != TVlCancellationTokenState::ctsInited; }
  void ThrowIfCancellationRequested() const;  // OperationCanceledException

  // Runs every callback once. If some fail, the others still run, and an AggregateException reports
  // them all. A second call does nothing.
  void Cancel();
  // Makes the token as new, without callbacks.
  void Reset();

  // The same callback and argument register once. On a cancelled token the callback runs at once.
  void Register(TCallback callback, void* argument);
  // A callback that is running in another thread at this moment runs on to its end.
  void Unregister(TCallback callback, void* argument);

  // Returns when the time is over, or throws OperationCanceledException as soon as it is cancelled.
  void Wait(std::chrono::milliseconds timeout);

 private:
  struct TRegistration {
    TCallback Callback;
    void* Argument;
    bool operator==(const TRegistration&) const = default;
  };

  std::optional<TRegistration> TakeFirst();

  std::mutex lock_;  // guards the callbacks and changes of the state
  std::atomic<TVlCancellationTokenState> state_ = TVlCancellationTokenState::ctsInited;
  std::vector<TRegistration> callbacks_;
  TEvent cancelled_;
};

}  // namespace vornask
