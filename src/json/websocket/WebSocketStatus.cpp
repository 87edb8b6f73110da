#include "json/websocket/WebSocketStatus.h"

#include "foundation/Encoding.h"

namespace vornask {

using enum TVlWebSocketState;

void TWebSocketStatus::CloseFrameSent() {
  if (State == sOpen)
    State = sCloseSent;
  else if (State == sCloseReceived)
    State = sClosed;
}

void TWebSocketStatus::CloseFrameReceived(TByteView payload) {
  const bool hasCode = payload.size() >= 2;
  CloseCode = hasCode ? payload[0] << 8 | payload[1] : kEmptyCloseCode;
  CloseDescription = hasCode ? Encoding::UTF8().GetString(payload.subspan(2)) : std::string();
  if (State != sClosed) State = State == sCloseSent ? sClosed : sCloseReceived;
}

void TWebSocketStatus::TransportClosed() {
  const bool isOrderly = State == sCloseReceived || State == sClosed;
  if (!isOrderly) CloseCode = kAbnormalCloseCode;
  State = isOrderly ? sClosed : sAborted;
}

}  // namespace vornask
