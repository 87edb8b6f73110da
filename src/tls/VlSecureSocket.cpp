/*
 * Carries bytes over a transport, directly while plain and through a TSecureController once a
 * session has started. Open connects the transport, StartSession installs the controller and runs
 * the handshake, and from then on Send, Receive and the waits go by way of it. Close may come from
 * any thread: lock_ orders it against the installation of the controller, and isClosed_ stays set
 * afterwards. owesEnd_ records whether the owner still has to learn that the connection ended,
 * which TakeNews reports once. TCallerVio lets two or three functions of the caller stand in for a
 * socket.
 */
#include "tls/VlSecureSocket.h"

#include <chrono>
#include <utility>

#include "net/Socket.h"
#include "tls/ClientHandshakeLayer.h"
#include "tls/ServerHandshakeLayer.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

// The caller's functions as a transport.
class TCallerVio final : public TQXVio {
 public:
  explicit TCallerVio(TDataEvents events) : events_(std::move(events)) {}

  std::size_t ReadNoWait(std::span<std::uint8_t> target) override {
    CheckOpen();
    return events_.OnReceiveDataFromSource(target);
  }
  void Write(TByteView data) override {
    CheckOpen();
    events_.OnSendDataToTarget(data);
  }
  bool WaitForData(const TDeadline& deadline) override {
    // Without the function the answer is "ready", so the caller goes on to receive, and the
    // waiting happens there.
    return !events_.OnWaitForData || events_.OnWaitForData(deadline);
  }
  void SetTimeout(int) override {}  // how long the functions wait is the caller's business
  bool GetConnected() const override { return isOpen_; }
  void Close() noexcept override { isOpen_ = false; }
  void SetAsyncReceive(std::function<bool()> onReadable) override {
    if (onReadable) throw EVlError(TVlErrorCode::seInvalidOperation);  // nobody tells when
  }

 private:
  void CheckOpen() const {
    if (!isOpen_) throw SocketException(sSocketNotConnected);
  }

  const TDataEvents events_;
  std::atomic<bool> isOpen_ = true;
};

std::shared_ptr<TQXVio> MakeCallerVio(TDataEvents events) {
  // Checked at construction, so that a missing function is reported by name and not met in the
  // middle of a handshake. OnWaitForData may be absent.
  const auto require = [](bool isThere, const char* name) {
    if (!isThere) throw EVlError::CreateFmt(TVlErrorCode::seEventHandlerNotDefined, name);
  };
  require(static_cast<bool>(events.OnSendDataToTarget), "OnSendDataToTarget");
  require(static_cast<bool>(events.OnReceiveDataFromSource), "OnReceiveDataFromSource");
  return std::make_shared<TCallerVio>(std::move(events));
}

std::unique_ptr<THandshakeLayer> MakeHandshakeLayer(TRecordLayer& recordLayer,
                                                    TVlSecurityOptions& options) {
  if (options.IsServer) return std::make_unique<TServerHandshakeLayer>(recordLayer, options);
  return std::make_unique<TClientHandshakeLayer>(recordLayer, options);
}

}  // namespace

TCustomSecureConnection::~TCustomSecureConnection() {
  Close();
  vio_->SetAsyncReceive(nullptr);  // its thread uses what goes now
}

void TCustomSecureConnection::AssignOptions(const TVlSecurityOptions& options) {
  options_ = options;
}

void TCustomSecureConnection::SetTimeout(int seconds) {
  timeout_ = seconds;
  vio_->SetTimeout(seconds);
  if (TSecureController* const controller = GetController()) controller->SetTimeout(seconds);
}

void TCustomSecureConnection::Open(TVlCancellationToken* token) {
  const TDeadline deadline = NextDeadline();
  ConnectTransport(deadline, token);
  // Set only after the transport is connected: if that throws, isOpen_ stays false and OnClose
  // isn't called.
  isOpen_ = owesEnd_ = true;
  if (isSecure_) StartSession(deadline, token);
}

void TCustomSecureConnection::SetIsSecure(bool value, TVlCancellationToken* token,
                                          const TDeadline& deadline) {
  // A second call with true finds the controller and starts nothing. The flag below is set after
  // the handshake, so one that throws leaves it as it was. Before Open only the flag changes, and
  // Open acts on it.
  if (value && isOpen_ && !GetController()) StartSession(deadline, token);
  isSecure_ = value;
}

void TCustomSecureConnection::StartSession(const TDeadline& deadline, TVlCancellationToken* token) {
  // The handshake reads the transport itself, so a receiver set while plain must not take its
  // bytes.
  vio_->SetAsyncReceive(nullptr);
  auto controller =
      std::make_unique<TSecureController>(options_, MakeTransport(), MakeHandshakeLayer);
  controller->SetTimeout(timeout_);
  {
    // Close either finds the session, and ends it, or prevents it here.
    const std::lock_guard guard(lock_);
    if (isClosed_) throw SocketException(sSocketNotConnected);
    controller_ = std::move(controller);
  }
  try {
    // Cancelling closes the connection, which ends a Start that is blocked. The error this causes
    // is then replaced by the cancellation in the handler below.
    const TCancellationGuard interrupt(token, [this] { Close(); });
    controller_->Start(deadline);
  } catch (...) {
    Close();
    if (token) token->ThrowIfCancellationRequested();
    throw;
  }
  // The token may be cancelled just as the handshake succeeds; the connection is then closed
  // already and must not pass for a usable one.
  if (token) token->ThrowIfCancellationRequested();
}

TSecureTransport TCustomSecureConnection::MakeTransport() {
  return {[this](TByteView data) { vio_->Write(data); },
          [this](const TDeadline& deadline) { return vio_->WaitForData(deadline); },
          [this](std::span<std::uint8_t> target) { return vio_->ReadNoWait(target); },
          [this] { CloseTransport(); }, [this] { vio_->WakeReceiver(); }};
}

// The pointer may be used after the lock is released, because it is set once and the controller
// lives until this object is destroyed.
TSecureController* TCustomSecureConnection::GetController() const {
  const std::lock_guard guard(lock_);
  return controller_.get();
}

void TCustomSecureConnection::Send(TByteView data) {
  if (TSecureController* const controller = GetController())
    controller->Write(data, NextDeadline());
  else
    vio_->Write(data);
}

std::size_t TCustomSecureConnection::Receive(std::span<std::uint8_t> target) {
  TSecureController* const controller = GetController();
  std::size_t count = 0;
  try {
    count = controller ? controller->Read(target, NextDeadline()) : vio_->ReadNoWait(target);
  } catch (const std::exception&) {
    if (!GetConnected()) owesEnd_ = false;  // he knows it by the error
    throw;
  }
  // A zero after Close or Disconnect came from this side, so it becomes an error and not an end of
  // data.
  if (count == 0 && isClosed_) throw SocketException(sSocketNotConnected);
  // An empty target also yields 0, which says nothing about the peer. Only a zero for a real
  // buffer means that the owner has now seen the end.
  if (count == 0 && !target.empty()) owesEnd_ = false;
  return count;
}

bool TCustomSecureConnection::WaitForData(const TDeadline& deadline) {
  TSecureController* const controller = GetController();
  return controller ? controller->WaitForData(deadline) && !isClosed_ : vio_->WaitForData(deadline);
}

bool TCustomSecureConnection::GetConnected() const {
  const TSecureController* const controller = GetController();
  return controller ? controller->GetConnected() : vio_->GetConnected();
}

bool TCustomSecureConnection::TakeNews() {
  // While connected, the flag is only read, so waiting data is reported on each call until
  // somebody receives it. Once disconnected, decrypted bytes come first, and then exchange reports
  // the end a single time.
  if (GetConnected()) return owesEnd_ && WaitForData(TDeadline::After(0ms));
  const TSecureController* const controller = GetController();
  return (controller && controller->GetAvailable() != 0) || owesEnd_.exchange(false);
}

void TCustomSecureConnection::SetAsyncReceive(std::function<bool()> onReadable) {
  TSecureController* const controller = GetController();
  if (!controller || !onReadable) return vio_->SetAsyncReceive(std::move(onReadable));
  vio_->SetAsyncReceive([controller, onReadable = std::move(onReadable), isFirst = true]() mutable {
    controller->ProcessReceived();
    // What is decrypted already no longer shows on the socket, nor does the end behind it.
    for (;;) {
      const bool isOpen = controller->GetConnected(), isEmpty = controller->GetAvailable() == 0;
      // The first pass calls the handler even with nothing to read, as bytes may have been
      // decrypted before it was set. Later passes stop here once the session is open and drained.
      if (!std::exchange(isFirst, false) && isOpen && isEmpty) return true;
      // Both values were sampled before the call. If a session ended with 100 bytes left, the
      // handler is called for the bytes, then once more with nothing left so that it meets the
      // end, and only then is the receiver dropped.
      if (!onReadable() || (!isOpen && isEmpty)) return false;
    }
  });
}

void TCustomSecureConnection::Renegotiate() {
  TSecureController* const controller = GetController();
  if (!controller || !controller->GetConnected())
    throw EVlError(TVlErrorCode::seConnectionNotSecure);
  controller->Renegotiate();
}

void TCustomSecureConnection::Shutdown() noexcept {
  try {
    if (TSecureController* const controller = GetController()) controller->Shutdown();
  } catch (const std::exception&) {  // it ends in any case
  }
}

void TCustomSecureConnection::Close(std::exception_ptr error) noexcept {
  TSecureController* controller = nullptr;
  {
    const std::lock_guard guard(lock_);
    // Set under the same lock under which StartSession tests it, so a controller is either seen
    // here or never installed. The controller is closed outside the lock, since its callbacks may
    // need GetController.
    isClosed_ = true;
    controller = controller_.get();
  }
  if (controller) controller->Close(std::move(error));
  CloseTransport();
}

void TCustomSecureConnection::Disconnect() noexcept {
  // Set first, so that a Receive woken by the steps below throws and doesn't return 0.
  isClosed_ = true;
  // What comes now is for nobody.
  if (TSecureController* const controller = GetController()) controller->Detach();
  vio_->Disconnect();
  Close();
}

void TCustomSecureConnection::CloseTransport() noexcept {
  vio_->Close();
  // Several threads may arrive here; exchange lets one of them call OnClose, and none if the
  // connection was never opened.
  if (!isOpen_.exchange(false) || !OnClose) return;
  try {
    OnClose();
  } catch (const std::exception&) {  // nobody could be told: it is closed all the same
  }
}

TSecureConnection::TSecureConnection(TDataEvents events)
    : TCustomSecureConnection(MakeCallerVio(std::move(events))) {}

}  // namespace vornask
