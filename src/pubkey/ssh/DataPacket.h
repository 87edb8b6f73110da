// What has arrived and isn't taken yet.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "foundation/Bytes.h"

namespace vornask {

class TDataPacket {
 public:
  bool HasData() const { return readPosition_ < writePosition_; }
  std::span<std::uint8_t> GetUnread();
  void Take(std::size_t count);  // at most what is unread

  // Room for at least so many bytes behind the unread ones. What was written there is then added.
  std::span<std::uint8_t> EnsureSpace(std::size_t count);
  void Add(std::size_t count);

 private:
  TBytes data_;
  std::size_t readPosition_ = 0, writePosition_ = 0;
};

}  // namespace vornask
