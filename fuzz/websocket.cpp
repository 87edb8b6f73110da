// Reads the input as frames of a WebSocket server if it begins with a zero, else as a message of a
// hub. Frames must be the same however the bytes are cut, and a message that was understood must
// come out the same when it is written and read once more.
#include <cstdlib>

#include "foundation/OperationExceptions.h"
#include "json/websocket/HubMessageReader.h"
#include "json/websocket/WebSocketException.h"
#include "json/websocket/WebSocketFrame.h"

using namespace vornask;

namespace {

// Takes every value for a text.
class TBinder : public IVlInvocationBinder {
 public:
  bool ResolveArgumentTypes(const std::string& target, TExtTypeInfoArray& types,
                            bool& asArray) override {
    types.assign(target.size(), {TVarType::varString});
    asArray = target == "a";
    return true;
  }
  TExtTypeInfo ResolveResultType(const std::string&) override { return {TVarType::varString}; }
  TExtTypeInfo ResolveItemType(const std::string&) override { return {TVarType::varString}; }
};

std::string ReadFrames(TByteView input, std::size_t pieceSize) {
  TWebSocketFrameReader reader(1000);
  std::string result;
  try {
    while (!input.empty()) {
      TByteView piece = input.first(std::min(pieceSize, input.size()));
      input = input.subspan(piece.size());
      for (TWebSocketFrame frame; reader.Read(piece, frame);)
        result += std::to_string(static_cast<int>(frame.Type)) + (frame.IsFinal ? '!' : '.') +
                  std::string(frame.Payload.begin(), frame.Payload.end());
    }
  } catch (const WebSocketException& error) {
    result += error.what();
  }
  return result;
}

std::string Rewrite(std::string_view text) {
  TBinder binder;
  const auto message = ReadHubMessage(text, binder);
  if (!message) return {};
  const TBytes bytes = TVlJsonHubProtocol().GetMessageBytes(*message);
  return {bytes.begin(), bytes.end() - 1};
}

void ReadMessage(std::string_view input) {
  std::string text;
  try {
    text = Rewrite(input);
  } catch (const Exception&) {  // malformed, or a call that doesn't fit
  }
  if (!text.empty() && Rewrite(text) != text) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  if (data[0] != 0)
    ReadMessage({reinterpret_cast<const char*>(data), size});
  else if (ReadFrames({data + 1, size - 1}, size) != ReadFrames({data + 1, size - 1}, 1))
    std::abort();
  return 0;
}
