// Lets one thread ask for the end of what another is doing. The long operation tests the token or
// registers a callback that interrupts it. All operations may come from any thread; callbacks run
// without a lock held and may use the token.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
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
  // Afterwards the callback neither runs nor will: one that runs in another thread at this moment
  // is waited for, so hold no lock that it takes.
  void Unregister(TCallback callback, void* argument);

  // Returns when the time is over, or throws OperationCanceledException as soon as it is cancelled.
  void Wait(std::chrono::milliseconds timeout);

 private:
  struct TRegistration {
    TCallback Callback;
    void* Argument;
    std::thread::id Runner = {};  // the thread in which it runs; it stays listed until the end
    bool operator==(const TRegistration&) const = default;
  };

  bool RunNext();  // false: none is left

  std::mutex lock_;                   // guards the callbacks and changes of the state
  std::condition_variable finished_;  // a callback
  std::atomic<TVlCancellationTokenState> state_ = TVlCancellationTokenState::ctsInited;
  std::vector<TRegistration> callbacks_;
  TEvent cancelled_;
};

// Interrupts an operation, from the cancelling thread, while the guard lives. Its end waits for an
// interrupt that runs, so that what the interrupt uses may go right after it.
class TCancellationGuard {
 public:
  // Without a token nothing happens. A token that is cancelled already interrupts at once.
  TCancellationGuard(TVlCancellationToken* token, std::function<void()> interrupt)
      : token_(token), interrupt_(std::move(interrupt)) {
    if (token_) token_->Register(Interrupt, this);
  }
  ~TCancellationGuard() {
    if (token_) token_->Unregister(Interrupt, this);
  }
  TCancellationGuard(const TCancellationGuard&) = delete;
  TCancellationGuard& operator=(const TCancellationGuard&) = delete;

 private:
  static void Interrupt(void* self) { static_cast<TCancellationGuard*>(self)->interrupt_(); }

  TVlCancellationToken* token_;
  std::function<void()> interrupt_;
};

}  // namespace vornask
