/*
 * Carries HTTP bytes over a transport that starts as TCP and can be wrapped in TLS while in use.
 * Open connects, StartTls moves the transport into a TLS client, and later reads and writes go
 * through whatever vio_ then holds. ReadLine and ReadNoWait draw on one buffer, unread between
 * begin_ and end_, so lines and raw bytes can be read in turn. A failure noted before AllowReuse
 * rules out reuse, and the destructor hands the transport or null to giveBack_.
 */
#include "http/VlSecureConnection.h"

#include <pthread.h>

#include <algorithm>
#include <cerrno>
#include <new>
#include <utility>

#include "http/Download.h"
#include "http/HttpStatus.h"

namespace vornask {
namespace {

constexpr std::size_t kBufferSize = 32768;

std::unique_ptr<TQXVio> MakeTransport(const TVlSecureConnectionParameters& parameters) {
  auto vio =
      std::make_unique<TQXVioTcp>(parameters.Proxy, parameters.ProxyUserAgent, parameters.HostName,
                                  parameters.Port, parameters.IPVersion);
  if (!parameters.BindAddress.empty()) vio->SetBindAddress(parameters.BindAddress);
  return vio;
}

}  // namespace

void RaiseConnectionLost() {
  throw SocketException(
      "Error on data reading from the connection: \r\n"
      "An existing connection was forcibly closed");
}

// A socket error counts whatever its code, a TLS error only when it reports the closing.
bool IsConnectionLoss(const std::exception& error) {
  const auto* const tlsError = dynamic_cast<const EVlError*>(&error);
  return dynamic_cast<const SocketException*>(&error) ||
         (tlsError && tlsError->ErrorCode == TVlErrorCode::seConnectionClosed);
}

// Stricter for socket errors: only no code, ECONNRESET or EPIPE count, so a time-out with its own
// code doesn't. For other errors IsConnectionLoss can only match the TLS closing.
bool IsClosing(const std::exception& error) {
  const auto* const socketError = dynamic_cast<const SocketException*>(&error);
  if (!socketError) return IsConnectionLoss(error);
  const int code = socketError->ErrorCode;
  return code == 0 || code == ECONNRESET || code == EPIPE;
}

// The handler runs in the child alone, so the parent's count stays and the child's differs from
// what its inherited connections stored. Two threads may both register it; the comparisons here
// only ask whether the count changed, not by how much.
unsigned GetForkCount() {
  // No lock and no guarded start: another thread might be at it when the process forks.
  static std::atomic<unsigned> count = 0;
  static std::atomic<bool> isCounting = false;
  if (!isCounting) {
    if (::pthread_atfork(nullptr, nullptr, [] { ++count; }) != 0) throw std::bad_alloc();
    // Set only after success, so that the next call tries a failed registration again.
    isCounting = true;
  }
  return count;
}

TVlSecureConnection::TVlSecureConnection(const TVlSecureConnectionParameters& parameters)
    : TVlSecureConnection(parameters, nullptr, nullptr) {}

// isReused_ is declared before vio_, so it looks at `kept` before the move empties it.
TVlSecureConnection::TVlSecureConnection(const TVlSecureConnectionParameters& parameters,
                                         std::unique_ptr<TQXVio> kept, TGiveBack giveBack)
    : isReused_(kept != nullptr),
      storage_(parameters.Storage),
      vio_(kept ? std::move(kept) : MakeTransport(parameters)),
      giveBack_(std::move(giveBack)) {
  ForwardClose();
}

// The handler holds `this`: it must be cleared before the transport changes owners and set again
// on a new vio_.
void TVlSecureConnection::ForwardClose() {
  vio_->OnClose = [this] { OnClose(); };
}

TVlSecureConnection::~TVlSecureConnection() {
  // Goes first: its callback uses vio_, which is moved away or reset below.
  interrupt_.reset();
  if (forkCount_ != GetForkCount()) {
    // The parent uses it, and perhaps others that only its pool holds: nothing may end them.
    static_cast<void>(new std::pair(std::move(vio_), std::move(giveBack_)));
    return;
  }
  // Only a reusable transport that is still connected survives. Otherwise giveBack_ is still
  // called, with null.
  if (isReusable_ && vio_->GetConnected())
    vio_->OnClose = nullptr;
  else
    vio_.reset();
  if (giveBack_) giveBack_(std::move(vio_));
}

// Under TLS this is the stream inside the client. The cast to a reference throws std::bad_cast if
// that isn't TCP.
TQXVioTcp& TVlSecureConnection::GetTransport() const {
  const auto* const client = dynamic_cast<const TVlSSLClient*>(vio_.get());
  return dynamic_cast<TQXVioTcp&>(client ? client->GetConnection()->GetVio() : *vio_);
}

void TVlSecureConnection::Open(const TDeadline& deadline) {
  GetTransport().Connect(deadline, token_);
}

void TVlSecureConnection::StartTls(TVlSSLClientOptions options,
                                   const std::optional<TVlSSLSessionInfo>& session,
                                   const TProxyOptions& proxy) {
  // A proxy that sends on after opening the tunnel would be taken for the server behind it.
  if (begin_ != end_) throw HttpException(0, "Protocol error: message is invalid");
  // vio_ is null between the move and the assignment below, so neither a cancellation nor a close
  // may come through this object until both handlers are set again.
  interrupt_.reset();
  vio_->OnClose = nullptr;
  auto client = std::make_unique<TVlSSLClient>();
  client->SetTarget({.HostName = options.ServerName, .ProxyOptions = proxy});
  client->OnDownload = DownloadFile;
  if (storage_) options.Storage = storage_.get();
  client->AssignOptions(options);
  client->SetTimeout(timeout_);
  if (session) client->SetSessionInfo(*session);
  client->InitSecureSocket(std::move(vio_));
  vio_ = std::move(client);
  // The token is passed directly, because interrupt_ stays empty until SetToken at the end.
  static_cast<TVlSSLClient&>(*vio_).SetIsSecure(true, token_, deadline_);
  ForwardClose();
  SetToken(token_);
}

std::optional<TVlSSLSessionInfo> TVlSecureConnection::GetSessionInfo() const {
  const auto* const client = dynamic_cast<const TVlSSLClient*>(vio_.get());
  return client ? client->GetSessionInfo() : std::nullopt;
}

void TVlSecureConnection::Renegotiate() {
  if (auto* const client = dynamic_cast<TVlSSLClient*>(vio_.get())) client->Renegotiate();
}

void TVlSecureConnection::SetToken(TVlCancellationToken* token) {
  token_ = token;
  interrupt_.emplace(token, [this] { vio_->Close(); });
}

// Goes to the TCP layer even under TLS, and is kept for a later StartTls.
void TVlSecureConnection::SetDeadline(const TDeadline& deadline) {
  deadline_ = deadline;
  GetTransport().SetDeadline(deadline);
}

void TVlSecureConnection::SetTimeout(int seconds) {
  timeout_ = seconds;
  vio_->SetTimeout(seconds);
}

template <class Operation>
auto TVlSecureConnection::Interruptible(Operation operation) {
  try {
    return operation();
  } catch (const Exception&) {
    // Cancelling closes the transport, so the operation fails with some I/O error; asking the
    // token turns that into the cancellation. The flag is set before, as either way leaves by an
    // exception.
    hasFailed_ = true;
    if (token_) token_->ThrowIfCancellationRequested();
    throw;
  }
}

std::size_t TVlSecureConnection::Receive(std::span<std::uint8_t> target) {
  return Interruptible([&] { return vio_->ReadNoWait(target); });
}

void TVlSecureConnection::FillBuffer() {
  buffer_.resize(kBufferSize);
  // Emptied before the read, so that a throwing Receive leaves no stale bytes to be taken as
  // unread.
  begin_ = end_ = 0;
  end_ = Receive(buffer_);
}

// The limit goes down across calls, so one variable can bound a whole header: with 100, "Host:
// a\r\n" takes 9 and leaves 91.
std::string TVlSecureConnection::ReadLine(std::size_t& limit) {
  std::string line;
  for (bool isComplete = false; !isComplete;) {
    if (begin_ == end_) FillBuffer();
    // Still empty after a fill means the end of the stream; a partly read line is given up.
    if (begin_ == end_) RaiseConnectionLost();
    const std::string_view unread(reinterpret_cast<const char*>(buffer_.data()) + begin_,
                                  end_ - begin_);
    const std::size_t lineEnd = unread.find('\n');
    isComplete = lineEnd != std::string_view::npos;
    // Without a line end lineEnd is npos, and substr takes all that is unread.
    const std::string_view part = unread.substr(0, isComplete ? lineEnd + 1 : lineEnd);
    if (part.size() > limit) throw HttpException(0, "Read string is too large to process");
    limit -= part.size();
    begin_ += part.size();
    line += part;
  }
  line.pop_back();
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

std::size_t TVlSecureConnection::ReadNoWait(std::span<std::uint8_t> target) {
  if (begin_ == end_) {
    // Large reads skip the copy. That keeps the order of bytes only because the buffer is empty
    // here.
    if (target.size() >= kBufferSize) return Receive(target);
    FillBuffer();
  }
  const std::size_t count = std::min(target.size(), end_ - begin_);
  std::copy_n(buffer_.data() + begin_, count, target.data());
  begin_ += count;
  return count;
}

void TVlSecureConnection::Write(TByteView data) {
  Interruptible([&] { vio_->Write(data); });
}

bool TVlSecureConnection::WaitForData(const TDeadline& deadline) {
  return begin_ != end_ || Interruptible([&] { return vio_->WaitForData(deadline); });
}

void TVlSecureConnection::SetAsyncReceive(std::function<bool()> onReadable) {
  if (!onReadable) return vio_->SetAsyncReceive(nullptr);
  // What a read leaves in the buffer is nothing that the transport would tell of.
  vio_->SetAsyncReceive([this, onReadable = std::move(onReadable)] {
    // The handler must read something or return false, or this loop never ends. After false
    // nothing of this object is touched.
    do {
      if (!onReadable()) return false;
    } while (begin_ != end_);
    return true;
  });
}

}  // namespace vornask
