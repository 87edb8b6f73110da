/*
 * Runs one WebSocket connection at a time, from the opening request to the farewell, and lets an
 * interval thread connect again. Open claims the attempt; Start publishes the connection under
 * lock_ and starts its receiving thread, whose frames go through FrameReceived to an event or to
 * queue_. Once there is a connection, Close, Abort, a failure and the server's close frame all
 * lead to Disconnect. The thread of an earlier connection may still call in, so its connection is
 * compared with connection_ before status_ or queue_ change. Helpers that take lock_ themselves
 * must be called without it.
 */
#include "json/websocket/VlWebSocketClient.h"

#include <algorithm>
#include <utility>

#include "foundation/Format.h"
#include "foundation/StreamUtils.h"

namespace vornask {
namespace {

using enum TVlWebSocketState;
using enum TVlWebSocketFrameType;
using enum TVlWebSocketMessageType;
using namespace std::chrono_literals;

// For the last word to a server that may hear nothing any more.
constexpr int kFarewellSeconds = 1;

std::chrono::milliseconds GetTimeout(const TVlWebSocketSettings& settings) {
  return std::chrono::seconds(settings.Options.ReadWriteTimeout);
}

}  // namespace

TVlWebSocketClient::TVlWebSocketClient(std::string requestUri) {
  settings_.RequestUri = std::move(requestUri);
}

TVlWebSocketClient::~TVlWebSocketClient() {
  std::unique_ptr<TVlWSConnectionIntervalThread> interval;
  {
    const std::lock_guard guard(lock_);
    isEnding_ = true;  // an event that connects again gets an error from here on
    // Taken out under the lock but destroyed without it, because that thread's calls into the
    // client need lock_, too.
    interval = std::move(interval_);
  }
  // Comes before the interval thread is destroyed, so that a reconnect it is just running gets
  // cancelled first.
  Abort();
  interval.reset();
  if (connection_) connection_->StopReceiving();
  // The first call waits for the threads of earlier connections, which may still post events.
  events_->Cancel(this);
  // Removes what those threads posted while the first call was waiting for them.
  events_->Cancel(this);
}

TVlWebSocketSettings TVlWebSocketClient::GetSettings() const {
  const std::lock_guard guard(lock_);
  return settings_;
}

void TVlWebSocketClient::SetSettings(const TVlWebSocketSettings& settings) {
  const std::lock_guard guard(lock_);
  if (!status_.IsInactive())
    throw WebSocketException("Changing an option is not allowed when the client is open");
  settings_ = settings;
}

void TVlWebSocketClient::SetReadWriteTimeout(int seconds) {
  const std::lock_guard guard(lock_);
  settings_.Options.ReadWriteTimeout = seconds;
  // A running connection gets the new value at once. Only there is a negative one raised to 0:
  // after -5, settings_ holds -5 and the connection 0.
  if (connection_) connection_->SetTimeout(std::max(seconds, 0));
}

void TVlWebSocketClient::SetMaxFragmentSize(std::uint32_t size) {
  const std::lock_guard guard(lock_);
  settings_.Options.MaxFragmentSize = size;
}

// The new address stays in the settings, so later reconnects use it as well. SetSettings throws
// before anything has changed if the client is still in use.
void TVlWebSocketClient::Connect(std::string requestUri, TVlCancellationToken* token) {
  TVlWebSocketSettings settings = GetSettings();
  settings.RequestUri = std::move(requestUri);
  SetSettings(settings);
  Connect(token);
}

void TVlWebSocketClient::Open(TVlCancellationToken* token, bool isReconnect) {
  const auto cancel = std::make_shared<TVlCancellationToken>();
  TVlWebSocketSettings settings;
  TConnectionPtr previous;
  {
    const std::lock_guard guard(lock_);
    // A reconnect that nobody wants any more, because Close came first or someone else has
    // connected, ends quietly instead of throwing.
    if (isReconnect && (!isWatched_ || !status_.IsInactive())) return;
    if (settings_.RequestUri.empty()) throw WebSocketException("The RequestUri cannot be empty");
    if (isEnding_) throw WebSocketException(sClientClosed);
    if (!status_.IsInactive())
      throw WebSocketException("The operation is not allowed when the client is open");
    status_ = {.State = sConnecting};
    // Set together with the state, so that Close and Abort find the token from the first moment of
    // the attempt and can cancel it.
    connecting_ = cancel;
    settings = settings_;
    // From here on, late calls from the earlier connection fail the comparison with connection_
    // and can't touch the status of the new one.
    previous = std::exchange(connection_, nullptr);
    if (previous) Retire(previous);
    upgrade_ = nullptr;
  }
  try {
    if (previous) Disconnect(*previous);
    queue_.Start();
    // The handler runs without the lock, and an exception from it counts as a failed attempt like
    // one from the request.
    BeforeConnect();
    // The attempt has its own token, which the caller's token, Close and Abort can each cancel.
    const TCancellationGuard forward(token, [&] { cancel->Cancel(); });
    Start(OpenWebSocket(settings, cancel.get()), settings, *cancel);
  } catch (...) {
    {
      const std::lock_guard guard(lock_);
      connecting_ = nullptr;
      // isWatched_ stays as it was, so a reconnect that fails doesn't by itself end the watch.
      status_.State = sAborted;
    }
    WakeInterval();  // this may have taken the place of an attempt of its own
    throw;
  }
  // Outside the try block: an exception from this handler reaches the caller but leaves the
  // connection open. Frames may already have arrived by now.
  AfterConnect();
}

void TVlWebSocketClient::Start(TWebSocketUpgrade upgrade, const TVlWebSocketSettings& settings,
                               TVlCancellationToken& cancel) {
  auto connection = std::make_shared<TWebSocketConnection>(
      std::move(upgrade.Connection), settings.Options.MaxReceivedFrameSize,
      std::make_shared<TWebSocketRoom>(settings.Options.MaxWaitingSize, waiting_));
  // What holds the connection lives as long as its thread.
  TWebSocketConnection& receiver = *connection;
  const bool isWatched = settings.HeartBeatOptions.Enabled || settings.WatchDogOptions.Enabled;
  std::unique_lock guard(lock_);
  // Close and Abort cancel while they hold lock_. Either they came first and this throws, before
  // any thread is started, or they come later and find connection_ set.
  cancel.ThrowIfCancellationRequested();
  // The destructor has taken its thread away already, and wouldn't wait for another in time.
  if (isWatched && !interval_ && !isEnding_)
    interval_ = std::make_unique<TVlWSConnectionIntervalThread>(*this);
  auto opened = std::make_shared<const TWebSocketUpgrade>(std::move(upgrade));
  // Others may end the connection as soon as they see it, and nobody could stop a thread that
  // started only then.
  connection->StartReceiving(
      [this, &receiver](TWebSocketFrame frame) {
        return FrameReceived(receiver, std::move(frame));
      },
      [this, &receiver](std::exception_ptr error) {
        TVlWebSocketCloseStatus status = TVlWebSocketCloseStatus::csAbnormalClosure;
        try {
          // Rethrowing is how the type of the error is found out. A WebSocketException brings its
          // own close status; other exceptions keep csAbnormalClosure.
          std::rethrow_exception(error);
        } catch (const WebSocketException& refusal) {
          status = refusal.CloseStatus;
        } catch (const std::exception&) {
        }
        // Posted ahead of Fail, so that OnAsyncError is queued before the AfterDisconnect that
        // Fail leads to.
        HandleAsyncError(std::move(error));
        Fail(receiver, status);
      });
  connecting_ = nullptr;
  // The receiving thread may be running already, but its callbacks wait for lock_ before they
  // compare, so even the first frame finds its connection here.
  connection_ = std::move(connection);
  upgrade_ = std::move(opened);
  isWatched_ = isWatched;
  status_.State = sOpen;
  guard.unlock();
  WakeInterval();
}

// The caller may be the connection's own thread, which can't wait for its own end. He holds the
// lock, so that a destructor finds either the connection or this event, and waits for that thread.
void TVlWebSocketClient::Retire(TConnectionPtr connection) {
  // A shared_ptr to null still calls its deleter when the last copy goes. So StopReceiving runs
  // whether the event is carried out or thrown away.
  std::shared_ptr<void> keeper(
      nullptr, [connection = std::move(connection)](void*) { connection->StopReceiving(); });
  // The event has nothing to do; its destruction counts. It is asynchronous whatever
  // EventsCallMode says, to get off the calling thread.
  events_->Notify(TVlEventCallMode::ecAsynchronous, this, [keeper = std::move(keeper)] {});
}

void TVlWebSocketClient::Disconnect(TWebSocketConnection& connection) {
  // Several threads may end the same connection. Whoever gets false here leaves, and so posts no
  // AfterDisconnect.
  if (!connection.Disconnect()) return;
  {
    const std::lock_guard guard(lock_);
    // If a newer connection has taken its place, the status and the queue belong to that one and
    // must stay as they are.
    if (connection_.get() == &connection) {
      status_.TransportClosed();
      queue_.End();
    }
    // Wakes a Close that waits for the server's answer.
    changed_.notify_all();
  }
  WakeInterval();
  PostSafely(AfterDisconnect);
}

void TVlWebSocketClient::SendCloseFrame(TWebSocketConnection& connection, int code,
                                        std::string_view description, const TDeadline& deadline) {
  {
    const std::lock_guard guard(lock_);
    // Returns without an error when the connection was replaced or the status no longer allows
    // sending, so callers needn't ask first.
    if (connection_.get() != &connection || !status_.MaySend()) return;
    status_.CloseCode = code;
    status_.CloseDescription = description;
  }
  // Runs after a failed send, too, so the farewell counts as said and isn't tried again. The lock
  // was released for sending, hence the second comparison.
  const auto finish = [&] {
    const std::lock_guard guard(lock_);
    if (connection_.get() == &connection) status_.CloseFrameSent();
  };
  try {
    connection.SendControl(MakeClosePayload(code, description), ftClose, deadline);
  } catch (...) {
    finish();
    throw;
  }
  finish();
}

// Ends a connection after an error. The time-out is cut to one second first, so that a dead server
// can't hold up the farewell for the usual time, and Disconnect follows even when sending throws.
void TVlWebSocketClient::Fail(TWebSocketConnection& connection, TVlWebSocketCloseStatus status) {
  try {
    connection.SetTimeout(kFarewellSeconds);
    SendCloseFrame(connection, GetCloseCode(status), {}, TDeadline::AfterSeconds(kFarewellSeconds));
  } catch (const std::exception&) {  // it is given up in any case
  }
  Disconnect(connection);
}

void TVlWebSocketClient::Close(TVlWebSocketCloseStatus status, std::string_view description) {
  std::unique_lock guard(lock_);
  // Cleared before anything else, so that the interval thread doesn't take this end for a loss and
  // connect again.
  isWatched_ = false;
  if (connecting_) return connecting_->Cancel();  // before Start can get the lock
  const auto connection = connection_;
  // One deadline for sending and waiting together: of 10 seconds, a send that takes 3 leaves 7 for
  // the answer.
  const TDeadline deadline = GetWaitEnd(GetTimeout(settings_));
  guard.unlock();
  if (!connection) throw WebSocketException(sClientClosed);
  // The receiving thread may be held up in WaitForRoom by messages nobody reads, and would then
  // never get to the server's close frame.
  connection->Room->StopWaiting();
  try {
    SendCloseFrame(*connection, GetCloseCode(status), description, deadline);
  } catch (...) {
    Disconnect(*connection);
    throw;
  }
  guard.lock();
  // The wait is over when the state leaves sCloseSent, through the server's close frame or
  // Disconnect, or when another connection has taken over.
  const auto isWaiting = [&] { return connection_ == connection && status_.State == sCloseSent; };
  // This thread would have to read the answer itself, so waiting here would block it until the
  // deadline. The connection gets the deadline instead.
  if (isWaiting() && connection->IsReceivingThread()) return connection->ExpectEnd(deadline);
  deadline.Wait(changed_, guard, [&] { return !isWaiting(); });
  guard.unlock();
  // Also reached when the deadline has passed without an answer. The lock is released first
  // because Disconnect takes it.
  Disconnect(*connection);
}

void TVlWebSocketClient::Abort() {
  std::unique_lock guard(lock_);
  isWatched_ = false;
  if (connecting_) return connecting_->Cancel();  // as in Close
  const auto connection = connection_;
  // Set before Disconnect, so the state already says sAborted when the transport goes. Without a
  // connection, nothing changes but the watch.
  if (connection) status_.State = sAborted;
  guard.unlock();
  if (connection) Disconnect(*connection);
}

void TVlWebSocketClient::Send(TByteView data, TVlWebSocketMessageType type, bool endOfMessage) {
  if (type == mtClose) throw WebSocketException("Use the Close method to send the close message");
  if (type != mtText && type != mtBinary)
    throw WebSocketException(Format(sInvalidInputArgument, "MessageType"));
  // The shared pointer keeps the connection alive while sending without the lock, even if another
  // thread replaces it meanwhile.
  const auto connection = UseOpenConnection();
  connection->SendData(data, type == mtText ? ftText : ftBinary, endOfMessage,
                       GetSettings().Options.MaxFragmentSize);
}

void TVlWebSocketClient::SendText(std::string_view text) { Send(AsBytes(text), mtText); }

void TVlWebSocketClient::Ping(TByteView payload) {
  // Checked before the connection, so a payload that is too long is reported as such even on a
  // closed client.
  if (payload.size() > kMaxControlPayload)
    throw WebSocketException(Format(sInvalidInputArgument, "Data"));
  const auto connection = UseOpenConnection();
  if (!connection->Ping(payload, GetWaitEnd(GetTimeout(GetSettings()))))
    throw WebSocketException(sServerNotResponded);
}

void TVlWebSocketClient::Pong() {
  if (!UseOpenConnection()->SendControl({}, ftPong, TDeadline::Never()))
    throw WebSocketException(sClientClosed);
}

std::chrono::milliseconds TVlWebSocketClient::CheckReceive() const {
  // Called just for its exception. A closed connection passes, since queue_ may still hold what it
  // received.
  UseConnection();
  // With a handler, DataFrameReceived puts nothing into the queue, so a Receive would wait in
  // vain.
  if (OnMessage)
    throw WebSocketException(
        "Calling the Receive method is prohibited when the OnMessage event handler is set");
  const std::lock_guard guard(lock_);
  return GetTimeout(settings_);
}

std::size_t TVlWebSocketClient::Receive(std::span<std::uint8_t> target,
                                        TVlWebSocketMessageType& type, bool& endOfMessage) {
  // Cleared first, so that 0 with endOfMessage true means an empty end of a message, while a
  // time-out gives 0 and false and leaves type alone.
  endOfMessage = false;
  const auto received = queue_.Receive(target, GetWaitEnd(CheckReceive()));
  if (!received) return 0;
  type = received->MessageType;
  endOfMessage = received->EndOfMessage;
  return received->Count;
}

TBytes TVlWebSocketClient::ReceiveMessage(TVlWebSocketMessageType& type, TTimeout timeout) {
  return WriteToBytes([&](TStream& stream) { ReceiveMessage(stream, type, timeout); });
}

void TVlWebSocketClient::ReceiveMessage(TStream& stream, TVlWebSocketMessageType& type,
                                        TTimeout timeout) {
  // Asked even when the caller gives a timeout, because it also makes the checks.
  const auto usual = CheckReceive();
  for (const TVlWebSocketDataFrame& frame : queue_.ReceiveMessage(timeout.value_or(usual))) {
    type = frame.MessageType;
    stream.WriteBuffer(frame.Data);
  }
}

// Runs on the receiving thread and sorts frames by type. The answer is false just for a close
// frame, the last one of a connection. Pings and pongs without a handler are dropped.
bool TVlWebSocketClient::FrameReceived(TWebSocketConnection& connection, TWebSocketFrame frame) {
  using enum TVlWebSocketControlMessageType;
  const TVlWebSocketFrameType type = frame.Type;
  if (type == ftClose) {
    CloseFrameReceived(connection, std::move(frame));
  } else if (type != ftPing && type != ftPong) {
    DataFrameReceived(connection, std::move(frame));
  } else if (OnControlMessage && connection.WaitForRoom()) {
    // The event carries its place in the room along and gives it up when it is destroyed. It
    // counts 0 bytes, as no payload is kept.
    Post([this, type, stay = connection.Room->Enter(0)] {
      OnControlMessage(type == ftPing ? cmtPing : cmtPong);
    });
  }
  return type != ftClose;
}

void TVlWebSocketClient::CloseFrameReceived(TWebSocketConnection& connection,
                                            TWebSocketFrame frame) {
  TWebSocketStatus status;
  {
    const std::lock_guard guard(lock_);
    if (connection_.get() != &connection) return;
    // The server has ended the connection on purpose, so the watch-dog shall not bring it back.
    isWatched_ = false;
    status_.CloseFrameReceived(frame.Payload);
    status = status_;
    changed_.notify_all();
  }
  // Must come before Disconnect, which ends the queue; a reader gets the close frame as the last
  // entry, of type mtClose.
  DataFrameReceived(connection, std::move(frame));
  connection.SetTimeout(kFarewellSeconds);
  try {
    SendCloseFrame(connection, status.CloseCode, status.CloseDescription,
                   TDeadline::AfterSeconds(kFarewellSeconds));
  } catch (const std::exception&) {  // the server had said all that it wanted to
  }
  Disconnect(connection);
}

void TVlWebSocketClient::DataFrameReceived(TWebSocketConnection& connection,
                                           TWebSocketFrame frame) {
  const auto type = frame.Type == ftText ? mtText : frame.Type == ftClose ? mtClose : mtBinary;
  // A close frame doesn't wait for room, so unread messages can't delay the end. Other frames are
  // dropped when the waiting is called off.
  if (type != mtClose && !connection.WaitForRoom()) return;
  // Counts the memory held, not the bytes used: 100 bytes in a buffer of 128 count as 128. It has
  // to be read before the payload is moved away.
  auto stay = connection.Room->Enter(frame.Payload.capacity());
  if (OnMessage)
    return Post([this, data = std::move(frame.Payload), type, isFinal = frame.IsFinal,
                 stay = std::move(stay)] { OnMessage(data, type, isFinal); });
  const std::lock_guard guard(lock_);
  // All connections of the client share queue_, so a late frame of an earlier one must not get
  // between the messages of the next.
  if (connection_.get() == &connection)
    queue_.Add({std::move(frame.Payload), type, frame.IsFinal, std::move(stay)});
}

void TVlWebSocketClient::Post(std::function<void()> event) {
  std::unique_lock guard(lock_);
  const TVlEventCallMode mode = settings_.EventsCallMode;
  // Notify may run the handler right here, and the handler may call the client, whose methods take
  // lock_ again.
  guard.unlock();
  events_->Notify(mode, this, std::move(event));
}

void TVlWebSocketClient::PostSafely(std::function<void()> event) {
  try {
    Post(std::move(event));
  } catch (const std::exception&) {  // a handler that fails has nobody to tell
  }
}

void TVlWebSocketClient::HandleAsyncError(std::exception_ptr error) {
  PostSafely([this, error = std::move(error)] { OnAsyncError(error); });
}

TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::GetConnection() const {
  const std::lock_guard guard(lock_);
  return connection_;
}

// A closed connection will do; this throws before the first connection and while an attempt is
// running, when Open has emptied connection_.
TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::UseConnection() const {
  auto connection = GetConnection();
  if (!connection) throw WebSocketException(sClientClosed);
  return connection;
}

TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::UseOpenConnection() const {
  const std::lock_guard guard(lock_);
  // Tested and copied under one lock. The status may change right afterwards, so the caller's send
  // can still fail.
  if (!connection_ || !status_.MaySend()) throw WebSocketException(sClientClosed);
  return connection_;
}

void TVlWebSocketClient::WakeInterval() {
  const std::lock_guard guard(lock_);
  // There is no interval thread until a connection with heart-beat or watch-dog has started, nor
  // after the destructor has taken it.
  if (interval_) interval_->Wake();
}

// Copies everything under one lock, so that the interval thread decides on values that belong
// together. Close, Abort and GiveUp clear isWatched_, which keeps a wanted end from counting as
// lost.
TVlWebSocketClient::TWatchedState TVlWebSocketClient::GetWatchedState() const {
  const std::lock_guard guard(lock_);
  return {settings_.HeartBeatOptions, settings_.WatchDogOptions,
          status_.State == sOpen ? connection_ : nullptr, isWatched_ && status_.IsInactive()};
}

void TVlWebSocketClient::GiveUp() {
  {
    const std::lock_guard guard(lock_);
    // Comes before the event, because its handler may connect again and Start then sets isWatched_
    // anew; clearing it later would end that new watch.
    isWatched_ = false;
  }
  PostSafely(OnConnectFail);
}

TWebSocketStatus TVlWebSocketClient::GetStatus() const {
  const std::lock_guard guard(lock_);
  return status_;
}

std::string TVlWebSocketClient::GetSubProtocol() const {
  const std::lock_guard guard(lock_);
  // Null before the first success and again from the next attempt on, but kept after closing, so
  // the values of a closed connection can still be read.
  return upgrade_ ? upgrade_->SubProtocol : std::string();
}

std::string TVlWebSocketClient::GetExtensions() const {
  const std::lock_guard guard(lock_);
  return upgrade_ ? upgrade_->Extensions : std::string();
}

TStrValueStringList TVlWebSocketClient::GetResponseHeaders() const {
  const std::lock_guard guard(lock_);
  return upgrade_ ? upgrade_->ResponseHeaders : TStrValueStringList();
}

bool TVlWebSocketClient::GetIsSecure() const {
  const auto connection = GetConnection();
  return connection && connection->GetIsSecure();
}

}  // namespace vornask
