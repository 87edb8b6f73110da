/*
 * Builds JSON text by appending to text_ and hands it to the stream, if there is one, in blocks. A
 * value begins with WriteToken, which decides from the last character written whether a comma is
 * due, so no record of the nesting is kept. last_ preserves that character across a flush. Nothing
 * here checks that names, begins and ends match: the caller has to pair them.
 */
#include "json/JSONTextWriter.h"

#include <array>
#include <charconv>
#include <cmath>
#include <exception>
#include <utility>

#include "foundation/Base64.h"
#include "foundation/Hex.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONDate.h"
#include "json/JSONNumbers.h"

namespace vornask {
namespace {

// Room for the longest result of ToText, 24 characters for a double such as
// -2.2250738585072014e-308, which is why ToText doesn't look at the error of to_chars.
constexpr std::size_t kLongestNumber = 32;

// What stands behind the backslash: a letter, "u" for a code, or 0 for a character that needs none.
constexpr std::array<char, 256> kEscapes = [] {
  std::array<char, 256> escapes{};
  for (std::size_t c = 0; c < 0x20; ++c) escapes[c] = 'u';
  // These must follow the loop, which has set them to 'u' as well.
  escapes['\b'] = 'b';
  escapes['\t'] = 't';
  escapes['\n'] = 'n';
  escapes['\f'] = 'f';
  escapes['\r'] = 'r';
  for (const char c : {'"', '/', '\\'}) escapes[static_cast<std::size_t>(c)] = c;
  return escapes;
}();

// The shortest text that reads back as the same number.
template <class Number>
std::string ToText(Number value) {
  std::array<char, kLongestNumber> buffer;
  return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), value).ptr};
}

}  // namespace

TJSONTextWriter::~TJSONTextWriter() {
  try {
    Flush();
  } catch (const std::exception&) {  // a destructor has nobody to tell
  }
}

void TJSONTextWriter::Flush() {
  if (!stream_ || text_.empty()) return;
  last_ = text_.back();
  // If WriteBuffer throws, text_ is already empty, so the destructor doesn't send the same bytes
  // again.
  const std::string text = std::exchange(text_, {});  // written once, be it in vain
  stream_->WriteBuffer(AsBytes(text));
}

void TJSONTextWriter::Clear() {
  text_.clear();
  last_ = '\0';
}

void TJSONTextWriter::FlushBlock() {
  constexpr std::size_t kBlockSize = 1 << 16;
  // Checked before new text is added, so text_ can pass 65536 bytes by one piece. Without a
  // stream, Flush leaves it to grow.
  if (text_.size() >= kBlockSize) Flush();
}

void TJSONTextWriter::WriteToken(std::string_view token) {
  FlushBlock();
  // Nothing but an open bracket, a colon or a comma goes without a comma before the next value.
  const char last = text_.empty() ? last_ : text_.back();
  // After [1 the last character is a digit and the next value gets a comma; after {"a": it is a
  // colon and the value gets none. The content of a text can't mislead this, since its closing
  // quote comes last.
  if (last != '\0' && std::string_view("{[:,").find(last) == std::string_view::npos) text_ += ',';
  text_ += token;
}

void TJSONTextWriter::WriteRawText(std::string_view text, bool escape) {
  FlushBlock();
  escape ? WriteEscaped(text) : void(text_ += text);
}

void TJSONTextWriter::WriteEscaped(std::string_view text) {
  std::size_t start = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Where char is signed, bytes from 0x80 on are negative and would miss the table.
    const auto byte = static_cast<std::uint8_t>(text[i]);
    const char escape = kEscapes[byte];
    if (escape == 0) continue;
    // Text is copied in runs: for a"b, the a goes out here, then the backslash and the quote, and
    // the b after the loop.
    text_ += text.substr(start, i - start);
    start = i + 1;
    text_ += '\\';
    text_ += escape;
    if (escape == 'u') text_ += "00" + BinToHex({&byte, 1});
  }
  text_ += text.substr(start);
}

void TJSONTextWriter::WriteObjectBegin() { WriteToken("{"); }
void TJSONTextWriter::WriteObjectEnd() { text_ += '}'; }
void TJSONTextWriter::WriteArrayBegin() { WriteToken("["); }
void TJSONTextWriter::WriteArrayEnd() { text_ += ']'; }

void TJSONTextWriter::WriteName(std::string_view name) {
  WriteString(name);
  text_ += ':';
}

void TJSONTextWriter::WriteString(std::string_view text) {
  WriteToken("\"");
  WriteEscaped(text);
  text_ += '"';
}

void TJSONTextWriter::WriteNumber(std::string_view text) {
  if (NumberKindOf(text) == TJSONTag::jtNone) throw JSONException("Invalid Number");
  WriteToken(text);
}

void TJSONTextWriter::WriteBoolean(bool value) { WriteToken(value ? "true" : "false"); }
void TJSONTextWriter::WriteNull() { WriteToken("null"); }
void TJSONTextWriter::WriteInt32(std::int32_t value) { WriteToken(ToText(value)); }

void TJSONTextWriter::WriteInt64(std::int64_t value, bool extended) {
  extended ? WriteTagged("$numberLong", ToText(value)) : WriteToken(ToText(value));
}

void TJSONTextWriter::WriteDouble(double value) {
  if (std::isfinite(value)) return WriteToken(ToText(value));
  // NaN is asked for first because value > 0 is false for it too and would give "-Infinity".
  WriteTagged("$numberDouble", std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity");
}

void TJSONTextWriter::WriteMember(std::string_view name, std::string_view text) {
  WriteName(name);
  WriteString(text);
}

void TJSONTextWriter::WriteTagged(std::string_view name, std::string_view text) {
  WriteObjectBegin();
  WriteMember(name, text);
  WriteObjectEnd();
}

void TJSONTextWriter::WriteObjectId(const TObjectIdBytes& value) {
  WriteTagged("$oid", BinToHex(value));
}

void TJSONTextWriter::WriteDecimal128(std::string_view text) {
  WriteTagged("$numberDecimal", text);
}

void TJSONTextWriter::WriteDateTime(std::int64_t milliseconds) {
  const std::string text = MillisecondsToIsoText(milliseconds);
  // An empty text means that there is no ISO form for this moment. It is then written as
  // {"$date":{"$numberLong":"..."}}, which ReadDateTime accepts as well.
  if (!text.empty()) return WriteTagged("$date", text);
  WriteObjectBegin();
  WriteName("$date");
  WriteInt64(milliseconds, true);
  WriteObjectEnd();
}

void TJSONTextWriter::WriteTimestamp(std::uint32_t time, std::uint32_t increment) {
  WriteObjectBegin();
  WriteName("$timestamp");
  WriteObjectBegin();
  WriteName("t");
  // Written as 64 bits, since a time above 2147483647 doesn't fit WriteInt32. "t" has to come
  // first for ReadTimestamp.
  WriteInt64(time);
  WriteName("i");
  WriteInt64(increment);
  WriteObjectEnd();
  WriteObjectEnd();
}

void TJSONTextWriter::WriteBinary(TByteView bytes, std::uint8_t subType) {
  WriteObjectBegin();
  WriteName("$binary");
  WriteObjectBegin();
  WriteMember("base64", TBase64::Encode(bytes));
  WriteMember("subType", BytesToHex({&subType, 1}));
  WriteObjectEnd();
  WriteObjectEnd();
}

void TJSONTextWriter::WriteRegex(std::string_view pattern, std::string_view options) {
  WriteObjectBegin();
  WriteMember("$regex", pattern);
  // Written even when empty, because ReadRegex insists on it in this form.
  WriteMember("$options", options);
  WriteObjectEnd();
}

void TJSONTextWriter::WriteDBPointer(std::string_view ref, const TObjectIdBytes& id) {
  WriteObjectBegin();
  // "$ref" must stay the first name, by which the reader recognises a pointer.
  WriteMember("$ref", ref);
  WriteMember("$id", BinToHex(id));
  WriteObjectEnd();
}

void TJSONTextWriter::WriteUndefined() { WriteToken(R"({"$undefined":true})"); }
void TJSONTextWriter::WriteMinKey() { WriteToken(R"({"$minKey":1})"); }
void TJSONTextWriter::WriteMaxKey() { WriteToken(R"({"$maxKey":1})"); }
void TJSONTextWriter::WriteJavaCode(std::string_view code) { WriteTagged("$code", code); }

void TJSONTextWriter::WriteScopeCodeBegin(std::string_view code) {
  WriteObjectBegin();
  WriteMember("$code", code);
  // Leaves the object open behind the colon: the caller writes the scope as a value and then calls
  // WriteScopeCodeEnd.
  WriteName("$scope");
}

void TJSONTextWriter::WriteScopeCodeEnd() { WriteObjectEnd(); }

}  // namespace vornask
