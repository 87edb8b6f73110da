// One handshake message: a type, a length of three bytes and a body. It is either being written, or
// was received and is read; then it refers to the received bytes, which must outlive it.
#pragma once

#include <optional>

#include "foundation/ByteReader.h"
#include "foundation/Bytes.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

// What a peer sent ends early or has bytes left over: decode_error.
[[noreturn]] void RaiseInvalidMessage();

class THandshakeMessage {
 public:
  explicit THandshakeMessage(TVlHandshakeType type);  // to be written
  // The message at the start of the bytes; nothing while a part of it is missing.
  static std::optional<THandshakeMessage> TryRead(TByteView bytes);

  TVlHandshakeType HandshakeType;  // htNothing for a code that no message has
  TByteWriter Writer;              // appends to the body
  TByteReader Reader;              // the rest of the body

  // With its header, as it goes on the wire and into the transcript. Throws ERangeError when the
  // body is too long for it.
  TByteView GetBytes();

 private:
  THandshakeMessage(TVlHandshakeType type, TByteView message);

  TByteView received_;
};

}  // namespace vornask
