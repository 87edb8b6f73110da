// A WebSocket client (RFC 6455).
//
//   TVlWebSocketClient client("wss://example.com/feed");
//   client.OnMessage = [](TByteView data, TVlWebSocketMessageType, bool) { Show(data); };
//   client.Connect();
//   client.SendText("hello");
//   client.Close();
//
// Set the events before the first Connect. Without OnMessage, messages wait for Receive and
// ReceiveMessage. Every operation may come from every thread, an event's included, but the client
// goes neither in its own events nor while somebody else still uses it. One that goes without Close
// may take along what was sent last.
//
// Each event, except BeforeConnect and AfterConnect, which their caller runs, comes as
// EventsCallMode says: by default on one thread that serves all clients, or directly on the one
// that receives. There, Ping can't get its answer, and Close returns before the server's.
#pragma once

#include <condition_variable>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/Handler.h"
#include "json/websocket/WebSocketConnection.h"
#include "json/websocket/WebSocketException.h"
#include "json/websocket/WebSocketHandshake.h"
#include "json/websocket/WebSocketInterval.h"
#include "json/websocket/WebSocketQueue.h"
#include "json/websocket/WebSocketStatus.h"

namespace vornask {

enum class TVlWebSocketControlMessageType : std::uint8_t { cmtPing, cmtPong };

class TVlWebSocketClient {
 public:
  explicit TVlWebSocketClient(std::string requestUri = {});
  ~TVlWebSocketClient();
  TVlWebSocketClient(const TVlWebSocketClient&) = delete;
  TVlWebSocketClient& operator=(const TVlWebSocketClient&) = delete;

  TVlWebSocketSettings GetSettings() const;
  void SetSettings(const TVlWebSocketSettings& settings);  // WebSocketException unless closed
  void SetReadWriteTimeout(int seconds);                   // also while open, like the next one
  void SetMaxFragmentSize(std::uint32_t size);

  THandler<void()> BeforeConnect, AfterConnect, AfterDisconnect;
  THandler<void()> OnConnectFail;  // the watch-dog has given up
  THandler<void(std::exception_ptr)> OnAsyncError;
  // One call for each frame of a message. A close frame is one, too.
  THandler<void(TByteView data, TVlWebSocketMessageType, bool endOfMessage)> OnMessage;
  THandler<void(TVlWebSocketControlMessageType)> OnControlMessage;

  // WebSocketException for an answer that is none, and whatever the request throws. A closed client
  // may connect again.
  void Connect(TVlCancellationToken* token = nullptr) { Open(token, false); }
  void Connect(std::string requestUri, TVlCancellationToken* token = nullptr);
  // Says farewell and waits for the server to do so, but not longer than ReadWriteTimeout. Ends a
  // Connect that runs, and the watch-dog. WebSocketException when there was no connection yet.
  void Close(TVlWebSocketCloseStatus status = TVlWebSocketCloseStatus::csNormalClosure,
             std::string_view description = {});
  void Abort();  // the same without a word, and without that exception

  void Send(TByteView data, TVlWebSocketMessageType type, bool endOfMessage = true);
  void SendText(std::string_view text);
  void Ping(TByteView payload = {});  // WebSocketException when no answer comes in time
  void Pong();

  // A part of the first message, never of two; 0 when none has come in time. What arrived before
  // the end can still be received.
  std::size_t Receive(std::span<std::uint8_t> target, TVlWebSocketMessageType& type,
                      bool& endOfMessage);
  // The whole first message, waiting so long for each of its frames. One that is longer than
  // MaxWaitingSize may come only in parts.
  using TTimeout = std::optional<std::chrono::milliseconds>;  // without one: ReadWriteTimeout
  TBytes ReceiveMessage(TVlWebSocketMessageType& type, TTimeout timeout = {});
  void ReceiveMessage(TStream& stream, TVlWebSocketMessageType& type, TTimeout timeout = {});

  TVlWebSocketState GetState() const { return GetStatus().State; }
  TVlWebSocketCloseStatus GetCloseStatus() const {
    return CloseStatusFromCode(GetStatus().CloseCode);
  }
  TWebSocketStatus GetStatus() const;  // with the very code and description of the farewell
  std::string GetSubProtocol() const;
  std::string GetExtensions() const;
  TStrValueStringList GetResponseHeaders() const;  // of the opening answer
  bool GetIsSecure() const;

 private:
  friend class TVlWSConnectionIntervalThread;
  using TConnectionPtr = std::shared_ptr<TWebSocketConnection>;

  void Open(TVlCancellationToken* token, bool isReconnect);
  void Start(TWebSocketUpgrade upgrade, const TVlWebSocketSettings& settings,
             TVlCancellationToken& cancel);
  void Retire(TConnectionPtr connection);
  void Disconnect(TWebSocketConnection& connection);
  void SendCloseFrame(TWebSocketConnection& connection, int code, std::string_view description,
                      const TDeadline& deadline);
  void Fail(TWebSocketConnection& connection, TVlWebSocketCloseStatus status);

  bool FrameReceived(TWebSocketConnection& connection, TWebSocketFrame frame);
  void DataFrameReceived(TWebSocketConnection& connection, TWebSocketFrame frame);
  void CloseFrameReceived(TWebSocketConnection& connection, TWebSocketFrame frame);
  void HandleAsyncError(std::exception_ptr error);
  void Post(std::function<void()> event);        // as the call mode says
  void PostSafely(std::function<void()> event);  // whatever it throws

  TConnectionPtr GetConnection() const;
  TConnectionPtr UseConnection() const;  // WebSocketException without one
  TConnectionPtr UseOpenConnection() const;
  std::chrono::milliseconds CheckReceive() const;  // answers the time-out

  void WakeInterval();

  // For the interval thread
  struct TWatchedState {
    TVlHeartBeatOptions HeartBeat;
    TVlWatchDogOptions WatchDog;
    TConnectionPtr OpenConnection;  // or null
    bool IsLost;                    // and wanted back
  };
  TWatchedState GetWatchedState() const;
  void Reconnect() { Open(nullptr, true); }
  void GiveUp();

  const std::shared_ptr<TAsyncEvents> events_ = TAsyncEvents::Shared();
  const std::shared_ptr<TWebSocketRoom::TWaiting> waiting_ =
      std::make_shared<TWebSocketRoom::TWaiting>();
  TWebSocketQueue queue_;

  mutable std::mutex lock_;  // guards what follows; held neither in events nor while sending
  std::condition_variable changed_;
  TVlWebSocketSettings settings_;
  TWebSocketStatus status_;
  bool isEnding_ = false;                             // the client itself
  bool isWatched_ = false;                            // by the interval thread
  std::shared_ptr<TVlCancellationToken> connecting_;  // ends the Connect that runs
  TConnectionPtr connection_;                         // also a closed one, until the next
  std::shared_ptr<const TWebSocketUpgrade> upgrade_;  // how it began
  std::unique_ptr<TVlWSConnectionIntervalThread> interval_;
};

}  // namespace vornask
