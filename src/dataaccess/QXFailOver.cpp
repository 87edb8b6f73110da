// What becomes of a connection that fails: the hooks decide.
#include "dataaccess/QXConnection.h"

namespace vornask {
namespace {

// Calls one that must not fail; false when it does.
template <class F>
bool Try(F call) {
  try {
    call();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// Sets a flag for as long as this lives.
class TFlagged {
 public:
  explicit TFlagged(bool& flag) : flag_(flag) { flag_ = true; }
  ~TFlagged() { flag_ = false; }
  TFlagged(const TFlagged&) = delete;
  TFlagged& operator=(const TFlagged&) = delete;

 private:
  bool& flag_;
};

}  // namespace

void TQXConnection::ProcessError(const std::exception& error, void* context) {
  if (inProcessError_ || !OnError) return;
  for (std::int32_t retryCount = 0;; ++retryCount) {
    const TFlagged flagged(inProcessError_);
    bool retry = retryCount > 0 && OnError;  // a hook that is gone can't end the tries
    bool failOver = false;
    std::uint8_t mode = 0;
    OnError(error, context, retry, failOver, retryCount, mode);
    if (!retry) {
      if (retryCount == 0 || !OnConnectionLost) return;
      connected_ = true;  // as who hears of the loss knows it
      Try(OnConnectionLost);
      connected_ = false;
      return;
    }
    if (!Reconnect(retryCount == 0)) continue;
    if (failOver) throw EFailOver(mode);
    return;
  }
}

bool TQXConnection::Reconnect(bool isFirstTry) {
  if (isFirstTry) {
    Try([this] {
      // Nobody waits long for a server that is gone to say goodbye.
      const TVariant timeout = GetProp(prConnectionTimeout);
      SetProp(prConnectionTimeout, 1);
      Try([this] { Disconnect(); });
      SetProp(prConnectionTimeout, timeout);
    });
  }
  return Try([this] {
    Connect({});
    OnReconnected();
  });
}

}  // namespace vornask
