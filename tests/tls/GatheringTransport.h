// For a session whose bytes shall arrive together: they leave only when it reads, or with Flush.
#pragma once

#include <utility>

#include "tls/VlSSLServerConnection.h"

namespace vornask {

class TGatheringTransport {
 public:
  explicit TGatheringTransport(TQXVio& vio) : vio_(vio) {}

  TDataEvents GetEvents() {
    return {[this](TByteView data) { unsent_.insert(unsent_.end(), data.begin(), data.end()); },
            [this](std::span<std::uint8_t> target) {
              Flush();
              return vio_.ReadNoWait(target);
            }};
  }
  void Flush() { vio_.Write(std::exchange(unsent_, {})); }

 private:
  TQXVio& vio_;
  TBytes unsent_;
};

// Serves a client with its last words, in TLS 1.2 together with the end of the handshake.
inline void SayAndLeave(TQXVio& vio, const TVlSSLServerOptions& options, std::string_view text) {
  TGatheringTransport transport(vio);
  TVlSSLServerConnection session(transport.GetEvents());
  session.AssignOptions(options);
  session.Connect();
  session.SetIsSecure(true);
  session.Write(AsBytes(text));
  session.Disconnect();
  transport.Flush();
  vio.Disconnect();
}

}  // namespace vornask
