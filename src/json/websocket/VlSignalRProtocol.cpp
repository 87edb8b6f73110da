/*
 * Turns hub messages into JSON text and reads them back from the input. WriteMessage builds one
 * JSON object in memory through WriteMessageObject, then copies it to the output with a record
 * separator behind it; GetMessageBytes goes the same way into a byte array. TryParseMessage takes
 * one text off the input and leaves its reading to ReadHubMessage, which gets the binder.
 */
#include "json/websocket/VlSignalRProtocol.h"

#include <algorithm>
#include <iterator>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/StreamUtils.h"
#include "json/JSONTextWriter.h"
#include "json/websocket/HubMessageReader.h"
#include "json/websocket/SignalRConsts.h"

namespace vornask {
namespace {

// In the order of THubMessageType
constexpr std::string_view kClassNames[] = {
    "TVlInvocationMessage",
    "TVlStreamItemMessage",
    "TVlCompletionMessage",
    "TVlStreamInvocationMessage",
    "TVlCancelInvocationMessage",
    "TVlPingMessage",
    "TVlCloseMessage",
};

// An empty text leaves out the name as well, so the member is missing rather than an empty string.
void WriteText(TJSONTextWriter& json, std::string_view name, const std::string& text) {
  if (text.empty()) return;
  json.WriteName(name);
  json.WriteString(text);
}

void WriteHeaders(TJSONTextWriter& json, const TStrValueStringList& headers) {
  if (headers.GetCount() == 0) return;
  json.WriteName("headers");
  json.WriteObjectBegin();
  for (const auto& [name, value] : headers) {
    json.WriteName(name);
    json.WriteString(value);
  }
  json.WriteObjectEnd();
}

// The arguments are written even when there are none, as an empty array. ArgumentsAsArray makes
// them all one argument: 1 and 2 give [[1,2]] instead of [1,2].
void WriteMethodInvocation(TJSONTextWriter& json, const TVlHubMethodInvocationMessage& message) {
  WriteText(json, "target", message.Target);
  json.WriteName("arguments");
  json.WriteArrayBegin();
  if (message.ArgumentsAsArray) json.WriteArrayBegin();
  for (const TVariant& argument : message.Arguments) WriteVariant(json, argument);
  if (message.ArgumentsAsArray) json.WriteArrayEnd();
  json.WriteArrayEnd();
  if (message.StreamIds.empty()) return;
  json.WriteName("streamIds");
  json.WriteArrayBegin();
  for (const std::string& id : message.StreamIds) json.WriteString(id);
  json.WriteArrayEnd();
}

void WriteMessageObject(TJSONTextWriter& json, const TVlHubMessage& message) {
  const auto found =
      std::find(std::begin(kClassNames), std::end(kClassNames), message.GetClassName());
  if (found == std::end(kClassNames))
    throw InvalidOperationException(Format(sUnsupportedMessageType, message.GetClassName()));
  json.WriteObjectBegin();
  json.WriteName("type");
  // The place in kClassNames gives the number, counted from 1: TVlCompletionMessage stands at
  // index 2 and is sent as type 3. Reordering the table would change what is sent.
  json.WriteInt32(static_cast<std::int32_t>(found - std::begin(kClassNames)) + 1);
  if (const auto* const invocation = dynamic_cast<const TVlHubInvocationMessage*>(&message)) {
    WriteHeaders(json, invocation->Headers);
    WriteText(json, "invocationId", invocation->InvocationId);
  }
  // Separate from the test above, so that a message can have headers and an id as well as one of
  // these bodies.
  if (const auto* const call = dynamic_cast<const TVlHubMethodInvocationMessage*>(&message)) {
    WriteMethodInvocation(json, *call);
  } else if (const auto* const item = dynamic_cast<const TVlStreamItemMessage*>(&message)) {
    json.WriteName("item");
    WriteVariant(json, item->Item);
  } else if (const auto* const completion = dynamic_cast<const TVlCompletionMessage*>(&message)) {
    WriteText(json, "error", completion->Error);
    // An error wins over a result. HasResult decides, not the value itself, so an empty result can
    // still be sent.
    if (completion->Error.empty() && completion->HasResult) {
      json.WriteName("result");
      WriteVariant(json, completion->Result);
    }
  } else if (const auto* const close = dynamic_cast<const TVlCloseMessage*>(&message)) {
    WriteText(json, "error", close->Error);
  }
  json.WriteObjectEnd();
}

}  // namespace

std::unique_ptr<TVlHubMessage> TVlJsonHubProtocol::TryParseMessage(TVlReadOnlySequence& input,
                                                                   IVlInvocationBinder& binder) {
  std::string text;
  if (!TVlTextMessageParser::TryTakeText(input, text)) return nullptr;
  return ReadHubMessage(text, binder);
}

void TVlJsonHubProtocol::WriteMessage(const TVlHubMessage& message, TStream& output) {
  // The whole text exists before the output is touched, so a message of an unsupported class
  // throws without leaving half a record there.
  TJSONTextWriter json;
  WriteMessageObject(json, message);
  output.WriteBuffer(AsBytes(json.GetAsString()));
  TVlTextMessageFormatter::WriteRecordSeparator(output);
}

TBytes TVlJsonHubProtocol::GetMessageBytes(const TVlHubMessage& message) {
  return WriteToBytes([&](TStream& output) { WriteMessage(message, output); });
}

}  // namespace vornask
