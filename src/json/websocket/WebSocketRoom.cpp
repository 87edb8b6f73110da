#include "json/websocket/WebSocketRoom.h"

#include <utility>

namespace vornask {
namespace {

// Bytes that a frame takes besides its payload while it waits for its event.
constexpr std::size_t kFrameCost = 208;

}  // namespace

TWebSocketRoom::TStay::TStay(std::shared_ptr<TWebSocketRoom> room, std::size_t size)
    : room_(std::move(room)), size_(kFrameCost + size) {
  const std::lock_guard guard(room_->lock_);
  room_->size_ += size_;
}

TWebSocketRoom::TStay::~TStay() {
  const std::lock_guard guard(room_->lock_);
  room_->size_ -= size_;
  room_->changed_.notify_all();
}

bool TWebSocketRoom::IsFull() const {
  const std::lock_guard guard(lock_);
  return size_ > maxSize_;
}

bool TWebSocketRoom::Wait() {
  std::unique_lock guard(lock_);
  changed_.wait(guard, [&] { return size_ <= maxSize_ || isEnding_; });
  isLeftOut_ = isLeftOut_ || size_ > maxSize_;
  return !isLeftOut_;
}

void TWebSocketRoom::StopWaiting() {
  const std::lock_guard guard(lock_);
  isEnding_ = true;
  changed_.notify_all();
}

}  // namespace vornask
