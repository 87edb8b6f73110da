// A text or bytes on their way to the host, which reads them behind a handle of their own. Nearly
// every cell needs one for a moment, so its memory stays for the next.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

namespace vornask::local_engine {

template <class Unit>
class Content {
 public:
  std::span<const Unit> Get() const { return {units_.get(), size_}; }

  // Replaces the content by units that `write` puts to its argument, returning their end. There is
  // room for `most` of them.
  template <class Write>
  void Set(std::size_t most, Write write) {
    if (most > capacity_) {
      units_ = std::make_unique_for_overwrite<Unit[]>(most);
      capacity_ = most;
    }
    size_ = static_cast<std::size_t>(write(units_.get()) - units_.get());
  }

  // For the next content, which may be long in coming: much memory isn't held for it.
  void Clear() {
    size_ = 0;
    if (capacity_ <= kKept) return;
    units_.reset();
    capacity_ = 0;
  }

 private:
#ifdef __SANITIZE_ADDRESS__
  static constexpr std::size_t kKept = 0;  // so that reading a released text is noticed
#else
  static constexpr std::size_t kKept = 65536;
#endif

  std::unique_ptr<Unit[]> units_;
  std::size_t capacity_ = 0;
  std::size_t size_ = 0;
};

using TextContent = Content<char16_t>;
using BytesContent = Content<std::uint8_t>;

}  // namespace vornask::local_engine
