// The frames in which a WebSocket client and its server talk (RFC 6455, 5).
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "foundation/Bytes.h"

namespace vornask {

enum class TVlWebSocketFrameType : std::uint8_t {
  ftContinue,
  ftText,
  ftBinary,
  ftClose,
  ftPing,
  ftPong
};

constexpr std::size_t kMaxControlPayload = 125;

// Writes one frame to the server into `frame`, in place of what it holds.
void BuildFrame(TBytes& frame, TByteView payload, TVlWebSocketFrameType type, bool isFinal);

struct TWebSocketFrame {
  TVlWebSocketFrameType Type = TVlWebSocketFrameType::ftBinary;  // of a continuation: the message's
  bool IsFinal = false;
  TBytes Payload;
};

// Whether bytes are UTF-8, however they are cut into pieces.
class TUtf8Check {
 public:
  bool Add(TByteView piece);  // false: they aren't, whatever follows
  bool IsComplete() const { return left_ == 0; }

 private:
  int left_ = 0;                                 // bytes of the current character
  std::uint8_t lowest_ = 0x80, highest_ = 0xBF;  // for the next one of them
};

// Finds the frames of a server in its bytes, as they come, and refuses what breaks the protocol
// with a WebSocketException. It takes memory only for what has arrived.
class TWebSocketFrameReader {
 public:
  explicit TWebSocketFrameReader(std::size_t maxPayload) : maxPayload_(maxPayload) {}

  // Takes bytes off the front of the data until they complete a frame. False: there are too few.
  bool Read(TByteView& data, TWebSocketFrame& frame);

 private:
  std::size_t GetHeadSize() const;  // as far as the head tells
  void ReadHead();
  void CheckOrder(TVlWebSocketFrameType type, bool hasExtension);
  void CheckText();

  const std::size_t maxPayload_;
  std::array<std::uint8_t, 10> head_{};
  std::size_t headSize_ = 0;
  std::size_t left_ = 0;  // of the payload
  TWebSocketFrame frame_;
  std::optional<TVlWebSocketFrameType> message_;  // the one that goes on after other frames
  std::optional<TUtf8Check> text_;                // of that message
};

}  // namespace vornask
