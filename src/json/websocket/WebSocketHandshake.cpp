/*
 * Asks a server over HTTP to change to the WebSocket protocol, and gives out the connection only
 * when the answer holds. A random key goes into the request. The answer must have the switching
 * status, name the protocol, show that the server saw the key, and choose only from what was
 * offered. These checks run in that order and throw on failure, and the connection is taken from
 * the response last.
 */
#include "json/websocket/WebSocketHandshake.h"

#include <algorithm>
#include <array>

#include "crypto/CipherFactory.h"
#include "crypto/Secret.h"
#include "foundation/Base64.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "http/VlHttpParser.h"
#include "json/websocket/WebSocketException.h"

namespace vornask {
namespace {

constexpr std::string_view kUpgrade = "Upgrade", kConnection = "Connection",
                           kAccept = "Sec-WebSocket-Accept",
                           kSubProtocol = "Sec-WebSocket-Protocol",
                           kExtensions = "Sec-WebSocket-Extensions", kProtocol = "websocket";

// 16 bytes, as the protocol wants, which make 24 characters of Base64. Each handshake needs a new
// key, or an old answer would fit it.
std::string MakeKey() {
  std::array<std::uint8_t, 16> random;
  TVlRandom::Random(random);
  return TBase64::Encode(random);
}

// RFC 6455, 1.3: shows that the server has understood this very request.
std::string GetExpectedAccept(const std::string& key) {
  const std::string text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  return TBase64::Encode(
      CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)->ComputeHash(AsBytes(text)));
}

TVlHttpWebRequest MakeRequest(const TVlWebSocketSettings& settings, const std::string& key) {
  const TVlWebSocketClientOptions& options = settings.Options;
  TVlHttpWebRequest request(settings.RequestUri);
  // A negative value becomes 0, with which the connection's waits have no end.
  request.ReadWriteTimeout = std::max(options.ReadWriteTimeout, 0);
  request.Credentials = options.Credentials;
  request.Proxy = settings.Proxy;
  request.SSLOptions = settings.SSLOptions;
  request.IPVersion = options.IPVersion;
  if (!options.Cookies.empty()) request.Cookies = TVlHttpParser::Split(options.Cookies, ';');
  request.UserAgent = options.UserAgent;
  request.Upgrade = kProtocol;
  request.Connection = kUpgrade;

  request.Headers.OnCheckNewStrValue = [](std::string_view, std::string_view) {};
  for (const auto& [name, value] : options.RequestHeaders) request.Headers.Add(name, value);
  // Leaves out what the application hasn't set, so that no header goes out empty.
  const auto add = [&](std::string_view name, const std::string& value) {
    if (!value.empty()) request.Headers.Add(name, value);
  };
  add("Origin", options.Origin);
  add("Sec-WebSocket-Key", key);
  add(kSubProtocol, options.SubProtocols);
  add("Sec-WebSocket-Version", "13");
  add(kExtensions, options.Extensions);
  return request;
}

void Check(bool isCorrect, std::string_view header) {
  if (!isCorrect) throw WebSocketException(Format("\"%s\" header field is incorrect", header));
}

// Tells a missing header from a wrong one, which Check reports.
std::string GetRequired(const TStrValueStringList& headers, std::string_view name) {
  std::string value;
  if (!headers.TryGetValue(name, value))
    throw WebSocketException(Format("\"%s\" header field is not found", name));
  return value;
}

// What all lines of that name say together, each of them something that was offered.
std::string GetChosen(const TStrValueStringList& headers, std::string_view name,
                      const std::string& offered) {
  std::string chosen;
  for (const auto& [itemName, value] : headers) {
    if (!SameTextAscii(itemName, name)) continue;
    // Here the server's value is looked for in our offer. For the Connection header it is the
    // other way round: our word is looked for in the server's list.
    Check(TVlHttpParser::CommaListContains(value, offered), name);
    // Lines with "a" and "b" give "a, b". Without such a line the result is empty, which is no
    // error: the server may choose nothing.
    chosen += (chosen.empty() ? "" : ", ") + value;
  }
  return chosen;
}

}  // namespace

TWebSocketUpgrade OpenWebSocket(const TVlWebSocketSettings& settings, TVlCancellationToken* token) {
  // Kept until the answer is there, since the expected accept value is made from it.
  const std::string key = MakeKey();
  const auto response = MakeRequest(settings, key).GetResponse(token);
  if (response->GetStatusCode() != TVlHttpStatusCode::scSwitchingProtocols)
    throw WebSocketException("WebSocket protocol is not used by the server");
  const TStrValueStringList& headers = response->Headers;
  // The protocol's name may come in any case, while the accept value below must match exactly, as
  // case counts in Base64.
  Check(SameTextAscii(GetRequired(headers, kUpgrade), kProtocol), kUpgrade);
  Check(TVlHttpParser::CommaListContains(kUpgrade, GetRequired(headers, kConnection)), kConnection);
  Check(GetRequired(headers, kAccept) == GetExpectedAccept(key), kAccept);
  std::string extensions = GetChosen(headers, kExtensions, settings.Options.Extensions);
  std::string subProtocol = GetChosen(headers, kSubProtocol, settings.Options.SubProtocols);
  // GetChosen joins lines with a comma, so this finds two choices on separate lines as well as on
  // one.
  Check(subProtocol.find(',') == subProtocol.npos, kSubProtocol);  // there is only one
  // Taken only now: when a check throws, the connection is still the response's. `headers` refers
  // to the response, which lives until the result is built.
  return {response->TakeConnection(), std::move(subProtocol), std::move(extensions), headers};
}

}  // namespace vornask
