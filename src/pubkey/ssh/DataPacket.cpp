/*
 * Keeps received bytes in one buffer, unread between readPosition_ and writePosition_: EnsureSpace
 * and Add extend them, Take consumes them from the front.
 */
#include "pubkey/ssh/DataPacket.h"

#include <algorithm>

namespace vornask {

std::span<std::uint8_t> TDataPacket::GetUnread() {
  return std::span(data_).subspan(readPosition_, writePosition_ - readPosition_);
}

void TDataPacket::Take(std::size_t count) {
  CheckedRange(GetUnread(), 0, count);
  readPosition_ += count;
}

std::span<std::uint8_t> TDataPacket::EnsureSpace(std::size_t count) {
  // With 100 bytes, 60 read and 90 written, a request for 50 moves 30 to the front and needs no
  // growth. Spans handed out earlier no longer hold.
  if (data_.size() - writePosition_ < count) {
    std::copy(data_.begin() + static_cast<std::ptrdiff_t>(readPosition_),
              data_.begin() + static_cast<std::ptrdiff_t>(writePosition_), data_.begin());
    writePosition_ -= readPosition_;
    readPosition_ = 0;
    if (data_.size() - writePosition_ < count) data_.resize(writePosition_ + count);
  }
  return std::span(data_).subspan(writePosition_);
}

void TDataPacket::Add(std::size_t count) {
  CheckedRange(std::span(data_), writePosition_, count);
  writePosition_ += count;
}

}  // namespace vornask
