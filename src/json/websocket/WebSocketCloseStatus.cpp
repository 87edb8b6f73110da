/*
 * Turns close codes into statuses and back through one table, and builds what a close frame
 * carries: two bytes of code, then the text.
 */
#include "json/websocket/WebSocketCloseStatus.h"

#include <algorithm>
#include <iterator>

#include "foundation/ByteReader.h"
#include "foundation/Text.h"
#include "json/websocket/WebSocketFrame.h"

namespace vornask {
namespace {

// The position of a code is the value of its status in the enum, so the two must change together.
constexpr int kCloseCodes[] = {
    1000, 1001, 1002, 1003, kEmptyCloseCode, kAbnormalCloseCode, 1007, 1008, 1009, 1010, 1011, 1015,
};

// RFC 6455, 7.4: others are reserved, or "MUST NOT be set as a status code in a Close control
// frame".
bool MayBeSent(int code) {
  return (code >= 1000 && code <= 1003) || (code >= 1007 && code <= 1014) ||
         (code >= 3000 && code <= 4999);
}

}  // namespace

TVlWebSocketCloseStatus CloseStatusFromCode(int code) {
  // 1002 stands third and gives 2, csProtocolError. A code that isn't there gives the table's
  // length, 12, which is csUnknown.
  const auto found = std::find(std::begin(kCloseCodes), std::end(kCloseCodes), code);
  return static_cast<TVlWebSocketCloseStatus>(found - std::begin(kCloseCodes));
}

int GetCloseCode(TVlWebSocketCloseStatus status) {
  return status < TVlWebSocketCloseStatus::csUnknown ? kCloseCodes[static_cast<int>(status)]
                                                     : kCloseCodes[0];
}

TBytes MakeClosePayload(int code, std::string_view description) {
  if (code == kEmptyCloseCode) return {};
  // 1006 and 1015, for instance, go out as 1002.
  if (!MayBeSent(code)) code = GetCloseCode(TVlWebSocketCloseStatus::csProtocolError);
  if (constexpr std::size_t kLongest = kMaxControlPayload - 2; description.size() > kLongest) {
    description = description.substr(0, kLongest);
    // The cut at 123 bytes may fall inside a character, and the text must stay UTF-8.
    description.remove_suffix(Utf8IncompleteTailLength(description));
  }
  TByteWriter writer;
  writer.Write(static_cast<std::uint16_t>(code));
  writer.WriteBytes(AsBytes(description));
  return std::move(writer.Bytes);
}

}  // namespace vornask
