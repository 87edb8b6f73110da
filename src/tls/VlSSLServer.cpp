/*
 * Listens for clients and runs one session for each that OnAcceptConnection lets in. A session
 * gets its options, connects while plain, and only then does SetIsSecure run the handshake. Open
 * copies the options, the timeout and OnError, so later changes to the originals don't reach a
 * running server.
 */
#include "tls/VlSSLServer.h"

namespace vornask {

void TVlSSLServer::Open(const TVlTCPServerOptions& options, const TVlSSLServerOptions& sslOptions) {
  server_.CheckInactive();
  // A fault shows now, not to the first client.
  sslOptions.CheckTicketLifetime();
  // Called for its exceptions alone; the chain it returns is dropped.
  if (IsSecure) sslOptions.GetCertificateChain();
  sslOptions_ = sslOptions;
  timeout_ = options.Timeout;
  server_.OnError = OnError;
  server_.OnProcessConnection = [this](TQXVioTcp& vio) { ProcessConnection(vio); };
  server_.Open(options);
}

void TVlSSLServer::ProcessConnection(TQXVioTcp& vio) {
  if (OnAcceptConnection && !OnAcceptConnection(vio)) return;
  // The socket belongs to the server, which outlives the session.
  TVlSSLServerConnection session(std::shared_ptr<TQXVio>(std::shared_ptr<void>(), &vio));
  session.SetTimeout(timeout_);
  session.OnClose = [&] { AfterSessionDisconnect(session); };
  try {
    session.AssignOptions(sslOptions_);
    session.Connect();
    session.SetIsSecure(IsSecure);
    AfterSessionConnect(session);
    session.Disconnect();
  } catch (const std::exception&) {
    OnSessionError(session, std::current_exception());
    session.Close();
    throw;
  }
}

}  // namespace vornask
