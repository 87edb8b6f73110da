#include "json/websocket/WebSocketRoom.h"

namespace vornask {
namespace {

// Bytes that a frame takes besides its payload while it waits for its event.
constexpr std::size_t kFrameCost = 208;

}  // namespace

TWebSocketRoom::TStay::TStay(std::shared_ptr<TWebSocketRoom> room, std::size_t size)
    : room_(std::move(room)), size_(kFrameCost + size) {
  const std::lock_guard guard(room_->waiting_->Lock);
  room_->waiting_->Size += size_;
}

TWebSocketRoom::TStay::~TStay() {
  const std::lock_guard guard(room_->waiting_->Lock);
  room_->waiting_->Size -= size_;
  room_->waiting_->Changed.notify_all();
}

bool TWebSocketRoom::IsFull() const {
  const std::lock_guard guard(waiting_->Lock);
  return waiting_->Size > maxSize_;
}

bool TWebSocketRoom::Wait() {
  std::unique_lock guard(waiting_->Lock);
  waiting_->Changed.wait(guard, [&] { return waiting_->Size <= maxSize_ || isEnding_; });
  isLeftOut_ = isLeftOut_ || waiting_->Size > maxSize_;
  return !isLeftOut_;
}

void TWebSocketRoom::StopWaiting() {
  const std::lock_guard guard(waiting_->Lock);
  isEnding_ = true;
  waiting_->Changed.notify_all();
}

}  // namespace vornask
