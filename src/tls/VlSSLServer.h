// A server that speaks TLS with each client on a thread of its own.
//
// Set the functions, then Open. Its owner holds it as the last member, so that its threads end
// before what they use.
#pragma once

#include <exception>

#include "foundation/Handler.h"
#include "net/VlTCPServer.h"
#include "tls/VlSSLServerConnection.h"

namespace vornask {

class TVlSSLServer {
 public:
  bool IsSecure = true;  // else the sessions stay plain

  // All are called by the connection's thread. False refuses a client before it is heard.
  THandler<bool(TQXVioTcp&)> OnAcceptConnection;
  // Serves the client; afterwards the connection is closed.
  THandler<void(TVlSSLServerConnection&)> AfterSessionConnect;
  THandler<void(TVlSSLServerConnection&)> AfterSessionDisconnect;
  // What went wrong in the handshake or in AfterSessionConnect.
  THandler<void(TVlSSLServerConnection&, std::exception_ptr)> OnSessionError;
  THandler<void(std::exception_ptr)> OnError;  // those, too, and the listener's

  // Listens when it returns. SocketException, or what the server and the options throw that are
  // checked before.
  void Open(const TVlTCPServerOptions& options, const TVlSSLServerOptions& sslOptions);
  void Close() noexcept { server_.Close(); }
  bool GetActive() const { return server_.GetActive(); }
  int GetPort() const { return server_.GetPort(); }

 private:
  void ProcessConnection(TQXVioTcp& vio);

  int timeout_ = 0;
  TVlSSLServerOptions sslOptions_;
  TVlCustomTCPServer server_;
};

}  // namespace vornask
