#include "json/websocket/WebSocketQueue.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "json/websocket/WebSocketException.h"

namespace vornask {
namespace {

using enum TVlWebSocketMessageType;

[[noreturn]] void RaiseNotEnoughData() {
  throw WebSocketException("There is no enough data to read");
}

}  // namespace

void TWebSocketQueue::Start() {
  const std::lock_guard guard(lock_);
  frames_.clear();
  position_ = 0;
  hasEnded_ = false;
}

void TWebSocketQueue::End() {
  const std::lock_guard guard(lock_);
  hasEnded_ = true;
  changed_.notify_all();
}

void TWebSocketQueue::Add(TVlWebSocketDataFrame frame) {
  const std::lock_guard guard(lock_);
  frames_.push_back(std::move(frame));
  changed_.notify_all();
}

bool TWebSocketQueue::WaitForFrames(std::unique_lock<std::mutex>& guard, std::size_t count,
                                    const TDeadline& deadline) {
  return deadline.Wait(changed_, guard, [&] {
    return frames_.size() >= count || hasEnded_ ||
           (!frames_.empty() && frames_.front().Stay->IsRoomFull());
  });
}

std::optional<TWebSocketQueue::TReceived> TWebSocketQueue::Receive(std::span<std::uint8_t> target,
                                                                   const TDeadline& deadline) {
  std::unique_lock guard(lock_);
  if (!WaitForFrames(guard, 1, deadline)) return std::nullopt;
  if (frames_.empty()) RaiseNotEnoughData();
  TReceived received{.MessageType = frames_.front().MessageType};
  while (received.Count < target.size() && !received.EndOfMessage && !frames_.empty()) {
    const TVlWebSocketDataFrame& frame = frames_.front();
    // A close frame may end a message that was never finished.
    if (frame.MessageType != received.MessageType) break;
    const std::size_t rest = frame.Data.size() - position_;
    const std::size_t count = std::min(target.size() - received.Count, rest);
    std::copy_n(frame.Data.begin() + static_cast<std::ptrdiff_t>(position_), count,
                target.begin() + static_cast<std::ptrdiff_t>(received.Count));
    received.Count += count;
    position_ += count;
    if (count < rest) break;
    received.EndOfMessage = frame.EndOfMessage;
    frames_.pop_front();
    position_ = 0;
  }
  return received;
}

std::vector<TVlWebSocketDataFrame> TWebSocketQueue::ReceiveMessage(
    std::chrono::milliseconds timeout) {
  std::unique_lock guard(lock_);
  std::size_t count = 0;
  do {
    if (!WaitForFrames(guard, count + 1, GetWaitEnd(timeout)) || frames_.size() <= count)
      RaiseNotEnoughData();
    if (count > 0 && frames_[count].MessageType == mtClose) {
      frames_.erase(frames_.begin(), frames_.begin() + static_cast<std::ptrdiff_t>(count));
      position_ = 0;
      RaiseNotEnoughData();
    }
  } while (!frames_[count++].EndOfMessage);

  TBytes& first = frames_.front().Data;
  first.erase(first.begin(), first.begin() + static_cast<std::ptrdiff_t>(position_));
  position_ = 0;
  const auto end = frames_.begin() + static_cast<std::ptrdiff_t>(count);
  std::vector<TVlWebSocketDataFrame> message(std::make_move_iterator(frames_.begin()),
                                             std::make_move_iterator(end));
  frames_.erase(frames_.begin(), end);
  return message;
}

}  // namespace vornask
