#include "Registry.h"

#include <utility>

namespace vornask::local_engine {

Registry& Registry::Get() {
  static Registry& registry = *new Registry;
  return registry;
}

Handle Registry::Add(const std::type_info* type, std::shared_ptr<void> object) {
  const std::lock_guard lock(mutex_);
  if (firstFree_ == kNone) {
    slots_.emplace_back().nextFree = kNone;
    firstFree_ = static_cast<std::uint32_t>(slots_.size() - 1);
  }
  const std::uint32_t index = firstFree_;
  Slot& slot = slots_[index];
  firstFree_ = slot.nextFree;
  ++live_;
  slot.type = type;
  slot.object = std::move(object);
  return reinterpret_cast<Handle>(std::uintptr_t{slot.generation} << 32 | index);  // NOLINT
}

Status Registry::Release(const std::type_info* type, Handle handle) {
  std::shared_ptr<void> object;  // destroyed after the lock is open again: it may release others
  const std::lock_guard lock(mutex_);
  Slot* slot = FindSlot(handle);
  if (!slot || slot->type != type) return kBadHandle;
  object = std::move(slot->object);
  slot->type = nullptr;
  slot->error.clear();
  if (++slot->generation == 0) slot->generation = 1;  // a handle is never null
  slot->nextFree = std::exchange(firstFree_, static_cast<std::uint32_t>(slot - slots_.data()));
  --live_;
  return kSuccess;
}

void Registry::SetError(Handle handle, std::string text) {
  const std::lock_guard lock(mutex_);
  if (Slot* slot = FindSlot(handle)) slot->error = std::move(text);
}

std::string Registry::GetError(Handle handle) {
  const std::lock_guard lock(mutex_);
  const Slot* slot = FindSlot(handle);
  return slot ? slot->error : std::string();
}

std::int32_t Registry::LiveHandles() {
  const std::lock_guard lock(mutex_);
  return live_;
}

}  // namespace vornask::local_engine
