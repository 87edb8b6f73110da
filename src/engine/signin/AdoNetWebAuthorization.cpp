#include "engine/signin/AdoNetWebAuthorization.h"

#include <array>
#include <cerrno>
#include <utility>

#include "engine/signin/ListenerCertificate.h"
#include "foundation/Format.h"
#include "tls/VlSSLServerConnection.h"

namespace vornask {
namespace {

constexpr std::uint8_t kTlsHandshake = 22;  // begins the first record of a client
constexpr std::size_t kMaxRequestSize = 65536;
constexpr int kRequestTimeout = 10;  // seconds; browsers open connections that they may never use
constexpr std::string_view kEndOfHead = "\r\n\r\n";

constexpr std::string_view kPage =
    "HTTP/1.1 200 OK\r\n\r\n<html><head><meta http-equiv='refresh' content='10;url=%s'></head>"
    "<body>Please return to the application.</body></html>";

// GET /?code=1 HTTP/1.1
std::string_view ExtractQuery(std::string_view request) {
  std::string_view line = request.substr(0, request.find("\r\n"));
  line = line.substr(0, line.rfind(' '));
  line = line.substr(0, line.find('#'));
  const std::size_t mark = line.find('?');
  return mark == std::string_view::npos ? std::string_view() : line.substr(mark + 1);
}

// TLS over a connection whose first byte was read already.
TDataEvents ContinueWith(TQXVioTcp& vio, std::uint8_t first) {
  return {.OnSendDataToTarget = [&vio](TByteView data) { vio.Write(data); },
          .OnReceiveDataFromSource =
              [&vio, first, isFirst = true](std::span<std::uint8_t> target) mutable {
                if (!std::exchange(isFirst, false)) return vio.ReadNoWait(target);
                target[0] = first;
                return std::size_t{1};
              },
          .OnWaitForData = [&vio](const TDeadline& deadline) { return vio.WaitForData(deadline); }};
}

}  // namespace

bool TOAuthThread::StartListener(std::string homeUrl, std::span<const int> ports,
                                 TOAuthCallback callback) {
  homeUrl_ = std::move(homeUrl);
  callback_ = std::move(callback);
  constexpr int kAnyPort[] = {0, 0, 0};  // its other side may be taken
  if (ports.empty()) ports = kAnyPort;
  for (const int port : ports) {
    try {
      Listen(server_, "127.0.0.1", port);
      // Browsers may ask there first, and whoever listens would get what they bring.
      Listen(ipv6Server_, "::1", GetPort());
      return true;
    } catch (const SocketException& error) {
      const bool isTaken = error.ErrorCode == EADDRINUSE;
      if (server_.GetActive() && !isTaken) return true;  // there is no such side without IPv6
      server_.Close();                                   // the next one may be free
    }
  }
  return false;
}

void TOAuthThread::Listen(TVlCustomTCPServer& server, const char* address, int port) {
  server.OnProcessConnection = [this](TQXVioTcp& vio) { ProcessConnection(vio); };
  server.Open({.BindAddress = address,
               .Port = port,
               .IPVersion = TIPVersion::ivIPBoth,
               .Timeout = kRequestTimeout,
               .MaxConnections = 16});
}

void TOAuthThread::ProcessConnection(TQXVioTcp& vio) const {
  std::array<std::uint8_t, 1> first;
  if (vio.ReadNoWait(first) == 0) return;
  std::string request;
  if (first[0] == kTlsHandshake) {
    TVlSSLServerOptions options;
    options.Storage = &ListenerCertificate();
    options.CertNameChain = kListenerCertificate;
    TVlSSLServerConnection secure(ContinueWith(vio, first[0]));
    secure.SetTimeout(kRequestTimeout);
    secure.AssignOptions(options);
    secure.Connect();
    secure.SetIsSecure(true);
    request = Answer(secure, {});
    secure.Disconnect();
  } else {
    request = Answer(vio, {static_cast<char>(first[0])});
  }
  vio.Close();  // the page has no length: its end is that of the connection
  if (const std::string_view query = ExtractQuery(request); !query.empty()) callback_(query);
}

// The request's head, or nothing when it isn't one that a browser sends after a redirect.
std::string TOAuthThread::Answer(TQXVio& vio, std::string request) const {
  const TDeadline deadline = TDeadline::AfterSeconds(kRequestTimeout);
  std::array<std::uint8_t, 4096> block;
  while (request.find(kEndOfHead) == std::string::npos) {
    if (request.size() > kMaxRequestSize || !vio.WaitForData(deadline)) return {};
    const std::size_t count = vio.ReadNoWait(block);
    if (count == 0) return {};
    request.append(block.begin(), block.begin() + count);
  }
  if (!request.starts_with("GET ")) return {};
  try {
    vio.Write(AsBytes(Format(kPage, homeUrl_)));
  } catch (const Exception&) {  // a browser that is gone has still brought its answer
  }
  return request;
}

}  // namespace vornask
