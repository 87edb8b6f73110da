// Events that reach their owner on a thread of their own, or as he wants them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace vornask {

enum class TVlEventCallMode : std::uint8_t { ecAsynchronous, ecSynchronous, ecDirectly };
class TAsyncEvents {
 public:
  static std::shared_ptr<TAsyncEvents> Shared();  // one thread for all; the last holder ends it
  void Notify(TVlEventCallMode mode, const void* owner, std::function<void()> event);
  void Cancel(const void* owner);  // waits for a running one, unless it is the caller
};

}  // namespace vornask
