// Every object, text and buffer that the engine hands out, behind an opaque handle.
//
// A handle is a slot number and the slot's generation, never an address: a released, stale or
// invented handle, or one of another kind, is recognised and answered as such. Each handle is
// released once; the object behind it lives on while another handle, another object or a running
// call needs it. One lock guards the registry, so handles may be used from any thread; one object
// belongs to one thread at a time, except that a command may be cancelled from anywhere.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <typeinfo>
#include <vector>

namespace vornask::local_engine {

using Handle = void*;
using Status = std::int32_t;

constexpr Status kSuccess = 0;
constexpr Status kFailure = -1;
constexpr Status kBadHandle = -100;

class Registry {
 public:
  // The one registry. It is never destroyed, since a host may release handles while it exits.
  static Registry& Get();

  // A new handle for the object; null for none.
  template <class T>
  Handle Add(std::shared_ptr<T> object) {
    return object ? Add(&typeid(T), std::move(object)) : nullptr;
  }

  // The object, or null unless the handle is live and of this kind.
  template <class T>
  std::shared_ptr<T> Find(Handle handle) {
    const std::lock_guard lock(mutex_);
    const Slot* slot = FindSlot(handle);
    if (!slot || slot->type != &typeid(T)) return nullptr;
    return std::static_pointer_cast<T>(slot->object);
  }

  template <class T>
  Status Release(Handle handle) {
    return Release(&typeid(T), handle);
  }

  // The text of the last failure of a call on this handle.
  void SetError(Handle handle, std::string text);
  std::string GetError(Handle handle);

  std::int32_t LiveHandles();

 private:
  struct Slot {
    std::uint32_t generation = 1;
    const std::type_info* type = nullptr;  // null while the slot is free
    std::shared_ptr<void> object;
    std::string error;
    std::uint32_t nextFree = 0;
  };
  static constexpr std::uint32_t kNone = 0xFFFFFFFF;

  Handle Add(const std::type_info* type, std::shared_ptr<void> object);
  Status Release(const std::type_info* type, Handle handle);

  Slot* FindSlot(Handle handle) {
    const auto number = reinterpret_cast<std::uintptr_t>(handle);
    const auto index = static_cast<std::uint32_t>(number);
    if (index >= slots_.size()) return nullptr;
    Slot& slot = slots_[index];
    return slot.type && slot.generation == number >> 32 ? &slot : nullptr;
  }

  std::mutex mutex_;
  std::vector<Slot> slots_;
  std::uint32_t firstFree_ = kNone;
  std::int32_t live_ = 0;
};

}  // namespace vornask::local_engine
