#include "json/websocket/VlWebSocketClient.h"

#include <algorithm>
#include <utility>

#include "foundation/ByteReader.h"
#include "foundation/Encoding.h"
#include "foundation/Format.h"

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
    interval = std::move(interval_);
  }
  Abort();
  interval.reset();
  if (connection_) connection_->StopReceiving();
  // The first call waits for the threads of earlier connections, which may still post events.
  events_->Cancel(this);
  events_->Cancel(this);
}

TVlWebSocketSettings TVlWebSocketClient::GetSettings() const {
  const std::lock_guard guard(lock_);
  return settings_;
}

void TVlWebSocketClient::SetSettings(const TVlWebSocketSettings& settings) {
  const std::lock_guard guard(lock_);
  if (!IsInactive())
    throw WebSocketException("Changing an option is not allowed when the client is open");
  settings_ = settings;
}

void TVlWebSocketClient::SetReadWriteTimeout(int seconds) {
  const std::lock_guard guard(lock_);
  settings_.Options.ReadWriteTimeout = seconds;
  if (connection_) connection_->SetTimeout(std::max(seconds, 0));
}

void TVlWebSocketClient::SetMaxFragmentSize(std::uint32_t size) {
  const std::lock_guard guard(lock_);
  settings_.Options.MaxFragmentSize = size;
}

void TVlWebSocketClient::Open(TVlCancellationToken* token, bool isReconnect) {
  const auto cancel = std::make_shared<TVlCancellationToken>();
  TVlWebSocketSettings settings;
  TConnectionPtr previous;
  {
    const std::lock_guard guard(lock_);
    if (isReconnect && (!isWatched_ || !IsInactive())) return;
    if (settings_.RequestUri.empty()) throw WebSocketException("The RequestUri cannot be empty");
    if (isEnding_) throw WebSocketException(sClientClosed);
    if (!IsInactive())
      throw WebSocketException("The operation is not allowed when the client is open");
    state_ = sConnecting;
    connecting_ = cancel;
    settings = settings_;
    previous = std::exchange(connection_, nullptr);
    upgrade_ = nullptr;
    closeCode_ = 0;
    closeDescription_.clear();
  }
  try {
    if (previous) Retire(std::move(previous));
    queue_.Start();
    if (BeforeConnect) BeforeConnect();
    const TCancellationGuard forward(token, [&] { cancel->Cancel(); });
    Start(OpenWebSocket(settings, cancel.get()), settings, *cancel);
  } catch (...) {
    {
      const std::lock_guard guard(lock_);
      connecting_ = nullptr;
      state_ = sAborted;
    }
    WakeInterval();  // this may have taken the place of an attempt of its own
    throw;
  }
  if (AfterConnect) AfterConnect();
}

void TVlWebSocketClient::Start(TWebSocketUpgrade upgrade, const TVlWebSocketSettings& settings,
                               TVlCancellationToken& cancel) {
  const auto connection = std::make_shared<TWebSocketConnection>(
      std::move(upgrade.Connection), settings.Options.MaxReceivedFrameSize);
  {
    const std::lock_guard guard(lock_);
    cancel.ThrowIfCancellationRequested();
    connecting_ = nullptr;
    connection_ = connection;
    upgrade_ = std::make_shared<const TWebSocketUpgrade>(std::move(upgrade));
    pongDue_ = TDeadline::Never();
    isWatched_ = settings.HeartBeatOptions.Enabled || settings.WatchDogOptions.Enabled;
    state_ = sOpen;
    if (isWatched_ && !interval_)
      interval_ = std::make_unique<TVlWSConnectionIntervalThread>(*this);
  }
  WakeInterval();
  // What holds the connection lives as long as its thread.
  TWebSocketConnection& receiver = *connection;
  connection->StartReceiving(
      [this, &receiver](TWebSocketFrame frame) {
        return FrameReceived(receiver, std::move(frame));
      },
      [this, &receiver](std::exception_ptr error) {
        TVlWebSocketCloseStatus status = TVlWebSocketCloseStatus::csAbnormalClosure;
        try {
          std::rethrow_exception(error);
        } catch (const WebSocketException& refusal) {
          status = refusal.CloseStatus;
        } catch (const std::exception&) {
        }
        HandleAsyncError(std::move(error));
        Fail(receiver, status);
      });
}

// The caller may be the connection's own thread, which can't wait for its own end.
void TVlWebSocketClient::Retire(TConnectionPtr connection) {
  Disconnect(*connection);
  std::shared_ptr<void> keeper(
      nullptr, [connection = std::move(connection)](void*) { connection->StopReceiving(); });
  events_->Notify(TVlEventCallMode::ecAsynchronous, this, [keeper = std::move(keeper)] {});
}

void TVlWebSocketClient::Disconnect(TWebSocketConnection& connection) {
  if (!connection.Disconnect()) return;
  {
    const std::lock_guard guard(lock_);
    if (connection_.get() == &connection) {
      const bool isOrderly = state_ == sCloseReceived || state_ == sClosed;
      if (!isOrderly) closeCode_ = kAbnormalCloseCode;
      state_ = isOrderly ? sClosed : sAborted;
      queue_.End();
    }
    changed_.notify_all();
  }
  WakeInterval();
  Post(AfterDisconnect);
}

void TVlWebSocketClient::SendCloseFrame(TWebSocketConnection& connection, int code,
                                        std::string_view description, const TDeadline& deadline) {
  {
    const std::lock_guard guard(lock_);
    if (connection_.get() != &connection || (state_ != sOpen && state_ != sCloseReceived)) return;
    closeCode_ = code;
    closeDescription_ = description;
  }
  const auto finish = [&] {
    const std::lock_guard guard(lock_);
    if (connection_.get() != &connection) return;
    if (state_ == sOpen) state_ = sCloseSent;
    if (state_ == sCloseReceived) state_ = sClosed;
  };
  try {
    connection.SendControl(MakeClosePayload(code, description), ftClose, deadline);
  } catch (...) {
    finish();
    throw;
  }
  finish();
}

void TVlWebSocketClient::Fail(TWebSocketConnection& connection, TVlWebSocketCloseStatus status) {
  try {
    connection.SetTimeout(kFarewellSeconds);
    SendCloseFrame(connection, vornask::GetCloseCode(status), {},
                   TDeadline::AfterSeconds(kFarewellSeconds));
  } catch (const std::exception&) {  // it is given up in any case
  }
  Disconnect(connection);
}

void TVlWebSocketClient::Close(TVlWebSocketCloseStatus status, std::string_view description) {
  std::unique_lock guard(lock_);
  isWatched_ = false;
  const auto connecting = connecting_;
  const auto connection = connection_;
  const TDeadline deadline = GetWaitEnd(GetTimeout(settings_));
  guard.unlock();
  if (connecting) return connecting->Cancel();
  if (!connection) throw WebSocketException(sClientClosed);
  try {
    SendCloseFrame(*connection, vornask::GetCloseCode(status), description, deadline);
  } catch (...) {
    Disconnect(*connection);
    throw;
  }
  guard.lock();
  const auto isWaiting = [&] { return connection_ == connection && state_ == sCloseSent; };
  if (isWaiting() && connection->IsReceivingThread()) return connection->ExpectEnd(deadline);
  deadline.Wait(changed_, guard, [&] { return !isWaiting(); });
  guard.unlock();
  Disconnect(*connection);
}

void TVlWebSocketClient::Abort() {
  std::unique_lock guard(lock_);
  isWatched_ = false;
  const auto connecting = connecting_;
  const auto connection = connection_;
  if (connection) state_ = sAborted;
  guard.unlock();
  if (connecting) connecting->Cancel();
  if (connection) Disconnect(*connection);
}

void TVlWebSocketClient::Send(TByteView data, TVlWebSocketMessageType type, bool endOfMessage) {
  if (type == mtClose) throw WebSocketException("Use the Close method to send the close message");
  if (type != mtText && type != mtBinary)
    throw WebSocketException(Format(sInvalidInputArgument, "MessageType"));
  const auto connection = UseOpenConnection();
  connection->SendData(data, type == mtText ? ftText : ftBinary, endOfMessage,
                       GetSettings().Options.MaxFragmentSize);
}

void TVlWebSocketClient::SendText(std::string_view text) { Send(AsBytes(text), mtText); }

void TVlWebSocketClient::Ping(TByteView payload) {
  if (payload.size() > kMaxControlPayload)
    throw WebSocketException(Format(sInvalidInputArgument, "Data"));
  const auto connection = UseOpenConnection();
  std::unique_lock guard(lock_);
  const std::uint64_t pongCount = pongCount_;
  const TDeadline deadline =
      connection->IsReceivingThread() ? TDeadline::After(0ms) : GetWaitEnd(GetTimeout(settings_));
  guard.unlock();
  if (!connection->SendControl(payload, ftPing, deadline)) throw WebSocketException(sClientClosed);
  guard.lock();
  const auto isOpen = [&] { return connection_ == connection && !IsInactive(); };
  deadline.Wait(changed_, guard, [&] { return pongCount_ != pongCount || !isOpen(); });
  if (pongCount_ == pongCount || !isOpen()) throw WebSocketException(sServerNotResponded);
}

void TVlWebSocketClient::Pong() {
  if (!UseOpenConnection()->SendControl({}, ftPong, TDeadline::Never()))
    throw WebSocketException(sClientClosed);
}

std::chrono::milliseconds TVlWebSocketClient::CheckReceive() const {
  UseConnection();
  if (OnMessage)
    throw WebSocketException(
        "Calling the Receive method is prohibited when the OnMessage event handler is set");
  const std::lock_guard guard(lock_);
  return GetTimeout(settings_);
}

std::size_t TVlWebSocketClient::Receive(std::span<std::uint8_t> target,
                                        TVlWebSocketMessageType& type, bool& endOfMessage) {
  endOfMessage = false;
  const auto received = queue_.Receive(target, GetWaitEnd(CheckReceive()));
  if (!received) return 0;
  type = received->MessageType;
  endOfMessage = received->EndOfMessage;
  return received->Count;
}

TBytes TVlWebSocketClient::ReceiveMessage(TVlWebSocketMessageType& type, TTimeout timeout) {
  TMemoryStream stream;
  ReceiveMessage(stream, type, timeout);
  return {stream.Bytes().begin(), stream.Bytes().end()};
}

void TVlWebSocketClient::ReceiveMessage(TStream& stream, TVlWebSocketMessageType& type,
                                        TTimeout timeout) {
  const auto usual = CheckReceive();
  for (const TVlWebSocketDataFrame& frame : queue_.ReceiveMessage(timeout.value_or(usual))) {
    type = frame.MessageType;
    stream.WriteBuffer(frame.Data);
  }
}

bool TVlWebSocketClient::FrameReceived(TWebSocketConnection& connection, TWebSocketFrame frame) {
  if (frame.Type == ftPing || frame.Type == ftPong) {
    ControlFrameReceived(connection, frame);
    return true;
  }
  if (frame.Type != ftClose) {
    DataFrameReceived(connection, std::move(frame));
    return true;
  }
  ProcessCloseFrame(connection, frame.Payload);
  DataFrameReceived(connection, std::move(frame));
  connection.SetTimeout(kFarewellSeconds);
  try {
    SendCloseFrame(connection, GetCloseCode(), GetCloseDescription(),
                   TDeadline::AfterSeconds(kFarewellSeconds));
  } catch (const std::exception&) {  // the server had said all that it wanted to
  }
  Disconnect(connection);
  return false;
}

void TVlWebSocketClient::ControlFrameReceived(TWebSocketConnection& connection,
                                              const TWebSocketFrame& frame) {
  const bool isPing = frame.Type == ftPing;
  if (!isPing) {
    const std::lock_guard guard(lock_);
    ++pongCount_;
    pongDue_ = TDeadline::Never();
    changed_.notify_all();
  }
  if (OnControlMessage)
    Post([this, type = isPing
                           ? TVlWebSocketControlMessageType::cmtPing
                           : TVlWebSocketControlMessageType::cmtPong] { OnControlMessage(type); });
  if (isPing) connection.SendControl(frame.Payload, ftPong, TDeadline::Never());
}

void TVlWebSocketClient::DataFrameReceived(const TWebSocketConnection& connection,
                                           TWebSocketFrame frame) {
  const auto type = frame.Type == ftText ? mtText : frame.Type == ftClose ? mtClose : mtBinary;
  if (OnMessage)
    return Post([this, data = std::move(frame.Payload), type, isFinal = frame.IsFinal] {
      OnMessage(data, type, isFinal);
    });
  const std::lock_guard guard(lock_);
  if (connection_.get() == &connection) queue_.Add({std::move(frame.Payload), type, frame.IsFinal});
}

void TVlWebSocketClient::ProcessCloseFrame(const TWebSocketConnection& connection,
                                           TByteView payload) {
  const std::lock_guard guard(lock_);
  if (connection_.get() != &connection) return;
  isWatched_ = false;
  const bool hasCode = payload.size() >= 2;
  closeCode_ = hasCode ? payload[0] << 8 | payload[1] : kEmptyCloseCode;
  closeDescription_ = hasCode ? Encoding::UTF8().GetString(payload.subspan(2)) : std::string();
  if (state_ != sClosed) state_ = state_ == sCloseSent ? sClosed : sCloseReceived;
  changed_.notify_all();
}

void TVlWebSocketClient::Post(std::function<void()> event) {
  if (!event) return;
  std::unique_lock guard(lock_);
  const TVlEventCallMode mode = settings_.EventsCallMode;
  guard.unlock();
  events_->Notify(mode, this, std::move(event));
}

void TVlWebSocketClient::HandleAsyncError(std::exception_ptr error) {
  if (!OnAsyncError) return;
  try {
    Post([this, error = std::move(error)] { OnAsyncError(error); });
  } catch (const std::exception&) {  // a handler that fails has nobody to tell
  }
}

TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::GetConnection() const {
  const std::lock_guard guard(lock_);
  return connection_;
}

TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::UseConnection() const {
  auto connection = GetConnection();
  if (!connection) throw WebSocketException(sClientClosed);
  return connection;
}

TVlWebSocketClient::TConnectionPtr TVlWebSocketClient::UseOpenConnection() const {
  const std::lock_guard guard(lock_);
  if (!connection_ || (state_ != sOpen && state_ != sCloseReceived))
    throw WebSocketException(sClientClosed);
  return connection_;
}

void TVlWebSocketClient::WakeInterval() {
  const std::lock_guard guard(lock_);
  if (interval_) interval_->Wake();
}

TVlWebSocketClient::TWatchedState TVlWebSocketClient::GetWatchedState() const {
  const std::lock_guard guard(lock_);
  return {state_ == sOpen, isWatched_, settings_.HeartBeatOptions, settings_.WatchDogOptions,
          pongDue_};
}

bool TVlWebSocketClient::IsLost() const {
  const std::lock_guard guard(lock_);
  return isWatched_ && IsInactive();
}

void TVlWebSocketClient::SendHeartBeatPing(const TVlHeartBeatOptions& options) {
  const auto connection = GetConnection();
  if (!connection) return;
  {
    const std::lock_guard guard(lock_);
    // The time counts from the first ping that has no answer.
    if (pongDue_.IsNever())
      pongDue_ = TDeadline::After(std::chrono::seconds(std::max(options.Timeout, 1)));
  }
  std::exception_ptr error;
  try {
    connection->SendControl({}, ftPing, TDeadline::AfterSeconds(kFarewellSeconds));
  } catch (const std::exception&) {
    error = std::current_exception();
  }
  if (error) HandleAsyncError(std::move(error));
}

void TVlWebSocketClient::DropSilentConnection() {
  if (const auto connection = GetConnection())
    Fail(*connection, TVlWebSocketCloseStatus::csAbnormalClosure);
}

void TVlWebSocketClient::GiveUp() {
  {
    const std::lock_guard guard(lock_);
    isWatched_ = false;
  }
  Post(OnConnectFail);
}

TVlWebSocketState TVlWebSocketClient::GetState() const {
  const std::lock_guard guard(lock_);
  return state_;
}

TVlWebSocketCloseStatus TVlWebSocketClient::GetCloseStatus() const {
  return CloseStatusFromCode(GetCloseCode());
}

int TVlWebSocketClient::GetCloseCode() const {
  const std::lock_guard guard(lock_);
  return closeCode_;
}

std::string TVlWebSocketClient::GetCloseDescription() const {
  const std::lock_guard guard(lock_);
  return closeDescription_;
}

std::string TVlWebSocketClient::GetSubProtocol() const {
  const std::lock_guard guard(lock_);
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
