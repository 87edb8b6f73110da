// Writes compact JSON in UTF-8, to memory or to a stream. What BSON has beyond JSON becomes
// extended JSON in the forms that other BSON libraries read.
#pragma once

#include <string>

#include "foundation/Stream.h"
#include "json/JSONWriter.h"

namespace vornask {

class TJSONTextWriter : public TCustomJSONWriter {
 public:
  TJSONTextWriter() = default;
  explicit TJSONTextWriter(TStream& stream) : stream_(&stream) {}  // must outlive the writer
  // Writes what is left. A failure goes unnoticed here: who must know calls Flush first.
  ~TJSONTextWriter() override;

  void Flush();                                             // to the stream
  const std::string& GetAsString() const { return text_; }  // without a stream
  void Clear();  // what lies in memory, to begin a new text

  // The text as it is, or with its characters escaped as in a quoted one. Quotes, and a comma
  // before it, are the caller's: for values that are JSON already, and texts too long for memory.
  void WriteRawText(std::string_view text, bool escape = false);

  void WriteObjectBegin() override;
  void WriteName(std::string_view name) override;
  void WriteObjectEnd() override;
  void WriteArrayBegin() override;
  void WriteArrayEnd() override;
  void WriteString(std::string_view text) override;
  void WriteNumber(std::string_view text) override;
  void WriteBoolean(bool value) override;
  void WriteNull() override;
  void WriteObjectId(const TObjectIdBytes& value) override;
  void WriteInt32(std::int32_t value) override;
  void WriteInt64(std::int64_t value, bool extended = false) override;
  void WriteDouble(double value) override;
  void WriteDecimal128(std::string_view text) override;
  void WriteDateTime(std::int64_t milliseconds) override;
  void WriteTimestamp(std::uint32_t time, std::uint32_t increment) override;
  void WriteBinary(TByteView bytes, std::uint8_t subType) override;
  void WriteRegex(std::string_view pattern, std::string_view options) override;
  void WriteDBPointer(std::string_view ref, const TObjectIdBytes& id) override;
  void WriteUndefined() override;
  void WriteMinKey() override;
  void WriteMaxKey() override;
  void WriteJavaCode(std::string_view code) override;
  void WriteScopeCodeBegin(std::string_view code) override;
  void WriteScopeCodeEnd() override;

 private:
  void WriteToken(std::string_view token);  // with the comma that may be due
  void WriteEscaped(std::string_view text);
  void FlushBlock();  // when there is one
  void WriteMember(std::string_view name, std::string_view text);
  void WriteTagged(std::string_view name, std::string_view text);  // {"$name":"text"}

  TStream* stream_ = nullptr;
  std::string text_;
  char last_ = '\0';  // that went to the stream
};

}  // namespace vornask
