// The records of a hub connection: JSON objects, each ended by the byte 0x1E, and the handshake
// that comes before all others.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/OperationExceptions.h"
#include "json/JSONTextReader.h"
#include "json/websocket/VlSignalRMessages.h"
#include "tls/buffers/VlPipe.h"

namespace vornask {

struct TVlTextMessageParser {
  // Takes the first record off the buffer. False: it isn't complete yet.
  static bool TryParseMessage(TVlReadOnlySequence& buffer, TVlReadOnlySequence& payload);
  static bool TryTakeText(TVlReadOnlySequence& buffer, std::string& text);  // likewise
};

struct TVlTextMessageFormatter {
  static void WriteRecordSeparator(TVlPipeWriter& writer);
  static void WriteRecordSeparator(TStream& stream);
};

// Reading throws InvalidDataException for what is no such message.
struct TVlHandshakeProtocol {
  // Their user flushes the pipe.
  static void WriteRequestMessage(const TVlHandshakeRequestMessage& message, TVlPipeWriter& writer);
  static void WriteResponseMessage(const TVlHandshakeResponseMessage& message,
                                   TVlPipeWriter& writer);
  // Null when no complete record is there.
  static std::unique_ptr<TVlHandshakeRequestMessage> TryParseRequestMessage(
      TVlReadOnlySequence& buffer);
  static std::unique_ptr<TVlHandshakeResponseMessage> TryParseResponseMessage(
      TVlReadOnlySequence& buffer);
};

// The members of an object, whatever their order. InvalidDataException for values of other kinds.
struct TJsonUtils {
  using TOnMember =
      std::function<void(TJSONTextReader& reader, const std::string& name, TJSONTag tag)>;
  // Gets the error and the kind of the token that nobody expected, and throws.
  using TOnMalformed = std::function<void(const JSONException& error, std::string_view token)>;

  static std::string GetTokenName(TJSONTag tag) { return std::string(TagInfo(tag).Name); }
  static TJSONTag CheckRead(TJSONTextReader& reader);  // the next tag, of which there must be one
  static void ReadObject(std::string_view text, const TOnMember& onMember,
                         const TOnMalformed& onMalformed);
  static void CheckTag(TJSONTag tag, TJSONTag expected, std::string_view name);
  static std::int32_t ReadAsInt32(TJSONTextReader& reader, TJSONTag tag, std::string_view name);
  static std::string ReadAsString(TJSONTextReader& reader, TJSONTag tag, std::string_view name);
};

}  // namespace vornask
