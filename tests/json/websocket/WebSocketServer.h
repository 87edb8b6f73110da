// A WebSocket server on the loopback interface that says what a test wants, right or wrong.
#pragma once

#include <condition_variable>
#include <functional>
#include <string>

#include "../../http/HttpServer.h"
#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "json/websocket/VlWebSocketClient.h"

namespace vornask {

// A frame as a server sends it, with any first byte.
inline std::string ServerFrame(int head, const std::string& payload) {
  std::string frame(1, static_cast<char>(head));
  const std::size_t size = payload.size();
  const int lengthBytes = size < 126 ? 0 : size < 65536 ? 2 : 8;
  frame += static_cast<char>(lengthBytes == 0 ? size : lengthBytes == 2 ? 126 : 127);
  for (int i = lengthBytes; i-- > 0;) frame += static_cast<char>(size >> (8 * i));
  return frame + payload;
}

inline std::string ClosePayload(int code, const std::string& reason = {}) {
  return std::string{static_cast<char>(code >> 8), static_cast<char>(code)} + reason;
}

struct TClientFrame {
  int Head = 0;    // 0 once the client has gone
  int Length = 0;  // as the second byte has it
  std::string Payload;
};

inline TClientFrame ReadFrame(TQXVio& vio) {
  const std::string start = Receive(vio, 2);
  if (start.size() < 2) return {};
  TClientFrame frame{static_cast<unsigned char>(start[0]), start[1] & 0x7F, {}};
  EXPECT_NE(start[1] & 0x80, 0) << "the frame isn't masked";
  std::size_t size = static_cast<std::size_t>(frame.Length);
  if (frame.Length > 125) {
    size = 0;
    for (const char byte : Receive(vio, frame.Length == 126 ? 2 : 8))
      size = size << 8 | static_cast<unsigned char>(byte);
  }
  const std::string mask = Receive(vio, 4);
  frame.Payload = Receive(vio, size);
  for (std::size_t i = 0; i < frame.Payload.size(); ++i) frame.Payload[i] ^= mask[i % 4];
  return frame;
}

class TWebSocketServer {
 public:
  // What it does once a connection is open; then the connection ends.
  using TTalk = std::function<void(TQXVio&)>;

  // `early` is sent together with the opening answer.
  explicit TWebSocketServer(TTalk talk, std::string early = {})
      : talk_(std::move(talk)),
        http_([early](const std::string& request) { return Accept(request) + early; }) {
    SetTalk();
  }
  TWebSocketServer(TTalk talk, std::string early, std::chrono::sys_seconds now)
      : talk_(std::move(talk)),
        http_([early](const std::string& request) { return Accept(request) + early; }, now) {
    SetTalk();
  }

  std::string GetUrl() const { return Format("%s://localhost:%d/", scheme_, http_.GetPort()); }
  THttpServer& GetHttp() { return http_; }
  // Whether so many connections have come to their end.
  bool WaitForTalks(int count) {
    std::unique_lock guard(lock_);
    return changed_.wait_for(guard, std::chrono::seconds(20), [&] { return talks_ >= count; });
  }

  static std::string Accept(const std::string& request) {
    const std::string name = "Sec-WebSocket-Key: ";
    const std::string key = request.substr(request.find(name) + name.size(), 24);
    const auto hash = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)
                          ->ComputeHash(AsBytes(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"));
    return "HTTP/1.1 101 Switching Protocols\r\nUpgrade: WebSocket\r\n"
           "Connection: keep-alive, upgrade\r\nSec-WebSocket-Accept: " +
           TBase64::Encode(hash) + "\r\n\r\n";
  }

 private:
  void SetTalk() {
    scheme_ = http_.GetUrl().starts_with("https") ? "wss" : "ws";
    http_.OnUpgrade = [this](TQXVio& vio) {
      try {
        talk_(vio);
      } catch (const std::exception&) {  // the client went first
      }
      const std::lock_guard guard(lock_);
      ++talks_;
      changed_.notify_all();
    };
  }

  std::string scheme_;
  std::mutex lock_;
  std::condition_variable changed_;
  int talks_ = 0;
  TTalk talk_;
  THttpServer http_;
};

// What a client gets next, as text.
inline std::string NextMessage(TVlWebSocketClient& client) {
  TVlWebSocketMessageType type;
  const TBytes message = client.ReceiveMessage(type, std::chrono::seconds(20));
  return {message.begin(), message.end()};
}

}  // namespace vornask
