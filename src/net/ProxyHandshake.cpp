#include "net/ProxyHandshake.h"

#include <arpa/inet.h>

#include <array>

#include "foundation/Base64.h"
#include "foundation/ByteReader.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

[[noreturn]] void Refuse(std::string_view reason) {
  throw SocketException(Format("The proxy server refused the connection: %s", reason));
}

template <std::size_t Size>
std::array<std::uint8_t, Size> Receive(const TProxyChannel& channel) {
  std::array<std::uint8_t, Size> bytes{};
  channel.ReceiveAll(bytes);
  return bytes;
}

// The bytes of a numeric address, or none for a name.
template <class Address>
TBytes ParseAddress(int family, const std::string& host) {
  Address address{};
  if (::inet_pton(family, host.c_str(), &address) != 1) return {};
  const auto* const bytes = reinterpret_cast<const std::uint8_t*>(&address);
  return {bytes, bytes + sizeof address};
}

void OpenSocks4(const TProxyChannel& channel, const TProxyOptions& proxy, const std::string& host,
                int port) {
  constexpr std::uint8_t kVersion = 4, kConnect = 1, kGranted = 90;
  const TBytes address = ParseAddress<in_addr>(AF_INET, host);
  const auto writeText = [](TByteWriter& request, std::string_view text) {
    if (text.find('\0') != std::string_view::npos) Refuse("a zero in its user or host name");
    request.WriteBytes(AsBytes(text));
    request.Write<std::uint8_t>(0);
  };

  TByteWriter request;
  request.WriteBytes(TBytes{kVersion, kConnect});
  request.Write(static_cast<std::uint16_t>(port));
  // 0.0.0.x tells the proxy that a name follows.
  request.WriteBytes(address.empty() ? TBytes{0, 0, 0, 1} : address);
  writeText(request, proxy.Username);
  if (address.empty()) writeText(request, host);
  channel.Send(request.Bytes);

  const auto reply = Receive<8>(channel);
  if (reply[1] != kGranted) Refuse(Format("SOCKS 4 answer %d", reply[1]));
}

void SignInToSocks5(const TProxyChannel& channel, const TProxyOptions& proxy) {
  TByteWriter request;
  request.Write<std::uint8_t>(1);
  for (const std::string& text : {proxy.Username, proxy.Password})
    request.WriteVector(1, [&] { request.WriteBytes(AsBytes(text)); });
  channel.Send(request.Bytes);
  if (Receive<2>(channel)[1] != 0) Refuse("wrong user name or password");
}

void SkipSocks5Address(const TProxyChannel& channel, std::uint8_t kind) {
  constexpr std::uint8_t kIPv4 = 1, kName = 3;
  const std::size_t length = kind == kIPv4 ? 4 : kind == kName ? Receive<1>(channel)[0] : 16;
  TBytes addressAndPort(length + 2);
  channel.ReceiveAll(addressAndPort);
}

void OpenSocks5(const TProxyChannel& channel, const TProxyOptions& proxy, const std::string& host,
                int port) {
  constexpr std::uint8_t kVersion = 5, kNoSignIn = 0, kPassword = 2;
  if (proxy.Username.empty())
    channel.Send(TBytes{kVersion, 1, kNoSignIn});
  else
    channel.Send(TBytes{kVersion, 2, kNoSignIn, kPassword});
  const auto [version, method] = Receive<2>(channel);
  if (version != kVersion) Refuse("it doesn't speak SOCKS 5");
  if (method == kPassword && !proxy.Username.empty())
    SignInToSocks5(channel, proxy);
  else if (method != kNoSignIn)
    Refuse("it wants another way to sign in");

  constexpr std::uint8_t kConnect = 1, kIPv4 = 1, kName = 3, kIPv6 = 4;
  TByteWriter request;
  request.WriteBytes(TBytes{kVersion, kConnect, 0});
  if (const TBytes address = ParseAddress<in_addr>(AF_INET, host); !address.empty()) {
    request.Write(kIPv4);
    request.WriteBytes(address);
  } else if (const TBytes address6 = ParseAddress<in6_addr>(AF_INET6, host); !address6.empty()) {
    request.Write(kIPv6);
    request.WriteBytes(address6);
  } else {
    request.Write(kName);
    request.WriteVector(1, [&] { request.WriteBytes(AsBytes(host)); });
  }
  request.Write(static_cast<std::uint16_t>(port));
  channel.Send(request.Bytes);

  // RFC 1928, section 6
  static constexpr std::string_view kReasons[] = {
      "",
      "general SOCKS server failure",
      "connection not allowed by ruleset",
      "Network unreachable",
      "Host unreachable",
      "Connection refused",
      "TTL expired",
      "Command not supported",
      "Address type not supported",
  };
  const auto reply = Receive<4>(channel);
  if (reply[1] != 0)
    Refuse(reply[1] < std::size(kReasons) ? kReasons[reply[1]] : "unknown SOCKS 5 answer");
  SkipSocks5Address(channel, reply[3]);
}

// The head of an HTTP answer. It comes byte by byte, since its end isn't known before.
std::string ReceiveHead(const TProxyChannel& channel) {
  constexpr std::size_t kMaxLength = 16384;
  std::string head;
  while (!head.ends_with("\r\n\r\n")) {
    if (head.size() == kMaxLength) Refuse("its answer has no end");
    head += static_cast<char>(Receive<1>(channel)[0]);
  }
  return head;
}

void OpenHttp(const TProxyChannel& channel, const TProxyOptions& proxy,
              const std::string& userAgent, const std::string& host, int port) {
  if ((host + userAgent).find_first_of("\r\n") != std::string::npos)
    Refuse("a line break in its host name or user agent");
  const bool isIPv6 = host.find(':') != std::string::npos;
  const std::string target = Format(isIPv6 ? "[%s]:%d" : "%s:%d", host, port);
  std::string request = Format("CONNECT %s HTTP/1.1\r\nHost: %s\r\n", target, target);
  if (!userAgent.empty()) request += Format("User-Agent: %s\r\n", userAgent);
  if (!proxy.Username.empty())
    request += Format("Proxy-Authorization: Basic %s\r\n",
                      TBase64::Encode(AsBytes(proxy.Username + ":" + proxy.Password)));
  channel.Send(AsBytes(request + "\r\n"));

  const std::string head = ReceiveHead(channel);
  const std::string_view line = std::string_view(head).substr(0, head.find('\r'));
  if (!line.starts_with("HTTP/1.") || line.substr(line.find(' ') + 1, 1) != "2") Refuse(line);
}

}  // namespace

void OpenThroughProxy(const TProxyChannel& channel, const TProxyOptions& proxy,
                      const std::string& userAgent, const std::string& host, int port) {
  switch (proxy.SocksVersion) {
    case TQXSocksVersion::svSocks4:
      return OpenSocks4(channel, proxy, host, port);
    case TQXSocksVersion::svSocks5:
      return OpenSocks5(channel, proxy, host, port);
    case TQXSocksVersion::svNoSocks:
      if (!proxy.SkipConnect) OpenHttp(channel, proxy, userAgent, host, port);
  }
}

}  // namespace vornask
