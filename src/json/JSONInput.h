// What the readers read: a text or document in memory, or a stream, of which only a window lies in
// memory. It refers to either, which must outlive it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

#include "foundation/Stream.h"

namespace vornask {

class TJSONInput {
 public:
  explicit TJSONInput(std::string_view all)
      : next_(all.data()), end_(next_ + all.size()), endPosition_(std::ssize(all)) {}
  // Reads ahead, but never more than `count` bytes from the stream's position on.
  explicit TJSONInput(TStream& stream,
                      std::int64_t count = std::numeric_limits<std::int64_t>::max())
      : stream_(&stream), left_(count) {}
  TJSONInput(const TJSONInput&) = delete;
  TJSONInput& operator=(const TJSONInput&) = delete;

  // Bytes taken so far.
  std::int64_t GetPosition() const { return endPosition_ - (end_ - next_); }

  // What lies in memory of the rest. Views of it hold until more is read.
  std::string_view Rest() const { return {next_, static_cast<std::size_t>(end_ - next_)}; }
  // Reads more of the stream behind the rest. False at the end.
  bool ReadMore();
  // Whether the rest has so many bytes, after reading what is missing.
  bool Has(std::size_t count) {
    while (Rest().size() < count)
      if (!ReadMore()) return false;
    return true;
  }
  void Skip(std::size_t count) { next_ += count; }  // of the rest

  // GoBack returns to where Remember was called. All from there on stays in memory until then, or
  // until Forget.
  void Remember() { remembered_ = GetPosition(); }
  void Forget() { remembered_ = kNowhere; }
  void GoBack() {
    next_ = end_ - (endPosition_ - remembered_);
    Forget();
  }
  void SetLeft(std::int64_t count) { left_ = count; }  // of the stream

 private:
  static constexpr std::int64_t kNowhere = std::numeric_limits<std::int64_t>::max();

  const char* next_ = nullptr;
  const char* end_ = nullptr;
  std::int64_t endPosition_ = 0;
  std::int64_t remembered_ = kNowhere;
  TStream* stream_ = nullptr;
  std::int64_t left_ = 0;
  std::string window_;
};

}  // namespace vornask
