#include "tls/SecureController.h"

#include <chrono>

#include "foundation/Format.h"
#include "net/QXVio.h"
#include "tls/Alerts.h"

namespace vornask {

namespace {

using enum TVlAlertDescription;
using namespace std::chrono_literals;

constexpr std::size_t kBlockSize = 16384;

// More than the system keeps of a peer that is gone; another one may go on sending.
constexpr std::size_t kMaxLastWords = 16 << 20;

// Records that bring no data cost the peer little and us a lot.
constexpr int kMaxIdleRecords = 32;

// RFC 8446, 5.5: AES-GCM keys wear out.
constexpr std::uint64_t kRecordsBeforeNewKeys = std::uint64_t{1} << 24;

constexpr int kReadTimeoutCode = 503;

}  // namespace

// One thread at a time reads the transport and runs what the records say. Not even one gets the
// role when somebody has read after the `seen` steps: what the thread wants to wait for may be
// there.
class TSecureController::TReadingRole {
 public:
  TReadingRole(TSecureController& owner, std::uint64_t seen) : owner_(owner) {
    const std::lock_guard guard(owner.lock_);
    isHeld_ = !owner.isReading_ && seen == owner.steps_;
    owner.isReading_ = owner.isReading_ || isHeld_;
  }
  ~TReadingRole() {
    if (!isHeld_) return;
    const std::lock_guard guard(owner_.lock_);
    owner_.isReading_ = false;
    ++owner_.steps_;
    owner_.changed_.notify_all();
  }
  TReadingRole(const TReadingRole&) = delete;
  explicit operator bool() const { return isHeld_; }

 private:
  TSecureController& owner_;
  bool isHeld_;
};

TSecureController::TSecureController(const TVlSecurityOptions& options, TSecureTransport transport,
                                     const THandshakeLayerFactory& createLayer)
    : options_(options),
      transport_(std::move(transport)),
      recordLayer_(transport_.Send),
      layer_(createLayer(recordLayer_, options_)),
      received_(kBlockSize) {
  // Whoever keeps the transport beyond the farewell reads on from there.
  recordLayer_.SetReadsAhead(!options_.DisableCloseSocketOnShutdownAlert);
}

TSecureController::~TSecureController() { Close(); }

void TSecureController::CheckOptions() const {
  using enum TVlErrorCode;
  if (options_.Protocols.IsEmpty()) throw EVlError(seNormalConnectionIsNotSupported);
  if (options_.CipherSuites.empty()) throw EVlError(seInvalidCipherAlgorithm);
  if (options_.IsServer && !options_.OnGetCertificateChain)
    throw EVlError(seServerCertificateNotSpecified);
}

void TSecureController::ThrowError(std::exception_ptr& error) {
  std::exception_ptr thrown;
  {
    const std::lock_guard guard(lock_);
    thrown = std::exchange(error, nullptr);
  }
  if (thrown) std::rethrow_exception(thrown);
}

// For whoever can't do without an open session.
void TSecureController::ThrowEnd(std::exception_ptr& error) {
  ThrowError(error);
  throw EVlError(TVlErrorCode::seConnectionClosed);
}

void TSecureController::Start(const TDeadline& deadline) {
  CheckOptions();
  if (options_.IsServer && options_.AsyncStartTLS) return;
  Guard([&] {
    layer_->StartHandshake();
    recordLayer_.Flush();
  });
  RunHandshake(deadline);
}

// The peer's time starts only here, and anew once its certificate is accepted: who was asked may
// have taken long.
void TSecureController::RunHandshake(const TDeadline& deadline) {
  const auto start = [&] {
    return TDeadline::Earlier(TDeadline::AfterSeconds(timeout_), deadline);
  };
  TDeadline limit = start();
  for (bool wasAccepted = false;;) {
    const std::uint64_t seen = steps_;
    if (!layer_->IsHandshaking()) return;
    if (isClosed_) ThrowEnd(readError_);
    if (!ReadStep(limit, seen)) throw EVlError(TVlErrorCode::seTimeoutSession);
    const std::lock_guard guard(processing_);
    if (layer_->RemoteCertificate && !std::exchange(wasAccepted, true)) limit = start();
  }
}

std::size_t TSecureController::Read(std::span<std::uint8_t> target, const TDeadline& deadline) {
  for (;;) {
    const std::uint64_t seen = steps_;
    const bool isLast = isClosed_;  // before looking for data, lest an end in between hides some
    if (const std::size_t count = received_.Read(target)) return count;
    if (isLast) ThrowError(readError_);
    if (isLast || target.empty()) return 0;
    if (!ReadStep(deadline, seen))
      throw SocketException(
          Format("The reading timed out after %d milliseconds", std::int64_t{timeout_} * 1000),
          kReadTimeoutCode);
  }
}

bool TSecureController::WaitForData(const TDeadline& deadline) {
  for (;;) {
    const std::uint64_t seen = steps_;
    const bool isLast = isClosed_;
    if (received_.DataLength() != 0) return true;
    if (isLast || !ReadStep(deadline, seen)) return false;
  }
}

bool TSecureController::ProcessReceived() {
  if (!isClosed_) ReadStep(TDeadline::After(0ms), steps_);
  return !isClosed_;
}

void TSecureController::Write(TByteView data, const TDeadline& deadline) {
  for (;;) {
    const std::uint64_t seen = steps_;
    if (isClosed_) ThrowEnd(writeError_);
    if (TrySendData(data)) return;
    if (!isClosed_ && !ReadStep(deadline, seen)) throw EVlError(TVlErrorCode::seTimeoutSession);
    if (isClosed_ || GetAvailable() != 0) transport_.WakeReceiver();
  }
}

// False while a handshake runs, which can't begin before the lock is free again, and at the end.
bool TSecureController::TrySendData(TByteView data) {
  bool isSent = false, isOver = false;
  const auto send = [&] {
    const std::scoped_lock lock(recordLayer_.GetWriteLock());
    isOver = isFarewellSent_;
    if (isOver || layer_->IsHandshaking()) return;
    if (NeedsNewKeys()) layer_->SendKeyUpdate(TVlKeyUpdateRequest::kurUpdateNotRequested);
    if (NeedsEmptyRecord()) recordLayer_.Queue(TVlContentType::ctApplicationData, {});
    if (!data.empty()) recordLayer_.Queue(TVlContentType::ctApplicationData, data);
    recordLayer_.Flush();
    isSent = true;
  };
  Guard([&] {
    try {
      send();
    } catch (const SocketException&) {
      ReceiveLastWords();
      throw;
    }
  });
  if (isOver) throw EVlError(TVlErrorCode::seConnectionClosed);
  return isSent;
}

// A peer may say why it leaves in the middle of what we send, or leave properly. Another thread
// that reads is about to learn it.
void TSecureController::ReceiveLastWords() {
  const TDeadline deadline = TDeadline::After(1s);
  while (!isClosed_ && received_.DataLength() < kMaxLastWords && !deadline.HasPassed()) {
    if (!ReadStep(deadline, steps_)) return;  // the transport may have less time than we
  }
}

// Older versions have no message for that, and their peers needn't agree to a new handshake.
bool TSecureController::NeedsNewKeys() const {
  return layer_->IsKeyUpdateRequested() || (recordLayer_.GetSentRecords() > kRecordsBeforeNewKeys &&
                                            layer_->GetProtocol() == TVlSSLProtocol::spTls13);
}

// With CBC up to TLS 1.0 the IV of a record is known before. An empty one hides it.
bool TSecureController::NeedsEmptyRecord() const {
  return layer_->GetProtocol() <= TVlSSLProtocol::spTls1 &&
         layer_->GetSuite().Mode == TCipherMode::cmCBC && !options_.DisableInsertEmptyFragment;
}

// What fails here ends the session. After the end nothing counts as a failure: a closed transport
// may complain to whoever waits for it.
void TSecureController::Guard(const std::function<void()>& action) noexcept {
  try {
    action();
  } catch (...) {
    Close(std::current_exception());
  }
}

// Reads once, or waits until another thread has done so since `seen`, which the caller took before
// it looked whether it must wait. False when time is up.
bool TSecureController::ReadStep(const TDeadline& deadline, std::uint64_t seen) {
  const TReadingRole role(*this, seen);
  if (!role) {
    std::unique_lock guard(lock_);
    return deadline.Wait(changed_, guard, [&] { return steps_ != seen; });
  }
  bool isInTime = true;
  Guard([&] {
    isInTime = transport_.WaitForData(deadline);
    if (isInTime) ReceiveRecords();
  });
  return isInTime;
}

void TSecureController::ReceiveRecords() {
  const std::size_t count = transport_.Receive(recordLayer_.GetSpace());
  if (count == 0) throw EVlError(TVlErrorCode::seConnectionClosed);
  recordLayer_.AddReceived(count);
  const std::lock_guard guard(processing_);
  try {
    // Only the messages of a handshake have answers. Otherwise nothing here waits for a writer, or
    // two ends that both send much would wait for one another to read.
    bool hasAnswers = false;
    while (!isClosed_) {
      const auto record = recordLayer_.ReadRecord();
      if (!record) break;
      const bool wasHandshaking = layer_->IsHandshaking();
      ProcessRecord(*record);
      if (record->Type == TVlContentType::ctHandshake)
        hasAnswers = hasAnswers || wasHandshaking || layer_->IsHandshaking();
    }
    if (hasAnswers) recordLayer_.Flush();
    RequestNewKeys();
  } catch (const std::exception& error) {
    if (!isPeerGone_) SendAlertRecord(GetAlertFor(error));
    throw;
  }
}

void TSecureController::ProcessRecord(const TReceivedRecord& record) {
  // RFC 8446, 5.1; older versions allow it.
  if (record.Type != TVlContentType::ctHandshake && layer_->HasPartOfMessage() &&
      layer_->GetProtocol() == TVlSSLProtocol::spTls13)
    SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
  switch (record.Type) {
    case TVlContentType::ctApplicationData:
      return ProcessData(record.Text);
    case TVlContentType::ctHandshake:
      if (!layer_->IsHandshaking()) CountIdleRecord();
      layer_->ProcessHandshakeRecord(record.Text);
      if (!layer_->IsHandshaking()) SaveSessionInfo();
      return;
    case TVlContentType::ctChangeCipherSpec:
      CountIdleRecord();
      return layer_->ProcessChangeCipherSpec(record.Text);
    case TVlContentType::ctAlert:
      return ProcessAlert(record.Text);
    default:
      SendAlert(adUnexpectedMessage, TVlErrorCode::seUnknownMessageType);
  }
}

void TSecureController::ProcessData(TByteView text) {
  if (!layer_->IsDataAllowed())
    SendAlert(adUnexpectedMessage, TVlErrorCode::seErrorHandshakeProcedure);
  if (text.empty()) return CountIdleRecord();
  idleRecords_ = 0;
  received_.Write(text);
}

void TSecureController::CountIdleRecord() {
  if (++idleRecords_ > kMaxIdleRecords)
    SendAlert(adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
}

void TSecureController::ProcessAlert(TByteView text) {
  if (text.size() != 2) RaiseInvalidMessage();
  const bool isFatal = text[0] == WireCode(TVlAlertLevel::alFatal);
  const auto alert = static_cast<TVlAlertDescription>(text[1]);
  if (alert == adCloseNotify) {
    isPeerGone_ = true;
    // Before the first handshake is over, anybody may have sent it. And the peer would believe an
    // answer, which may have our keys already.
    if (!layer_->HasFinished()) throw EVlError(TVlErrorCode::seConnectionClosed);
    SendAlertRecord(adCloseNotify);
    return End(!options_.DisableCloseSocketOnShutdownAlert);
  }
  // RFC 8446, 6: the level says nothing there. And who won't renegotiate leaves our hello without
  // an answer.
  const bool isLast =
      isFatal || alert == adNoRenegotiation
          ? isFatal || layer_->IsHandshaking()
          : layer_->GetProtocol() == TVlSSLProtocol::spTls13 && alert != adUserCanceled;
  if (!isLast) return CountIdleRecord();
  isPeerGone_ = true;
  throw EVlError::CreateFmt(TVlErrorCode::seFailureAlert, int{text[1]});
}

// The keys that we read with wear out too. That is the peer's concern: one that only writes may not
// even see our wish. His own wish is answered before our next data.
void TSecureController::RequestNewKeys() {
  if (layer_->IsHandshaking() || layer_->GetProtocol() != TVlSSLProtocol::spTls13) return;
  const std::uint64_t records = recordLayer_.GetReceivedRecords();
  if (records <= kRecordsBeforeNewKeys) areKeysRequested_ = false;
  if (records <= kRecordsBeforeNewKeys || areKeysRequested_) return;
  const std::unique_lock lock(recordLayer_.GetWriteLock(), std::try_to_lock);
  if (!lock) return;  // a writer is stuck: with one of the next records
  areKeysRequested_ = true;
  layer_->SendKeyUpdate(TVlKeyUpdateRequest::kurUpdateRequested);
  recordLayer_.Flush();
}

void TSecureController::Renegotiate() {
  if (isClosed_ || layer_->IsHandshaking()) throw EVlError(TVlErrorCode::seInvalidOperation);
  Guard([this] {
    StartRenegotiation();
    recordLayer_.Flush();
  });
  ThrowError(writeError_);
}

// Never has one lock while it waits for the other, and leaves the sending to its caller: a writer
// may be stuck until the peer reads, and the peer until we do.
void TSecureController::StartRenegotiation() {
  const std::scoped_lock lock(recordLayer_.GetWriteLock(), processing_);
  if (layer_->IsHandshaking()) return;
  if (layer_->GetProtocol() == TVlSSLProtocol::spTls13)
    layer_->SendKeyUpdate(TVlKeyUpdateRequest::kurUpdateRequested);
  else
    layer_->Renegotiate();
}

void TSecureController::Shutdown() {
  if (isClosed_) return;
  if (layer_->IsHandshaking()) throw EVlError(TVlErrorCode::seInvalidOperation);
  SendAlertRecord(adCloseNotify);
}

// Without the lock within a second the alert is left out: a writer is stuck, because the peer
// doesn't read.
void TSecureController::SendAlertRecord(TVlAlertDescription alert) noexcept {
  try {
    const std::unique_lock lock(recordLayer_.GetWriteLock(), 1s);
    // Two threads may say farewell at once. The second waits until it is said: it may then close.
    if (!lock || (alert == adCloseNotify && std::exchange(isFarewellSent_, true))) return;
    recordLayer_.Queue(TVlContentType::ctAlert,
                       std::array{WireCode(GetAlertLevel(alert)), WireCode(alert)});
    recordLayer_.Flush();
  } catch (const std::exception&) {
    // The transport is dead; why the session ends is known already.
  }
}

void TSecureController::Close(std::exception_ptr error) noexcept { End(true, std::move(error)); }

void TSecureController::End(bool closesTransport, std::exception_ptr error) noexcept {
  {
    const std::lock_guard guard(lock_);
    if (isClosed_.exchange(true)) return;
    readError_ = writeError_ = std::move(error);
  }
  received_.SetClosed();
  if (closesTransport && transport_.Close) transport_.Close();
}

void TSecureController::SaveSessionInfo() {
  const std::lock_guard guard(lock_);
  sessionInfo_ = layer_->SessionInfo;
}

TVlSSLSessionInfo TSecureController::GetSessionInfo() const {
  const std::lock_guard guard(lock_);
  return sessionInfo_;
}

}  // namespace vornask
