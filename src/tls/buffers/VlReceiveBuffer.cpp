#include "tls/buffers/VlReceiveBuffer.h"

#include <algorithm>

namespace vornask {

using enum TVlErrorCode;

std::span<std::uint8_t> TReceiveBuffer::Run(std::size_t index) const {
  if (index >= length_) return {};
  const std::size_t place = start_ + index;
  const std::size_t offset = place % blockSize_;
  return {blocks_[place / blockSize_].get() + offset,
          std::min(blockSize_ - offset, length_ - index)};
}

void TReceiveBuffer::Write(TByteView data) {
  if (data.empty()) return;
  {
    const std::lock_guard guard(lock_);
    while (!data.empty()) {
      const std::size_t end = start_ + length_;
      if (end == blocks_.size() * blockSize_)
        blocks_.push_back(std::make_unique_for_overwrite<std::uint8_t[]>(blockSize_));
      const std::size_t count = std::min(data.size(), blockSize_ - end % blockSize_);
      std::copy_n(data.begin(), count, blocks_.back().get() + end % blockSize_);
      length_ += count;
      data = data.subspan(count);
    }
    changed_.notify_all();
  }
  const std::lock_guard guard(eventLock_);
  if (const auto event = onDataReceived_) event();
}

void TReceiveBuffer::SetClosed() {
  const std::lock_guard guard(lock_);
  closed_ = true;
  changed_.notify_all();
}

std::size_t TReceiveBuffer::Take(std::size_t limit, const std::function<void(TByteView)>& sink) {
  std::size_t taken = 0;
  std::unique_lock guard(lock_);
  while (taken < limit && length_ > 0) {
    const std::span<std::uint8_t> run = Run(0);
    const std::size_t count = std::min(run.size(), limit - taken);
    guard.unlock();  // the writer only adds bytes behind these
    sink(run.first(count));
    guard.lock();
    taken += count;
    length_ -= count;
    start_ += count;
    if (start_ < blockSize_) continue;
    start_ = 0;
    // The last block is used again.
    if (blocks_.size() > 1) blocks_.pop_front();
  }
  return taken;
}

std::size_t TReceiveBuffer::Read(std::span<std::uint8_t> target) {
  auto next = target.begin();
  return Take(target.size(),
              [&](TByteView run) { next = std::copy(run.begin(), run.end(), next); });
}

std::size_t TReceiveBuffer::Skip(std::size_t count) {
  return Take(count, [](TByteView) {});
}

std::size_t TReceiveBuffer::ReadToStream(TStream& stream) {
  return Take(std::numeric_limits<std::size_t>::max(),
              [&](TByteView run) { stream.WriteBuffer(run); });
}

std::size_t TReceiveBuffer::DataLength() const {
  const std::lock_guard guard(lock_);
  return length_;
}

TVlErrorCode TReceiveBuffer::WaitForDataEx(std::size_t count, const TDeadline& deadline) {
  std::unique_lock guard(lock_);
  if (!deadline.Wait(changed_, guard, [&] { return length_ >= count || closed_; }))
    return seConnectionTimeout;
  return length_ >= count ? seSuccess : seSocketClosed;
}

std::uint8_t TReceiveBuffer::PeekByte(std::size_t index) const {
  const std::lock_guard guard(lock_);
  const std::span<std::uint8_t> run = Run(index);
  if (run.empty()) throw EVlError(seNotEnoughData);
  return run.front();
}

std::optional<std::size_t> TReceiveBuffer::IndexOf(std::uint8_t value, std::size_t start) const {
  const std::lock_guard guard(lock_);
  while (start < length_) {
    const std::span<std::uint8_t> run = Run(start);
    const auto found = std::find(run.begin(), run.end(), value);
    start += static_cast<std::size_t>(found - run.begin());
    if (found != run.end()) return start;
  }
  return std::nullopt;
}

void TReceiveBuffer::SetOnDataReceived(std::function<void()> event) {
  const std::lock_guard guard(eventLock_);
  onDataReceived_ = std::move(event);
}

}  // namespace vornask
