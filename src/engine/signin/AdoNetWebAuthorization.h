// Where the browser comes back to after a sign-in: a small web server on this machine, for HTTP and
// HTTPS on the same port, and the start of the browser.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "net/Socket.h"
#include "net/VlTCPServer.h"

namespace vornask {

// Whoever connects gets the same page: that the browser came from the identity provider can only be
// told from what it brings along. Its owner holds it as the last member, so that its threads end
// before what they use.
class TOAuthThread {
 public:
  // Called by a connection's thread with the query of each request that has one, once the browser
  // has its page and the connection is closed. Several threads may call at a time.
  using TOAuthCallback = std::function<void(std::string_view query)>;

  // Listens on the first port that is free, on any when none is given, or answers false. The page
  // leads on to `homeUrl`.
  bool StartListener(std::string homeUrl, std::span<const int> ports, TOAuthCallback callback);
  bool GetActive() const { return server_.GetActive(); }
  int GetPort() const { return server_.GetPort(); }
  // Ends the listener and all connections, and waits for their threads.
  void Terminate() noexcept {
    server_.Close();
    ipv6Server_.Close();
  }

 private:
  void Listen(TVlCustomTCPServer& server, const char* address, int port);  // SocketException
  void ProcessConnection(TQXVioTcp& vio) const;
  std::string Answer(TQXVio& vio, std::string request) const;

  std::string homeUrl_;
  TOAuthCallback callback_;
  TVlCustomTCPServer server_, ipv6Server_;
};

// The user's browser, in which an address is opened. It goes on by itself when this object ends.
class TBrowser {
 public:
  explicit TBrowser(const std::string& url);  // Exception when there is no program that does so
  // Exception when that program has failed since; it may take as long as the browser runs.
  void Check();

 private:
  std::optional<int> ReadStatus(const TDeadline& deadline);

  std::optional<TSocket> report_;  // a pipe with lines that are exit statuses
};

}  // namespace vornask
