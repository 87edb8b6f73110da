/*
 * Builds the frames that a client sends and takes a server's bytes apart. The reader can stop
 * after each byte: it fills the head, which may grow from 2 bytes to 4 or 10, checks it as soon as
 * it is whole, collects the payload, and checks text when a frame is complete. Bytes behind that
 * frame stay in the caller's view for the next call. The type of an open message and the state of
 * its UTF-8 check outlive a frame, and control frames in between leave both alone.
 */
#include "json/websocket/WebSocketFrame.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "crypto/Secret.h"
#include "foundation/ByteReader.h"
#include "json/websocket/WebSocketException.h"

namespace vornask {
namespace {

using enum TVlWebSocketFrameType;
using enum TVlWebSocketCloseStatus;

// In the order of TVlWebSocketFrameType, whose values are the positions here. Opcodes that aren't
// listed, such as 3 or 11, are refused.
constexpr std::uint8_t kOpcodes[] = {0, 1, 2, 8, 9, 10};
constexpr std::uint8_t kFinalBit = 0x80, kExtensionBits = 0x70, kMaskBit = 0x80;
constexpr std::uint8_t kShortLength = 126, kLongLength = 127;  // where the length follows
constexpr std::size_t kFirstReserve = 65536;

[[noreturn]] void RaiseInvalidType() {
  throw WebSocketException("Protocol error: frame type is invalid", csProtocolError);
}

TVlWebSocketFrameType FrameTypeFromOpcode(int opcode) {
  const auto found = std::find(std::begin(kOpcodes), std::end(kOpcodes), opcode);
  if (found == std::end(kOpcodes)) RaiseInvalidType();
  return static_cast<TVlWebSocketFrameType>(found - std::begin(kOpcodes));
}

// Relies on the enum having its control types last.
bool IsControl(TVlWebSocketFrameType type) { return type >= ftClose; }

}  // namespace

// The payload must not lie in `frame`, whose memory is emptied and used again before the payload
// is read.
void BuildFrame(TBytes& frame, TByteView payload, TVlWebSocketFrameType type, bool isFinal) {
  TByteWriter writer;
  writer.Bytes = std::move(frame);
  writer.Bytes.clear();
  writer.Write<std::uint8_t>((isFinal ? kFinalBit : 0) | kOpcodes[static_cast<int>(type)]);
  // 125 bytes fit into the second byte itself, 0xFD with the mask bit. 300 bytes make it 0xFE,
  // with the length in two more bytes; from 65536 on it is 0xFF, with eight.
  if (payload.size() < kShortLength) {
    writer.Write(static_cast<std::uint8_t>(kMaskBit | payload.size()));
  } else if (payload.size() <= std::numeric_limits<std::uint16_t>::max()) {
    writer.Write<std::uint8_t>(kMaskBit | kShortLength);
    writer.Write(static_cast<std::uint16_t>(payload.size()));
  } else {
    writer.Write<std::uint8_t>(kMaskBit | kLongLength);
    writer.Write(static_cast<std::uint64_t>(payload.size()));
  }
  // The protocol wants a new, unpredictable mask for each frame from a client. The server undoes
  // it with the same XOR.
  std::array<std::uint8_t, 4> mask;
  TVlRandom::Random(mask);
  writer.WriteBytes(mask);
  frame = std::move(writer.Bytes);
  const std::size_t start = frame.size();
  frame.resize(start + payload.size());
  std::uint8_t* const target = frame.data() + start;
  for (std::size_t i = 0; i < payload.size(); ++i) target[i] = payload[i] ^ mask[i % mask.size()];
}

// RFC 3629, 4
bool TUtf8Check::Add(TByteView piece) {
  for (const std::uint8_t byte : piece) {
    if (left_ > 0) {
      // Only the second byte of a character can have a narrower range, so the full one is restored
      // after it. What is left over waits for the next piece: E2 82 leaves one byte to come, and
      // AC at the start of the next piece completes it.
      if (byte < lowest_ || byte > highest_) return false;
      lowest_ = 0x80;
      highest_ = 0xBF;
      --left_;
    } else if (byte >= 0x80) {
      // C0 and C1 could only begin overlong forms, and F5 and above would exceed U+10FFFF.
      if (byte < 0xC2 || byte > 0xF4) return false;
      left_ = byte < 0xE0 ? 1 : byte < 0xF0 ? 2 : 3;
      // E0 and F0 exclude overlong forms, ED the surrogates, and F4 what lies above U+10FFFF.
      if (byte == 0xE0) lowest_ = 0xA0;
      if (byte == 0xED) highest_ = 0x9F;
      if (byte == 0xF0) lowest_ = 0x90;
      if (byte == 0xF4) highest_ = 0x8F;
    }
  }
  return true;
}

std::size_t TWebSocketFrameReader::GetHeadSize() const {
  // The length isn't known before the second byte, so the answer may grow while the head is being
  // filled. No room is counted for a mask, since ReadHead refuses masked frames.
  if (headSize_ < 2) return 2;
  const int length = head_[1] & ~kMaskBit;
  return length == kLongLength ? 10 : length == kShortLength ? 4 : 2;
}

bool TWebSocketFrameReader::Read(TByteView& data, TWebSocketFrame& frame) {
  while (headSize_ < GetHeadSize()) {
    if (data.empty()) return false;
    head_[headSize_++] = data.front();
    data = data.subspan(1);
    // Asked again because the byte just taken may have made the head longer. ReadHead thus runs
    // once for each frame, on a whole head.
    if (headSize_ == GetHeadSize()) ReadHead();
  }
  // With an empty payload this takes nothing, and the frame is complete without further data.
  const TByteView part = data.first(std::min(left_, data.size()));
  TBytes& payload = frame_.Payload;
  // Doubles at least, but stops at the frame's length: with 65536 bytes held, 100000 left and
  // 20000 arriving, it reserves 151072.
  if (payload.capacity() - payload.size() < part.size())  // it grows to its length and no further
    payload.reserve(payload.size() + std::min(left_, payload.size() + part.size()));
  payload.insert(payload.end(), part.begin(), part.end());
  data = data.subspan(part.size());
  left_ -= part.size();
  if (left_ > 0) return false;
  CheckText();
  frame = std::exchange(frame_, {});
  headSize_ = 0;
  return true;
}

void TWebSocketFrameReader::ReadHead() {
  const TVlWebSocketFrameType type = FrameTypeFromOpcode(head_[0] & 0x0F);
  frame_.IsFinal = (head_[0] & kFinalBit) != 0;
  if ((head_[1] & kMaskBit) != 0)
    throw WebSocketException("The client detects a masked frame from the server", csProtocolError);
  std::uint64_t length = head_[1];
  if (headSize_ > 2) {
    length = 0;
    for (std::size_t i = 2; i < headSize_; ++i) length = length << 8 | head_[i];
  }
  // RFC 6455, 5.5: "All control frames MUST have a payload length of 125 bytes or less and MUST NOT
  // be fragmented."
  if (length > maxPayload_ || (IsControl(type) && (length > kMaxControlPayload || !frame_.IsFinal)))
    throw WebSocketException("Protocol error: message length is invalid",
                             length > maxPayload_ ? csMessageTooBig : csProtocolError);
  // Set before CheckOrder, which replaces it for a continuation. The length has passed the limit
  // by now, so the cast below loses nothing.
  frame_.Type = type;
  if (!IsControl(type)) CheckOrder(type, (head_[0] & kExtensionBits) != 0);
  left_ = static_cast<std::size_t>(length);
  // A length is only a promise until the bytes arrive, so at most 65536 are reserved for it.
  frame_.Payload.reserve(std::min(left_, kFirstReserve));
}

void TWebSocketFrameReader::CheckOrder(TVlWebSocketFrameType type, bool hasExtension) {
  // A continuation needs an open message, and a new message needs that there is none. Text that
  // isn't final, a ping and a final continuation are in order: the ping never gets here, and the
  // continuation comes out as ftText.
  if ((type == ftContinue) != message_.has_value()) RaiseInvalidType();
  if (type == ftContinue) {
    frame_.Type = *message_;
  } else {
    message_ = type;
    text_.reset();
    // What an extension has changed, perhaps compressed, is no text yet.
    if (type == ftText && !hasExtension) text_.emplace();
  }
  // text_ stays, because CheckText still needs it for this last frame; the next message replaces
  // it.
  if (frame_.IsFinal) message_.reset();
}

void TWebSocketFrameReader::CheckText() {
  if (IsControl(frame_.Type) || !text_) return;
  // A character may be cut between two frames, but not at the end of the message.
  if (!text_->Add(frame_.Payload) || (frame_.IsFinal && !text_->IsComplete()))
    throw WebSocketException("Protocol error: message is corrupt", csInvalidPayloadData);
}

}  // namespace vornask
