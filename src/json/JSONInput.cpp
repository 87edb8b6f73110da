/*
 * Moves the window of a stream on: drops what was taken, keeps the rest and what Remember asked
 * for, and reads up to 64 KB behind that.
 */
#include "json/JSONInput.h"

#include <algorithm>
#include <span>

namespace vornask {

bool TJSONInput::ReadMore() {
  if (!stream_ || left_ == 0) return false;
  constexpr std::int64_t kBlockSize = 1 << 16;
  const std::int64_t position = GetPosition();
  // Without Remember, remembered_ lies beyond any position, so just the rest is kept.
  const auto kept = static_cast<std::size_t>(endPosition_ - std::min(position, remembered_));
  window_.erase(0, window_.size() - kept);
  window_.resize(kept + static_cast<std::size_t>(std::min(left_, kBlockSize)));
  // The string may have moved, so both pointers are set anew.
  end_ = window_.data() + kept;
  next_ = end_ - (endPosition_ - position);

  const std::size_t count = stream_->Read(
      std::span(reinterpret_cast<std::uint8_t*>(window_.data()), window_.size()).subspan(kept));
  window_.resize(kept + count);
  end_ += count;
  endPosition_ += static_cast<std::int64_t>(count);
  left_ -= static_cast<std::int64_t>(count);
  return count > 0;
}

}  // namespace vornask
