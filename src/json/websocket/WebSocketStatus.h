// Where a WebSocket connection stands between the two farewells that end it in good order.
#pragma once

#include <cstdint>
#include <string>

#include "json/websocket/WebSocketCloseStatus.h"

namespace vornask {

enum class TVlWebSocketState : std::uint8_t {
  sConnecting,
  sOpen,
  sCloseSent,
  sCloseReceived,
  sClosed,
  sAborted
};

struct TWebSocketStatus {
  TVlWebSocketState State = TVlWebSocketState::sClosed;
  int CloseCode = 0;                  // of the last farewell; 0: none
  std::string CloseDescription = {};  // likewise

  bool IsInactive() const {
    return State == TVlWebSocketState::sClosed || State == TVlWebSocketState::sAborted;
  }
  bool MaySend() const {
    return State == TVlWebSocketState::sOpen || State == TVlWebSocketState::sCloseReceived;
  }
  // What has happened
  void CloseFrameSent();
  void CloseFrameReceived(TByteView payload);
  void TransportClosed();
};

}  // namespace vornask
