// Objects that record buffers and variants hold by reference: blobs, variant values, object values.
// The count is intrusive, since a record buffer can hold nothing but a pointer, and not atomic: a
// shared object is used by one thread at a time.
#pragma once

#include <cstdint>
#include <utility>

namespace vornask {

class TSharedObject {
 public:
  TSharedObject() = default;
  TSharedObject(const TSharedObject&) = delete;
  TSharedObject& operator=(const TSharedObject&) = delete;

  void AddRef() { ++refCount_; }
  void Release() {
    if (--refCount_ == 0) delete this;
  }
  std::int32_t RefCount() const { return refCount_; }

 protected:
  virtual ~TSharedObject() = default;

 private:
  std::int32_t refCount_ = 0;
};

// Owns one reference.
template <class T>
class Ref {
 public:
  Ref() = default;
  explicit Ref(T* object) : object_(object) {
    if (object_) object_->AddRef();
  }
  Ref(const Ref& other) : Ref(other.object_) {}
  Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  Ref(const Ref<U>& other) : Ref(other.get()) {}  // NOLINT: a reference to a derived class
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Ref() {
    if (object_) object_->Release();
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  bool operator==(const Ref& other) const { return object_ == other.object_; }

  // Gives the reference to the caller, for storage in a record buffer.
  T* Detach() { return std::exchange(object_, nullptr); }
  // Takes over a reference that somebody already counted.
  static Ref Attach(T* object) {
    Ref ref;
    ref.object_ = object;
    return ref;
  }

 private:
  T* object_ = nullptr;
};

template <class T, class... Args>
Ref<T> MakeRef(Args&&... args) {
  return Ref<T>(new T(std::forward<Args>(args)...));
}

}  // namespace vornask
