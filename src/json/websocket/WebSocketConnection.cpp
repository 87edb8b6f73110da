/*
 * Carries frames both ways over one transport. Senders take turns at a semaphore, which keeps the
 * fragments of one call together and guards the state of sending. The transport's callback reads
 * blocks, lets the frame reader cut them up, deals with pings and pongs and hands the frames on to
 * the owner. Pongs are counted under a lock of their own, so that counting them needs no turn at
 * sending. A failed write throws to its caller and bars further sending, while the end itself is
 * found by the receiving thread.
 */
#include "json/websocket/WebSocketConnection.h"

#include <algorithm>
#include <utility>

#include "json/websocket/WebSocketException.h"

namespace vornask {
namespace {

using enum TVlWebSocketFrameType;

constexpr std::size_t kBlockSize = 65536;

// Releases only what it has acquired: when the deadline passes first, the semaphore still belongs
// to another sender.
class TSendTurn {
 public:
  TSendTurn(TSimpleSemaphore& semaphore, const TDeadline& deadline)
      : semaphore_(semaphore), isMine_(semaphore.Acquire(deadline)) {}
  ~TSendTurn() {
    if (isMine_) semaphore_.Release();
  }
  TSendTurn(const TSendTurn&) = delete;
  TSendTurn& operator=(const TSendTurn&) = delete;

  explicit operator bool() const { return isMine_; }

 private:
  TSimpleSemaphore& semaphore_;
  const bool isMine_;
};

}  // namespace

void TWebSocketConnection::StartReceiving(std::function<bool(TWebSocketFrame)> onFrame,
                                          std::function<void(std::exception_ptr)> onFailure) {
  transport_->SetAsyncReceive(
      [this, onFrame = std::move(onFrame), onFailure = std::move(onFailure)] {
        // Set before frames are handed on, since onFrame may call Ping, which mustn't wait for an
        // answer on this thread.
        receiver_ = std::this_thread::get_id();
        std::exception_ptr error;
        try {
          return Receive(onFrame);
        } catch (const std::exception&) {
          error = std::current_exception();
        }
        if (!isDisconnected_) onFailure(std::move(error));
        return false;
      });
}

bool TWebSocketConnection::Receive(const std::function<bool(TWebSocketFrame)>& onFrame) {
  using namespace std::chrono_literals;
  block_.resize(kBlockSize);
  // A server that goes on sending doesn't put the end off.
  const auto checkEnd = [this] {
    if (end_ && end_->HasPassed()) throw WebSocketException(sServerNotResponded);
  };
  do {
    checkEnd();
    // Without an end this only looks whether data is there, and if not, gives the thread back with
    // true. With one it waits up to the deadline. A transport that is no longer connected is still
    // read for its last bytes, until a read gives 0.
    if (!transport_->WaitForData(end_.value_or(TDeadline::After(0ms))) &&
        transport_->GetConnected()) {
      if (end_) throw WebSocketException(sServerNotResponded);
      return true;
    }
    const std::size_t count = transport_->ReadNoWait(block_);
    if (count == 0) RaiseConnectionLost();
    TByteView data(block_.data(), count);
    // A block may hold several frames or only part of one, which the reader keeps until the next
    // block. Control frames are dealt with first because onFrame gets the payload moved away.
    for (TWebSocketFrame frame; reader_.Read(data, frame);) {
      ControlFrameReceived(frame);
      if (isDisconnected_ || !onFrame(std::move(frame))) return false;
      checkEnd();
    }
    // A TLS session that has ended tells of it only here.
  } while (end_ || !transport_->GetConnected());
  return true;
}

void TWebSocketConnection::ControlFrameReceived(const TWebSocketFrame& frame) {
  if (frame.Type == ftPing) AnswerPing(frame.Payload);
  if (frame.Type != ftPong) return;
  const std::lock_guard guard(pongLock_);
  ++pongCount_;
  answerDue_ = TDeadline::Never();
  pongArrived_.notify_all();
}

// A server need not wait for the answer, and what it said before it left still counts.
void TWebSocketConnection::AnswerPing(TByteView payload) {
  try {
    SendControl(payload, ftPong, TDeadline::Never());
  } catch (const std::exception&) {
    if (!isServerGone_) throw;
  }
}

void TWebSocketConnection::SendData(TByteView data, TVlWebSocketFrameType type, bool endOfMessage,
                                    std::size_t maxFragment) {
  // Kept for all fragments of this call, so a control frame gets in only between two calls.
  const TSendTurn turn(sending_, TDeadline::Never());
  if (saidClose_) throw WebSocketException(sClientClosed);
  if (isMessageOpen_ && type != message_)
    throw WebSocketException("The MessageType argument is not equal to the previous value");
  message_ = type;
  // The type goes out with the first frame only. 10 bytes of text with a maxFragment of 4 make
  // ftText with 4 bytes, then ftContinue with 4 and with 2, the last one final if endOfMessage is
  // set.
  if (isMessageOpen_) type = ftContinue;
  isMessageOpen_ = !endOfMessage;
  if (maxFragment == 0) maxFragment = data.size();
  // Runs once for empty data too, so that an empty part can end a message.
  do {
    const TByteView part = data.first(std::min(maxFragment, data.size()));
    data = data.subspan(part.size());
    Write(part, type, endOfMessage && data.empty());
    type = ftContinue;
  } while (!data.empty());
}

bool TWebSocketConnection::SendControl(TByteView payload, TVlWebSocketFrameType type,
                                       const TDeadline& deadline) {
  const TSendTurn turn(sending_, deadline);
  if (!turn || saidClose_) return false;
  // It is false at this point, so other frame types leave it as it was.
  saidClose_ = type == ftClose;
  Write(payload, type, true);
  return true;
}

bool TWebSocketConnection::Ping(TByteView payload, const TDeadline& deadline) {
  std::unique_lock guard(pongLock_);
  // Read before the ping goes out, or a quick answer would be taken for an old one. Payloads
  // aren't compared: the next pong will do, whichever ping it answers.
  const std::uint64_t pongCount = pongCount_;
  guard.unlock();
  if (!SendControl(payload, ftPing, deadline) || IsReceivingThread()) return false;
  guard.lock();
  deadline.Wait(pongArrived_, guard, [&] { return pongCount_ != pongCount || isDisconnected_; });
  return pongCount_ != pongCount && !isDisconnected_;
}

void TWebSocketConnection::SendHeartBeat(std::chrono::seconds timeout) {
  {
    const std::lock_guard guard(pongLock_);
    // With a timeout of 120 seconds and a ping every 15, the deadline stays 120 seconds after the
    // first unanswered ping; later ones don't move it.
    if (answerDue_.IsNever() && expectsAnswers_) answerDue_ = TDeadline::After(timeout);
  }
  SendControl({}, ftPing, TDeadline::After(timeout));
}

TDeadline TWebSocketConnection::GetAnswerDue() const {
  const std::lock_guard guard(pongLock_);
  return answerDue_;
}

bool TWebSocketConnection::WaitForRoom() {
  if (!Room->IsFull()) return Room->Wait();
  // This thread reads no pongs while it waits, so the deadline is lifted and heart-beats set no
  // new one. Otherwise a slow application would look like a silent server. Afterwards the time
  // counts from the next heart-beat.
  ExpectAnswers(false);
  const bool hasRoom = Room->Wait();
  ExpectAnswers(true);
  return hasRoom;
}

void TWebSocketConnection::ExpectAnswers(bool expect) {
  const std::lock_guard guard(pongLock_);
  expectsAnswers_ = expect;
  answerDue_ = TDeadline::Never();
}

// The caller must hold the turn at sending, which guards frame_ and saidClose_.
void TWebSocketConnection::Write(TByteView payload, TVlWebSocketFrameType type, bool isFinal) {
  BuildFrame(frame_, payload, type, isFinal);
  try {
    transport_->Write(frame_);
  } catch (const std::exception& error) {
    // Behind half a frame nothing can be understood. The receiving thread finds the end: if the
    // server made it, behind its last words, which closing would discard.
    saidClose_ = true;
    isServerGone_ = IsClosing(error) || !transport_->GetConnected();
    if (!isServerGone_) transport_->Close();
    throw;
  }
}

bool TWebSocketConnection::Disconnect() noexcept {
  {
    const std::lock_guard guard(pongLock_);
    // Set under the lock that Ping waits with. Otherwise it could change between Ping's look at it
    // and its sleep, and the wake-up would be lost.
    if (isDisconnected_.exchange(true)) return false;
    pongArrived_.notify_all();
  }
  Room->StopWaiting();
  transport_->Close();
  return true;
}

}  // namespace vornask
