// Messages that wait for an application that asks for them. For all threads.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/Deadline.h"
#include "json/websocket/WebSocketRoom.h"

namespace vornask {

enum class TVlWebSocketMessageType : std::uint8_t { mtBinary, mtText, mtClose };

struct TVlWebSocketDataFrame {
  TBytes Data;
  TVlWebSocketMessageType MessageType = TVlWebSocketMessageType::mtBinary;
  bool EndOfMessage = false;
  TWebSocketRoom::TStayPtr Stay = {};
};

class TWebSocketQueue {
 public:
  struct TReceived {
    std::size_t Count = 0;
    TVlWebSocketMessageType MessageType = TVlWebSocketMessageType::mtBinary;
    bool EndOfMessage = false;
  };

  void Start();  // empty, for a new connection
  void End();    // what is there can still be received, and nobody waits for more
  void Add(TVlWebSocketDataFrame frame);

  // Bytes of the first message. Nothing when the time is over; WebSocketException at the end.
  std::optional<TReceived> Receive(std::span<std::uint8_t> target, const TDeadline& deadline);
  // The frames of the whole first message, waiting so long for each. When they don't come, or
  // there is no room for all, a WebSocketException; then those that are there stay, unless the
  // close frame is behind them.
  std::vector<TVlWebSocketDataFrame> ReceiveMessage(std::chrono::milliseconds timeout);

 private:
  bool WaitForFrames(std::unique_lock<std::mutex>& guard, std::size_t count,
                     const TDeadline& deadline);

  std::mutex lock_;
  std::condition_variable changed_;
  std::deque<TVlWebSocketDataFrame> frames_;
  std::size_t position_ = 0;  // in the first one
  bool hasEnded_ = false;
};

// As the client's time-outs count: a negative one is without limit.
inline TDeadline GetWaitEnd(std::chrono::milliseconds timeout) {
  return timeout.count() < 0 ? TDeadline::Never() : TDeadline::After(timeout);
}

}  // namespace vornask
