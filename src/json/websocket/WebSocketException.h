// What goes wrong with WebSocket connections, and the texts for it that stand in several places.
#pragma once

#include <string_view>

#include "foundation/Exceptions.h"
#include "json/websocket/WebSocketCloseStatus.h"

namespace vornask {

constexpr std::string_view sClientClosed = "The operation is not allowed when the client is closed";
constexpr std::string_view sServerNotResponded = "Timeout expired, server has not responded";
constexpr std::string_view sInvalidInputArgument = "Invalid input argument: %s";

class WebSocketException : public Exception {
 public:
  explicit WebSocketException(
      std::string_view message,
      TVlWebSocketCloseStatus closeStatus = TVlWebSocketCloseStatus::csAbnormalClosure)
      : Exception(message), CloseStatus(closeStatus) {}

  TVlWebSocketCloseStatus CloseStatus;  // what the server is told if this ends the connection
};

}  // namespace vornask
