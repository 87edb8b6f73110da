// Every object, text and buffer that the engine hands out, behind an opaque handle.
//
// A handle is a slot number and the slot's generation, never an address: a released, stale or
// invented handle, or one of another kind, is recognised and answered as such. Each handle is
// released once; the object behind it lives on while another handle, another object or a running
// call needs it. Handles may be used from any thread; one object belongs to one thread at a time,
// except that a command may be cancelled from anywhere.
//
// A host calls for every cell, so nothing here takes a lock on that way. The state of a slot is one
// atomic word, and a slot stays where it is for ever: whoever finds the handle's generation in the
// word counts itself into it, and whoever then leaves or releases last frees the object.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <ext/atomicity.h>
#include <memory>
#include <mutex>
#include <string>
#include <type_traits>
#include <utility>

namespace vornask::local_engine {

using Handle = void*;
using Status = std::int32_t;

constexpr Status kSuccess = 0;
constexpr Status kFailure = -1;
constexpr Status kBadHandle = -100;

// False if there may be others.
inline bool IsOnlyThread() { return __gnu_cxx::__is_single_threaded(); }

class Registry {
  struct Slot;
  struct Kind;
  struct Any;  // an object of whichever kind

 public:
  // The one registry. It is never destroyed, since a host may release handles while it exits.
  static Registry& Get() { return registry_; }

  // A new handle for the object; null for none.
  template <class T>
  Handle Add(std::shared_ptr<T> object) {
    if (!object) return nullptr;
    Slot& slot = TakeSlot(kKind<T>);
    slot.object = std::move(object);
    return Publish(slot);
  }

  // A new handle for an object that `fill` gives its content. Objects of such a kind, which have a
  // Clear(), aren't freed but filled again.
  template <class T, class Fill>
  Handle AddFilled(Fill fill) {
    Slot& slot = TakeSlot(kKind<T>);
    try {
      if (!slot.object) slot.object = std::make_shared<T>();
      fill(*static_cast<T*>(slot.object.get()));
    } catch (...) {
      Free(slot);
      throw;
    }
    return Publish(slot);
  }

  // The object behind a handle, which lives at least as long as this; nothing unless the handle is
  // live and of this kind.
  template <class T>
  class Use {
   public:
    explicit Use(Handle handle)
        : slot_(Get().Enter(handle, std::is_same_v<T, Any> ? nullptr : &kKind<T>)) {}
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;
    ~Use() {
      if (slot_) Leave(*slot_);
    }

    explicit operator bool() const { return slot_ != nullptr; }
    T& operator*() const { return *static_cast<T*>(slot_->object.get()); }
    std::shared_ptr<T> Share() const { return std::static_pointer_cast<T>(slot_->object); }

   private:
    friend Registry;
    Slot* slot_;
  };

  // The same for the only thread there is: it can't release what it is using.
  template <class T>
  class Peek {
   public:
    explicit Peek(Handle handle) : slot_(Get().Find(handle, &kKind<T>)) {}

    explicit operator bool() const { return slot_ != nullptr; }
    T& operator*() const { return *static_cast<T*>(slot_->object.get()); }

   private:
    const Slot* slot_;
  };

  template <class T>
  Status Release(Handle handle) {
    return Release(kKind<T>, handle);
  }

  // The text of the last failure of a call on this handle.
  void SetError(Handle handle, std::string text);
  std::string GetError(Handle handle);

  std::int32_t LiveHandles();

 private:
  // The slots of one kind of object. They are never used for another, so that a slot's kind can be
  // read at any time.
  struct Kind {
    // Of a list through Slot::nextFree: how often it changed, and the number of a slot plus one.
    // The count lets a thread notice that others took and returned the slot that it was about to
    // take.
    std::atomic<std::uint64_t> firstFree{0};
    // Makes a released object ready for the next handle; null where none is kept.
    void (*clear)(void* object) = nullptr;
  };
  template <class T>
  static constexpr Kind MakeKind() {
    if constexpr (requires(T object) { object.Clear(); })
      return {0, [](void* object) { static_cast<T*>(object)->Clear(); }};
    else
      return {};
  }
  template <class T>
  static inline constinit Kind kKind = MakeKind<T>();

  struct alignas(64) Slot {  // a cache line each, since threads use their own
    // The generation, whether its handle is live, and how many calls use the object.
    std::atomic<std::uint64_t> state{0};
    Kind* kind = nullptr;
    std::shared_ptr<void> object;
    std::unique_ptr<std::string> error;
    std::uint32_t number = 0;
    std::atomic<std::uint32_t> nextFree{0};
  };
  static constexpr std::uint64_t kGeneration = std::uint64_t{1} << 32;
  static constexpr std::uint64_t kLive = std::uint64_t{1} << 31;  // in handles too: none is null

  static constexpr std::uint32_t kMostSlots = 1 << 20;

  // compare_exchange for a value that was just read, without its cost while no other thread exists.
  template <class T>
  static bool Replace(std::atomic<T>& value, T& expected, T desired) {
    if (IsOnlyThread()) {
      value.store(desired, std::memory_order_relaxed);
      return true;
    }
    return value.compare_exchange_weak(expected, desired, std::memory_order_acq_rel,
                                       std::memory_order_acquire);
  }

  static bool IsCurrent(std::uint64_t state, Handle handle) {
    return (state ^ reinterpret_cast<std::uintptr_t>(handle)) < kLive;
  }
  // The slot of a live handle. No kind stands for any.
  [[gnu::always_inline]] Slot* Find(Handle handle, const Kind* kind) const {
    const auto number = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(handle)) ^
                        static_cast<std::uint32_t>(kLive);
    if (number >= used_.load(std::memory_order_acquire)) return nullptr;
    Slot& slot = slots_[number];
    const bool live = IsCurrent(slot.state.load(std::memory_order_acquire), handle);
    return live && (!kind || slot.kind == kind) ? &slot : nullptr;
  }
  // Finds the slot and counts a call into it.
  Slot* Enter(Handle handle, const Kind* kind) const;
  static void Leave(Slot& slot);

  Slot& TakeSlot(Kind& kind);
  Slot& MakeSlot(Kind& kind);
  static Handle Publish(Slot& slot);
  Status Release(const Kind& kind, Handle handle);
  static void Free(Slot& slot);

  static Registry registry_;

  // The memory for all slots is reserved at the first, and taken from the system as they are used.
  Slot* slots_ = nullptr;
  std::atomic<std::uint32_t> used_{0};
  std::mutex mutex_;  // of new slots and of all errors
};

}  // namespace vornask::local_engine
