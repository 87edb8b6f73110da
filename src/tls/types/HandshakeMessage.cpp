/*
 * Frames handshake messages in both directions. A message to be written collects its body in
 * Writer, and GetBytes completes the header; TryRead splits a received one off the input and sets
 * Reader on its body.
 */
#include "tls/types/HandshakeMessage.h"

#include <algorithm>

namespace vornask {
namespace {

constexpr std::size_t kHeaderSize = 4;

}  // namespace

void RaiseInvalidMessage() {
  SendAlert(TVlAlertDescription::adDecodeError, TVlErrorCode::seInvalidMessage);
}

THandshakeMessage::THandshakeMessage(TVlHandshakeType type)
    : HandshakeType(type), Reader({}, RaiseInvalidMessage) {
  // Leaves room for the header, so that the body is appended behind it and needn't be moved later.
  Writer.Bytes.resize(kHeaderSize);
}

THandshakeMessage::THandshakeMessage(TVlHandshakeType type, TByteView message)
    : HandshakeType(type),
      Reader(message.subspan(kHeaderSize), RaiseInvalidMessage),
      received_(message) {}

std::optional<THandshakeMessage> THandshakeMessage::TryRead(TByteView bytes) {
  if (bytes.size() < kHeaderSize) return std::nullopt;
  TByteReader header(bytes, RaiseInvalidMessage);
  const auto type = TVlLayersHelper::HandshakeTypeFromCode(header.Read<std::uint8_t>());
  const auto length = header.Read<std::uint32_t, 3>();
  // With a length of 10 and 13 bytes at hand, only 9 follow the header, so the message isn't
  // complete yet.
  if (header.Rest().size() < length) return std::nullopt;
  return THandshakeMessage(type, bytes.first(kHeaderSize + length));
}

TByteView THandshakeMessage::GetBytes() {
  if (!received_.empty()) return received_;
  TByteWriter header;
  header.Write(WireCode(HandshakeType));
  const std::size_t length = Writer.Bytes.size() - kHeaderSize;
  // Three bytes hold at most 16777215.
  if (length >= 1 << 24) throw ERangeError("A handshake message is too long");
  header.Write<std::uint32_t, 3>(static_cast<std::uint32_t>(length));
  std::copy(header.Bytes.begin(), header.Bytes.end(), Writer.Bytes.begin());
  return Writer.Bytes;
}

}  // namespace vornask
