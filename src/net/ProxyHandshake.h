// Asking a proxy for a connection to a server: SOCKS 4 and 5 and the CONNECT method of HTTP.
#pragma once

#include <functional>
#include <string>

#include "net/QXVio.h"

namespace vornask {

// The connection to the proxy. Not a byte more is received than the proxy's answer has: what
// follows is the server's.
struct TProxyChannel {
  std::function<void(TByteView)> Send;                      // all of it
  std::function<void(std::span<std::uint8_t>)> ReceiveAll;  // as much as the target holds
};

// Returns when the channel leads to the server. A refusal is a SocketException that names it.
void OpenThroughProxy(const TProxyChannel& channel, const TProxyOptions& proxy,
                      const std::string& userAgent, const std::string& host, int port);

}  // namespace vornask
