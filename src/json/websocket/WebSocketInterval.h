// The thread that keeps a WebSocket client connected: its heart-beat finds connections that are
// dead, and its watch-dog replaces those that were lost.
#pragma once

#include <chrono>
#include <exception>
#include <optional>

#include "json/websocket/WebSocketHandshake.h"
#include "net/VlThread.h"

namespace vornask {

class TVlWebSocketClient;
class TWebSocketConnection;

class TVlWSConnectionIntervalThread {
 public:
  explicit TVlWSConnectionIntervalThread(TVlWebSocketClient& client)
      : client_(client), thread_([this] { return Execute(); }) {}

  void Wake() { thread_.Wake(); }  // the client's state has changed

 private:
  struct TSeries {  // of attempts to connect again
    int AttemptsLeft;
    std::chrono::milliseconds Pause;
    TDeadline Next;
  };

  // They answer when there will be something to do.
  TDeadline Execute();
  TDeadline KeepAlive(const TVlHeartBeatOptions& options, TWebSocketConnection& connection);
  void SendPing(const TVlHeartBeatOptions& options, TWebSocketConnection& connection);
  TDeadline Reconnect(const TVlWatchDogOptions& options);
  TDeadline AfterFailure(const TVlWatchDogOptions& options, std::exception_ptr error);

  TVlWebSocketClient& client_;
  std::optional<TDeadline> nextPing_;
  std::optional<TSeries> series_;
  TIntervalThread thread_;  // last: it uses the others
};

}  // namespace vornask
