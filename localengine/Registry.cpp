/*
 * Moves slots between a free list for each kind of object and the handles that a host holds.
 * TakeSlot and Publish bring a slot into use, Enter and Leave bracket a call, and Release ends the
 * handle; Free then puts the slot back.
 */
#include "Registry.h"

#include <algorithm>
#include <new>

namespace vornask::local_engine {

constinit Registry Registry::registry_;
// Stops the build if a new member would need a destructor to run at exit.
static_assert(std::is_trivially_destructible_v<Registry>);

Registry::Slot& Registry::TakeSlot(Kind& kind) {
  std::uint64_t first = kind.firstFree.load(std::memory_order_acquire);
  while (const auto number = static_cast<std::uint32_t>(first)) {
    Slot& slot = slots_[number - 1];
    const std::uint64_t next = slot.nextFree.load(std::memory_order_relaxed);
    // The raised count makes this fail if the list changed since it was read, even if the same
    // slot is first again.
    if (Replace(kind.firstFree, first, (first / kGeneration + 1) * kGeneration | next)) return slot;
  }
  return MakeSlot(kind);
}

Registry::Slot& Registry::MakeSlot(Kind& kind) {
  const std::lock_guard lock(mutex_);
  if (!slots_) slots_ = std::allocator<Slot>().allocate(kMostSlots);
  if (used_ == kMostSlots) throw std::bad_alloc();
  Slot& slot = *std::construct_at(&slots_[used_]);
  slot.kind = &kind;
  slot.number = used_;
  // Comes last, since Find reads a slot without the lock once its number is below used_.
  used_.store(slot.number + 1, std::memory_order_release);
  return slot;
}

Handle Registry::Publish(Slot& slot) {
  const std::uint64_t state = slot.state.load(std::memory_order_relaxed) | kLive;
  slot.state.store(state, std::memory_order_release);
  return reinterpret_cast<Handle>(state | slot.number);  // NOLINT
}

Registry::Slot* Registry::Enter(Handle handle, const Kind* kind) const {
  Slot* slot = Find(handle, kind);
  if (!slot) return nullptr;
  std::uint64_t state = slot->state.load(std::memory_order_acquire);
  do {
    if (!IsCurrent(state, handle)) return nullptr;  // released meanwhile
  } while (!Replace(slot->state, state, state + 1));
  return slot;
}

void Registry::Leave(Slot& slot) {
  std::uint64_t state = slot.state.load(std::memory_order_acquire);
  while (!Replace(slot.state, state, state - 1)) {
  }
  if (static_cast<std::uint32_t>(state) == 1) Free(slot);  // its handle was released meanwhile
}

Status Registry::Release(const Kind& kind, Handle handle) {
  Slot* slot = Find(handle, &kind);
  if (!slot) return kBadHandle;
  std::uint64_t state = slot->state.load(std::memory_order_acquire);
  do {
    // A second release fails here, as the first one raised the generation.
    if (!IsCurrent(state, handle)) return kBadHandle;
  } while (!Replace(slot->state, state, state + kGeneration - kLive));
  if (static_cast<std::uint32_t>(state) == kLive) Free(*slot);  // else the last call will
  return kSuccess;
}

void Registry::Free(Slot& slot) {
  if (slot.kind->clear && slot.object)
    slot.kind->clear(slot.object.get());
  else
    slot.object.reset();  // which may release others
  slot.error.reset();
  auto& firstFree = slot.kind->firstFree;
  // Read only after the object is gone: its destructor may free slots of this kind, and an older
  // value would lose them from the list.
  std::uint64_t first = firstFree.load(std::memory_order_relaxed);
  do {
    slot.nextFree.store(static_cast<std::uint32_t>(first), std::memory_order_relaxed);
  } while (!Replace(firstFree, first, (first / kGeneration + 1) * kGeneration | (slot.number + 1)));
}

void Registry::SetError(Handle handle, std::string text) {
  const Use<Any> use(handle);
  if (!use) return;
  // Declared after `use`, so the lock is let go before leaving, which may free the object and run
  // its destructor.
  const std::lock_guard lock(mutex_);
  use.slot_->error = std::make_unique<std::string>(std::move(text));
}

std::string Registry::GetError(Handle handle) {
  const Use<Any> use(handle);
  if (!use) return {};
  const std::lock_guard lock(mutex_);
  return use.slot_->error ? *use.slot_->error : std::string();
}

// A snapshot: the lock holds off new slots, but handles may still come and go in existing ones.
std::int32_t Registry::LiveHandles() {
  const std::lock_guard lock(mutex_);
  return static_cast<std::int32_t>(std::count_if(
      slots_, slots_ + used_, [](const Slot& slot) { return (slot.state & kLive) != 0; }));
}

}  // namespace vornask::local_engine
