#include "pubkey/ssh/PlainSocket.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

constexpr std::size_t kReadSize = 4096;

// Tells the handler of an end. Whatever he makes of it, the connection has to end.
template <class TCall>
void Tell(const TCall& call) {
  try {
    call();
  } catch (const std::exception&) {
  }
}

}  // namespace

// The connection's close event may still run in another thread when our owner lets go of us.
struct TPlainSocket::TCloseLink {
  std::mutex Lock;
  TPlainSocket* Socket;
};

TPlainSocket::TPlainSocket(TQXVio& vio, TDataHandler& handler)
    : vio_(vio), handler_(handler), closeLink_(std::make_shared<TCloseLink>()) {
  closeLink_->Socket = this;
  vio.OnClose = [link = closeLink_, next = std::exchange(vio.OnClose, nullptr)] {
    {
      const std::lock_guard guard(link->Lock);
      if (link->Socket) link->Socket->Close();
    }
    next();
  };
}

TPlainSocket::~TPlainSocket() {
  Close();
  vio_.SetAsyncReceive(nullptr);
  const std::lock_guard guard(closeLink_->Lock);
  closeLink_->Socket = nullptr;
}

void TPlainSocket::Close() noexcept {
  if (isClosed_.exchange(true)) return;
  Tell([this] { handler_.OnDisconnect(); });
  vio_.Close();
}

TDataPacket& TPlainSocket::Receive(std::size_t count) {
  if (count == 0 && received_.HasData()) return received_;
  std::size_t missing = std::max<std::size_t>(count, 1);
  while (missing > 0) {
    const std::size_t size = ReadOnce(count == 0 ? 0 : missing);
    if (size == 0) throw EVlError(TVlErrorCode::seSocketClosed);
    missing -= std::min(missing, size);
  }
  return received_;
}

void TPlainSocket::StartReceive() {
  vio_.SetAsyncReceive([this] { return ReceiveCompleted(); });
}

// Reads into a room of that size, or into what is there when it is 0.
std::size_t TPlainSocket::ReadOnce(std::size_t room) {
  std::span<std::uint8_t> target = received_.EnsureSpace(std::max(room, kReadSize));
  if (room > 0) target = target.first(room);
  const std::size_t size = vio_.ReadNoWait(target);
  received_.Add(size);
  return size;
}

bool TPlainSocket::ReceiveCompleted() {
  try {
    // The first call comes before there is anything.
    if (!vio_.WaitForData(TDeadline::After(std::chrono::milliseconds(0)))) return true;
    if (const std::size_t size = ReadOnce(0); size > 0) {
      ProcessReceived(size);
      if (!isClosed_ && vio_.GetConnected()) return true;
    }
  } catch (const SocketException&) {  // OnDisconnect says enough
  } catch (const std::exception& error) {
    if (!isClosed_) Tell([&] { handler_.OnError(error); });
  }
  Close();
  return false;
}

void TPlainSocket::ProcessReceived(std::size_t count) {
  needed_ -= std::min(needed_, count);
  if (needed_ > 0) return;
  needed_ = handler_.ProcessData(received_);
  if (needed_ > kMaxSshPacketSize)
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidPacketSize, needed_);
}

}  // namespace vornask
