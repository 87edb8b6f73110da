// What the engine hands out: objects, whose handles are given back once, texts and bytes behind a
// handle, and statuses.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "engine/bridge/AdoNetApi.h"
#include "foundation/Variant.h"

namespace vornask {

// Throws EAdoNetError with the reason when the engine can't be called any more.
[[noreturn]] void ThrowEngineStopped();
inline void CheckEngineRuns() {
  if (EngineStopped.load(std::memory_order_relaxed)) [[unlikely]]
    ThrowEngineStopped();
}

// Owns one engine handle and gives it back through the entry `Release`, whose status doesn't count.
template <auto Release>
class TEngineHandle {
 public:
  TEngineHandle(const TAdoNetApi& api, TAdoNetApi::Handle handle) : api_(&api), handle_(handle) {}
  TEngineHandle(TEngineHandle&& other) noexcept
      : api_(other.api_), handle_(std::exchange(other.handle_, nullptr)) {}
  TEngineHandle& operator=(TEngineHandle&&) = delete;
  ~TEngineHandle() {
    if (handle_ && !EngineStopped.load(std::memory_order_relaxed)) (api_->*Release)(handle_);
  }

  const TAdoNetApi& Api() const { return *api_; }
  TAdoNetApi::Handle Get() const { return handle_; }

 private:
  const TAdoNetApi* api_;
  TAdoNetApi::Handle handle_;
};

// An engine object: the base of the classes through which the rest of the system works with the
// engine. It owns its handle; the call table must outlive it. Not for two threads at a time.
template <auto Release>
class TEngineObject {
 public:
  using THandle = TEngineHandle<Release>;

  explicit TEngineObject(THandle handle) : handle_(std::move(handle)) {}
  TEngineObject(const TEngineObject&) = delete;
  TEngineObject& operator=(const TEngineObject&) = delete;

  TAdoNetApi::Handle GetHandle() const { return handle_.Get(); }
  const TAdoNetApi& GetApi() const { return handle_.Api(); }

 protected:
  ~TEngineObject() = default;

 private:
  THandle handle_;
};

// Text or bytes that the engine answered with, read in the engine's own memory: Get() holds as long
// as the object lives. A null handle, a null pointer and a count below 1 all mean nothing. The text
// comes as it is, a lone surrogate included.
template <class View, auto Read, auto Release>
class TEngineBuffer {
 public:
  TEngineBuffer(const TAdoNetApi& api, TAdoNetApi::Handle handle) : handle_(api, handle) {
    if (!handle) return;
    std::int32_t count = 0;
    const auto* units = (api.*Read)(handle, &count);
    if (units && count > 0) view_ = View(units, static_cast<std::size_t>(count));
  }
  View Get() const { return view_; }

 private:
  TEngineHandle<Release> handle_;
  View view_;
};

using TEngineText =
    TEngineBuffer<std::u16string_view, &TAdoNetApi::GetStringPtr, &TAdoNetApi::ReleaseString>;
using TEngineBytes = TEngineBuffer<std::span<const std::uint8_t>, &TAdoNetApi::GetBufferPtr,
                                   &TAdoNetApi::ReleaseBuffer>;

std::string EngineStringFromHandle(const TAdoNetApi& api, TAdoNetApi::Handle handle);  // UTF-8
TBytes EngineBytesFromHandle(const TAdoNetApi& api, TAdoNetApi::Handle handle);

// Throws what a negative status stands for: Exception for a handle that isn't valid, otherwise
// EAdoNetError with the text that the engine keeps for `handle`.
[[noreturn]] void ThrowEngineError(const TAdoNetApi& api, TAdoNetApi::Status status,
                                   TAdoNetApi::Handle handle);
inline void CheckEngineStatus(const TAdoNetApi& api, TAdoNetApi::Status status,
                              TAdoNetApi::Handle handle) {
  if (status < 0) [[unlikely]]
    ThrowEngineError(api, status, handle);
}

}  // namespace vornask
