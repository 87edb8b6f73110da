// Events that reach their owner on a thread of their own, or as he wants them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace vornask {

// ecSynchronous is for hosts with a main thread that waits for such calls. This one has none, so
// that they run like direct ones.
enum class TVlEventCallMode : std::uint8_t { ecAsynchronous, ecSynchronous, ecDirectly };

// One thread calls the queued events in their order. Who sends any keeps a reference, and cancels
// his events before he goes.
class TAsyncEvents {
 public:
  static std::shared_ptr<TAsyncEvents> Shared();  // one thread for all; the last holder ends it
  // What was queued before still runs.
  ~TAsyncEvents();
  TAsyncEvents(const TAsyncEvents&) = delete;
  TAsyncEvents& operator=(const TAsyncEvents&) = delete;

  // What a queued event throws is lost.
  void Notify(TVlEventCallMode mode, const void* owner, std::function<void()> event);
  void Cancel(const void* owner);  // waits for a running one, unless it is the caller

 private:
  struct TQueue;
  TAsyncEvents();

  std::shared_ptr<TQueue> queue_;
};

}  // namespace vornask
