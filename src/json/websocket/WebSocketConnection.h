// An open connection that carries frames: it keeps their order on the way out, calls its owner with
// each one that arrives, and answers pings.
//
// Construct, StartReceiving, use. Everything but that is for all threads. StopReceiving must come
// before the last holder lets go.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "foundation/SimpleSemaphore.h"
#include "http/VlSecureConnection.h"
#include "json/websocket/WebSocketFrame.h"
#include "json/websocket/WebSocketRoom.h"

namespace vornask {

class TWebSocketConnection {
 public:
  TWebSocketConnection(std::unique_ptr<TVlSecureConnection> transport, std::size_t maxPayload,
                       std::shared_ptr<TWebSocketRoom> room)
      : Room(std::move(room)), transport_(std::move(transport)), reader_(maxPayload) {}

  const std::shared_ptr<TWebSocketRoom> Room;  // for what has arrived

  // Both are called by the connection's own thread. False: nothing more is wanted. What goes wrong,
  // the end of the transport and what onFrame throws included, ends it too; after Disconnect nobody
  // hears of it.
  void StartReceiving(std::function<bool(TWebSocketFrame)> onFrame,
                      std::function<void(std::exception_ptr)> onFailure);
  void StopReceiving() { transport_->SetAsyncReceive(nullptr); }  // waits, unless its thread calls
  bool IsReceivingThread() const { return receiver_ == std::this_thread::get_id(); }
  // On the receiving thread, which can't wait for frames itself: the next ones must come in time.
  void ExpectEnd(const TDeadline& deadline) { end_ = deadline; }

  // A message, or a part of it, in frames of at most so many bytes; 0: one frame.
  void SendData(TByteView data, TVlWebSocketFrameType type, bool endOfMessage,
                std::size_t maxFragment);
  // Control frames may go between those of a message, but wait only so long for other senders.
  // False when they take longer, and after a close frame: then nothing may follow.
  bool SendControl(TByteView payload, TVlWebSocketFrameType type, const TDeadline& deadline);
  bool Ping(TByteView payload, const TDeadline& deadline);  // whether it is answered in time
  // A ping for whose answer nobody waits here. The time counts from the first one without any.
  void SendHeartBeat(std::chrono::seconds timeout);
  TDeadline GetAnswerDue() const;  // never while none is missing
  // For the receiving thread: TWebSocketRoom::Wait(), during which answers may have come unread.
  bool WaitForRoom();

  void SetTimeout(int seconds) { transport_->SetTimeout(seconds); }
  bool GetIsSecure() const { return transport_->GetIsSecure(); }
  bool Disconnect() noexcept;  // true for the first who does

 private:
  bool Receive(const std::function<bool(TWebSocketFrame)>& onFrame);
  void ControlFrameReceived(const TWebSocketFrame& frame);
  void AnswerPing(TByteView payload);
  void Write(TByteView payload, TVlWebSocketFrameType type, bool isFinal);

  const std::unique_ptr<TVlSecureConnection> transport_;
  std::atomic<bool> isDisconnected_ = false;
  std::atomic<bool> isServerGone_ = false;  // as a write has found

  TSimpleSemaphore sending_;  // guards what follows
  TBytes frame_;
  bool isMessageOpen_ = false;
  TVlWebSocketFrameType message_ = TVlWebSocketFrameType::ftBinary;
  bool saidClose_ = false;

  void ExpectAnswers(bool expect);

  mutable std::mutex pongLock_;  // guards the next four
  std::condition_variable pongArrived_;
  std::uint64_t pongCount_ = 0;
  TDeadline answerDue_ = TDeadline::Never();
  bool expectsAnswers_ = true;

  std::atomic<std::thread::id> receiver_;
  TWebSocketFrameReader reader_;  // this and the others are the receiving thread's
  TBytes block_;
  std::optional<TDeadline> end_;
};

}  // namespace vornask
