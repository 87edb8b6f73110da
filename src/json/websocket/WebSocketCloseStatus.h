// Why WebSocket connections end, as the two sides tell each other.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

enum class TVlWebSocketCloseStatus : std::uint8_t {
  csNormalClosure,
  csEndpointUnavailable,
  csProtocolError,
  csUnsupportedData,
  csEmpty,            // the other side gave no reason
  csAbnormalClosure,  // it gave no notice at all
  csInvalidPayloadData,
  csPolicyViolation,
  csMessageTooBig,
  csMandatoryExtension,
  csInternalServerError,
  csTLSHandshakeError,
  csUnknown,  // a code of the application's own
};

constexpr int kEmptyCloseCode = 1005;
constexpr int kAbnormalCloseCode = 1006;

TVlWebSocketCloseStatus CloseStatusFromCode(int code);
int GetCloseCode(TVlWebSocketCloseStatus status);  // that of a normal closure for csUnknown

// What a close frame says. A code that only stands for what a side has seen is never sent, and the
// description is cut to what a frame holds.
TBytes MakeClosePayload(int code, std::string_view description);

}  // namespace vornask
