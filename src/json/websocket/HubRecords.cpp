/*
 * Cuts the bytes of a connection into records, and reads and writes the two handshake messages.
 * Going out, an object is built as text and its bytes are followed by the separator. Coming in, a
 * record is taken off the buffer up to the separator, decoded, and walked by ReadObject, which
 * hands its members one by one to a callback. The typed reads check the tag before they fetch the
 * value.
 */
#include "json/websocket/HubRecords.h"

#include <array>

#include "foundation/Encoding.h"
#include "foundation/Format.h"
#include "foundation/Numbers.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONTextWriter.h"
#include "json/websocket/SignalRConsts.h"

namespace vornask {
namespace {

// JSON demands that control characters in strings be escaped, and UTF-8 uses no byte below 0x80
// inside a longer character, so the first 0x1E is the end of the record.
constexpr std::uint8_t kRecordSeparator = 0x1E;

// Serves an error message: a new reader starts on the given text as if it were a document. A JSON
// error here must not displace the one being reported, hence the name of jtNone.
std::string_view GetTokenAt(std::string_view text) {
  try {
    return TagInfo(TJSONTextReader(text).ReadTag()).Name;
  } catch (const JSONException&) {
    return TagInfo(TJSONTag::jtNone).Name;
  }
}

void WriteRecord(const TJSONTextWriter& json, TVlPipeWriter& writer) {
  TVlPipeWriterStream(writer).WriteBuffer(AsBytes(json.GetAsString()));
  TVlTextMessageFormatter::WriteRecordSeparator(writer);
}

}  // namespace

bool TVlTextMessageParser::TryParseMessage(TVlReadOnlySequence& buffer,
                                           TVlReadOnlySequence& payload) {
  const auto end = buffer.PositionOf(kRecordSeparator);
  if (!end) return false;
  // Both slices rest on a position in the old buffer, so the payload is cut before the buffer is
  // replaced. With {} then 0x1E then {"a" in the buffer, the payload is {} and {"a" stays for
  // later.
  payload = buffer.SliceTo(0, *end);
  buffer = buffer.SliceFromPosition(buffer.GetPosition(1, *end));
  return true;
}

bool TVlTextMessageParser::TryTakeText(TVlReadOnlySequence& buffer, std::string& text) {
  TVlReadOnlySequence payload;
  if (!TryParseMessage(buffer, payload)) return false;
  text = Encoding::UTF8().GetString(payload.ToArray());
  return true;
}

void TVlTextMessageFormatter::WriteRecordSeparator(TVlPipeWriter& writer) {
  writer.GetMemory()[0] = kRecordSeparator;
  // Without this the byte would not count as written.
  writer.Advance(1);
}

void TVlTextMessageFormatter::WriteRecordSeparator(TStream& stream) {
  stream.WriteBuffer(std::array{kRecordSeparator});
}

void TVlHandshakeProtocol::WriteRequestMessage(const TVlHandshakeRequestMessage& message,
                                               TVlPipeWriter& writer) {
  TJSONTextWriter json;
  json.WriteObjectBegin();
  json.WriteName("protocol");
  json.WriteString(message.Protocol);
  json.WriteName("version");
  json.WriteInt32(message.Version);
  json.WriteObjectEnd();
  WriteRecord(json, writer);
}

void TVlHandshakeProtocol::WriteResponseMessage(const TVlHandshakeResponseMessage& message,
                                                TVlPipeWriter& writer) {
  TJSONTextWriter json;
  json.WriteObjectBegin();
  // Left out when empty; TryParseResponseMessage then keeps its empty default, which means
  // acceptance.
  if (!message.Error.empty()) {
    json.WriteName("error");
    json.WriteString(message.Error);
  }
  json.WriteName("minorVersion");
  json.WriteInt32(message.MinorVersion);
  json.WriteObjectEnd();
  WriteRecord(json, writer);
}

std::unique_ptr<TVlHandshakeRequestMessage> TVlHandshakeProtocol::TryParseRequestMessage(
    TVlReadOnlySequence& buffer) {
  std::string text;
  // The record leaves the buffer before it is parsed, so it is gone even if the parsing throws.
  if (!TVlTextMessageParser::TryTakeText(buffer, text)) return nullptr;
  std::string protocol;
  // -1 stands for absent, so a record that says -1 is refused as lacking a version.
  std::int32_t version = -1;
  TJsonUtils::ReadObject(
      text,
      [&](TJSONTextReader& reader, const std::string& name, TJSONTag tag) {
        if (name == "protocol")
          protocol = TJsonUtils::ReadAsString(reader, tag, name);
        else if (name == "version")
          version = TJsonUtils::ReadAsInt32(reader, tag, name);
        else
          reader.SkipValue(tag);
      },
      [&](const JSONException&, std::string_view token) {
        throw InvalidDataException(Format(sUnexpectedRequestToken, token, text));
      });
  const auto require = [&](bool isThere, std::string_view name) {
    if (!isThere)
      throw InvalidDataException(Format(sMissingRequiredProperty, name) +
                                 Format(sMessageContent, text));
  };
  require(!protocol.empty(), "protocol");
  require(version != -1, "version");
  return std::make_unique<TVlHandshakeRequestMessage>(std::move(protocol), version);
}

// No member is required: an empty object gives minor version 0 and no error.
std::unique_ptr<TVlHandshakeResponseMessage> TVlHandshakeProtocol::TryParseResponseMessage(
    TVlReadOnlySequence& buffer) {
  std::string text;
  if (!TVlTextMessageParser::TryTakeText(buffer, text)) return nullptr;
  std::string error;
  std::int32_t minorVersion = 0;
  TJsonUtils::ReadObject(
      text,
      [&](TJSONTextReader& reader, const std::string& name, TJSONTag tag) {
        // A hub message: the server takes the handshake for done.
        if (name == "type") throw InvalidDataException(sExpectedHandshakeResponse);
        if (name == "error")
          error = TJsonUtils::ReadAsString(reader, tag, name);
        else if (name == "minorVersion")
          minorVersion = TJsonUtils::ReadAsInt32(reader, tag, name);
        else
          reader.SkipValue(tag);
      },
      [](const JSONException&, std::string_view token) {
        throw InvalidDataException(Format(sUnexpectedHandshakeResponseToken, token));
      });
  return std::make_unique<TVlHandshakeResponseMessage>(minorVersion, std::move(error));
}

TJSONTag TJsonUtils::CheckRead(TJSONTextReader& reader) {
  const TJSONTag tag = reader.ReadTag();
  if (tag == TJSONTag::jtNone) throw InvalidDataException(sUnexpectedJsonEnd);
  return tag;
}

// onMember must read or skip the value it is given, or the next ReadMember would start in the
// wrong place. JSON errors raised inside it land in the same catch. onMalformed must throw, else a
// broken object would pass for a complete one.
void TJsonUtils::ReadObject(std::string_view text, const TOnMember& onMember,
                            const TOnMalformed& onMalformed) {
  TJSONTextReader reader(text);
  try {
    const TJSONTag first = CheckRead(reader);
    if (first != TJSONTag::jtObject)
      throw InvalidDataException(Format(sUnexpectedJsonObjectTokenType, GetTokenName(first)));
    std::string name;
    for (TJSONTag tag; reader.ReadMember(name, tag);) onMember(reader, name, tag);
  } catch (const JSONException& error) {
    // Nothing left at the reader's position means that the text broke off; otherwise the token
    // found there is named.
    const std::string_view rest = text.substr(reader.GetPosition());
    if (rest.empty()) throw InvalidDataException(sUnexpectedJsonEnd);
    onMalformed(error, GetTokenAt(rest));
  }
}

void TJsonUtils::CheckTag(TJSONTag tag, TJSONTag expected, std::string_view name) {
  if (tag != expected)
    throw InvalidDataException(Format(sExpectedPropertyOfType, name, GetTokenName(expected)));
}

std::int32_t TJsonUtils::ReadAsInt32(TJSONTextReader& reader, TJSONTag tag, std::string_view name) {
  CheckTag(tag, TJSONTag::jtNumber, name);
  const std::int64_t number = TextToInt64(reader.ReadNumber());
  // The cast wraps a value that doesn't fit, 2147483648 to -2147483648, so the comparison finds
  // it; 2147483647 comes through unchanged.
  if (number != static_cast<std::int32_t>(number)) throw ERangeError("Range check error");
  return static_cast<std::int32_t>(number);
}

std::string TJsonUtils::ReadAsString(TJSONTextReader& reader, TJSONTag tag, std::string_view name) {
  // A JSON null or number is refused here and not turned into a text.
  CheckTag(tag, TJSONTag::jtString, name);
  return reader.ReadString();
}

}  // namespace vornask
