/*
 * Forwards a stream's calls to one shared secure connection, which Connect makes and EndConnection
 * closes and drops. Callers copy the pointer under lock_ and then work without the lock, so a
 * Close from another thread can reach a connection that is still opening or being read. Arrival
 * events go round in a loop: StartEvents registers a callback, RunEvent calls the owner's handler
 * and says whether to go on, and StopEvents breaks the loop before the handler or the connection
 * is replaced.
 */
#include "tls/SecureStream.h"

#include <chrono>
#include <utility>

#include "net/Socket.h"

namespace vornask {

using namespace std::chrono_literals;

namespace {

// Null without one; it lives as long as its connection.
std::shared_ptr<TQXVioTcp> GetSocket(const std::shared_ptr<TCustomSecureConnection>& connection) {
  auto* const socket = connection ? dynamic_cast<TQXVioTcp*>(&connection->GetVio()) : nullptr;
  // Points to the socket but shares ownership of the connection, so the socket stays alive while a
  // caller uses it, even if EndConnection drops the member meanwhile.
  return socket ? std::shared_ptr<TQXVioTcp>(connection, socket) : nullptr;
}

}  // namespace

void TSecureStream::End() noexcept {
  Leave(&TCustomSecureConnection::Close);
  // Needed even when Leave found the session already over: the events must still be stopped and
  // the pointer dropped.
  EndConnection();
}

std::shared_ptr<TCustomSecureConnection> TSecureStream::GetConnection() const {
  const std::lock_guard guard(lock_);
  return connection_;
}

std::shared_ptr<TCustomSecureConnection> TSecureStream::UseConnection() const {
  auto connection = GetConnection();
  if (!connection) throw SocketException(sSocketNotConnected);
  return connection;
}

void TSecureStream::CheckInactive() const {
  if (GetConnected()) throw EVlError(openedError_);
}

void TSecureStream::CheckNotSecure() const {
  if (GetConnected() && GetIsSecure()) throw EVlError(openedError_);
}

void TSecureStream::Connect(TVlCancellationToken* token) {
  if (GetConnected()) return;
  BeforeConnect();
  // A connection that ended by itself is still held here, perhaps with events registered, and must
  // be cleared before the new one takes its place.
  EndConnection();
  const auto connection = MakeConnection();
  connection->SetTimeout(timeout_);
  connection->OnClose = [this] { OnClose(); };
  {
    const std::lock_guard guard(lock_);  // from here on, Close finds it
    connection_ = connection;
  }
  connection->Open(token);
  StartEvents();
  AfterConnect();
}

void TSecureStream::SetIsSecure(bool value, TVlCancellationToken* token,
                                const TDeadline& deadline) {
  const auto connection = GetConnection();
  if (!connection) throw EVlError(closedError_);
  if (value == connection->GetIsSecure()) return;
  if (!value) return connection->SetIsSecure(false);
  TVlSecurityOptions options = MakeSecurityOptions();
  const auto sources = GetCRLSources();
  // The lambda in the options shares this pointer, so the provider behind it can still be
  // exchanged after the options have been handed over.
  const auto obtainCRL = std::make_shared<TVlObtainCRLEvent>();
  if (sources) {
    TCRLSources limited = *sources;
    limited.Token = token;
    // The stricter limit counts: with a time-out of 30 seconds and a deadline 10 seconds away, the
    // lists must be there within 10.
    limited.Deadline = TDeadline::Earlier(TDeadline::AfterSeconds(timeout_), deadline);
    *obtainCRL = MakeCRLProvider(std::move(limited));
    options.OnObtainCRL = [obtainCRL](const auto&... arguments) {
      return (*obtainCRL)(arguments...);
    };
  }
  connection->AssignOptions(options);
  connection->SetIsSecure(true, token, deadline);
  // The peer may ask for another handshake, long after the limits of this one.
  if (sources) *obtainCRL = MakeCRLProvider(*sources);
  StartEvents();
}

bool TSecureStream::GetIsSecure() const {
  const auto connection = GetConnection();
  return connection && connection->GetIsSecure();
}

void TSecureStream::Disconnect() noexcept { Leave(&TCustomSecureConnection::Disconnect); }

void TSecureStream::Leave(void (TCustomSecureConnection::*end)() noexcept) noexcept {
  const auto connection = GetConnection();
  if (!connection || !connection->GetConnected()) return;
  try {
    BeforeDisconnect();
  } catch (const std::exception&) {  // that keeps nobody from leaving
  }
  connection->Shutdown();
  (*connection.*end)();
}

void TSecureStream::Close() noexcept {
  if (const auto connection = GetConnection()) connection->Close();
}

// Afterwards no thread uses the connection for this object.
void TSecureStream::EndConnection() noexcept {
  const auto connection = GetConnection();
  if (!connection) return;
  // Closing comes first, so that threads busy in the connection come back. The pointer goes last,
  // because running events still fetch it through UseConnection.
  connection->Close();
  StopEvents(*connection);
  const std::lock_guard guard(lock_);
  connection_ = nullptr;
}

std::size_t TSecureStream::ReadNoWait(std::span<std::uint8_t> target) {
  return UseConnection()->Receive(target);
}

// A target of 10 bytes may be filled by reads of 4, 4 and 2. If the end comes after 8, the next
// read gives 0 and the result is 8. An empty target returns 0 without needing a connection.
std::size_t TSecureStream::ReadFull(std::span<std::uint8_t> target) {
  std::size_t total = 0;
  while (total < target.size()) {
    const std::size_t count = ReadNoWait(target.subspan(total));
    if (count == 0) break;
    total += count;
  }
  return total;
}

void TSecureStream::Write(TByteView data) { UseConnection()->Send(data); }

bool TSecureStream::WaitForData(const TDeadline& deadline) {
  return UseConnection()->WaitForData(deadline);
}

void TSecureStream::SetTimeout(int seconds) {
  timeout_ = seconds;
  if (const auto connection = GetConnection()) connection->SetTimeout(seconds);
}

bool TSecureStream::GetConnected() const {
  const auto connection = GetConnection();
  return connection && connection->GetConnected();
}

void TSecureStream::SetAsyncReceive(std::function<bool()> onReadable) {
  UseConnection()->SetAsyncReceive(std::move(onReadable));
}

void TSecureStream::Renegotiate() { UseConnection()->Renegotiate(); }

std::size_t TSecureStream::GetAvailable() const {
  const auto connection = GetConnection();
  const TSecureController* const controller = connection ? connection->GetController() : nullptr;
  return controller ? controller->GetAvailable() : 0;
}

std::string TSecureStream::GetLocalAddress() const {
  const auto socket = GetSocket(GetConnection());
  return socket ? socket->GetLocalAddress() : std::string();
}

int TSecureStream::GetLocalPort() const {
  const auto socket = GetSocket(GetConnection());
  return socket ? socket->GetLocalPort() : 0;
}

std::string TSecureStream::GetRemoteAddress() const {
  const auto socket = GetSocket(GetConnection());
  return socket ? socket->GetRemoteAddress() : std::string();
}

int TSecureStream::GetRemotePort() const {
  const auto socket = GetSocket(GetConnection());
  return socket ? socket->GetRemotePort() : 0;
}

bool TSecureStream::SetSocketOption(int level, int option, int value) {
  const auto socket = GetSocket(GetConnection());
  if (socket) socket->SetSocketOption(level, option, value);
  return socket != nullptr;
}

std::optional<TVlSSLSessionInfo> TSecureStream::GetSessionInfo() const {
  const auto connection = GetConnection();
  const TSecureController* const controller = connection ? connection->GetController() : nullptr;
  if (!controller) return {};
  return controller->GetSessionInfo();
}

void TSecureStream::SetEventsCallMode(TVlEventCallMode mode) {
  // StartEvents fixes the mode in its callback, so a change while connected would leave the two at
  // odds.
  CheckInactive();
  callMode_ = mode;
}

void TSecureStream::SetOnAsyncReceive(THandler<void()> event) {
  const auto connection = GetConnection();
  // The old handler may be running on another thread, so the events are stopped before it is
  // replaced.
  if (connection) StopEvents(*connection);
  onAsyncReceive_ = std::move(event);
  if (connection && !connection->IsDone()) StartEvents();
}

void TSecureStream::StartEvents() {
  if (!onAsyncReceive_ || stopsOfEvents_ != 0) return;
  const bool isDirect = callMode_ != TVlEventCallMode::ecAsynchronous;
  if (!isDirect && !events_) events_ = TAsyncEvents::Shared();
  // The callback's result says whether it stays registered. A direct call passes on RunEvent's
  // answer. An asynchronous one queues the event and returns false, and the queued event registers
  // anew when it is over.
  SetAsyncReceive([this, isDirect] {
    if (isDirect) return RunEvent();
    // The first call comes whether or not there is anything.
    if (GetConnected() && !WaitForData(TDeadline::After(0ms))) return true;
    // Nothing is received until the event is over: a slow owner slows the peer down, too.
    events_->Notify(callMode_, this, [this] {
      if (RunEvent()) StartEvents();
    });
    return false;
  });
}

// An event that is just ending may start the next one behind our back, but then no other. One that
// sets another handler meanwhile comes here, too.
void TSecureStream::StopEvents(TCustomSecureConnection& connection) noexcept {
  // A counter and not a flag, since stops may overlap. Until it is back at 0, StartEvents
  // registers nothing and RunEvent lets no other event follow.
  ++stopsOfEvents_;
  // An event that passed the check in StartEvents before the counter rose may register after the
  // first round has cleared the callback. The second round removes that one, and later attempts
  // fail the check.
  for (int i = 0; i < 2; ++i) {
    connection.SetAsyncReceive(nullptr);
    if (events_) events_->Cancel(this);
  }
  --stopsOfEvents_;
}

// Whether others may follow. What woke it may have been read meanwhile.
bool TSecureStream::RunEvent() noexcept {
  try {
    const auto connection = UseConnection();
    if (connection->TakeNews()) CallOnAsyncReceive();
    return onAsyncReceive_ && !connection->IsDone() && stopsOfEvents_ == 0;
  } catch (const std::exception&) {
    if (const auto connection = GetConnection()) connection->Close(std::current_exception());
    return false;
  }
}

void TSecureStream::CallOnAsyncReceive() {
  try {
    onAsyncReceive_();
  } catch (const std::exception&) {
    const bool isDirect = callMode_ != TVlEventCallMode::ecAsynchronous;
    // A handler's answer decides in both modes. Rethrowing takes the error to RunEvent, which
    // closes the connection with it; otherwise it ends here and events go on.
    if (OnAsyncError ? OnAsyncError(std::current_exception()) : isDirect) throw;
  }
}

}  // namespace vornask
