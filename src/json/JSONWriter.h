// Where values are written to, one call for each, in the order of the document. The same calls give
// JSON text (TJSONTextWriter) or a BSON document (TJSONBinaryWriter). A writer puts separators,
// lengths and the names of array elements by itself:
//
//   writer.WriteObjectBegin();
//   writer.WriteName("id");
//   writer.WriteInt32(5);
//   writer.WriteObjectEnd();
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Text.h"
#include "json/JSONTags.h"

namespace vornask {

class TCustomJSONWriter {
 public:
  virtual ~TCustomJSONWriter() = default;

  virtual void WriteObjectBegin() = 0;
  virtual void WriteName(std::string_view name) = 0;  // of a member, before its value
  virtual void WriteObjectEnd() = 0;
  virtual void WriteArrayBegin() = 0;
  virtual void WriteArrayEnd() = 0;

  virtual void WriteString(std::string_view text) = 0;
  void WriteWideString(std::u16string_view text) { WriteString(Utf16ToUtf8(text)); }
  virtual void WriteNumber(std::string_view text) = 0;  // JSONException unless it is a number
  virtual void WriteBoolean(bool value) = 0;
  virtual void WriteNull() = 0;

  // What BSON has beyond JSON. As text these are objects with names like "$oid".
  virtual void WriteObjectId(const TObjectIdBytes& value) = 0;
  virtual void WriteInt32(std::int32_t value) = 0;
  // `extended`: so that a reader of the text, too, learns that it has 64 bits.
  virtual void WriteInt64(std::int64_t value, bool extended = false) = 0;
  virtual void WriteDouble(double value) = 0;
  virtual void WriteDecimal128(std::string_view text) = 0;
  virtual void WriteDateTime(std::int64_t milliseconds) = 0;  // since 1970, in UTC
  virtual void WriteTimestamp(std::uint32_t time, std::uint32_t increment) = 0;
  virtual void WriteBinary(TByteView bytes, std::uint8_t subType) = 0;
  virtual void WriteRegex(std::string_view pattern, std::string_view options) = 0;
  virtual void WriteDBPointer(std::string_view ref, const TObjectIdBytes& id) = 0;
  virtual void WriteUndefined() = 0;
  virtual void WriteMinKey() = 0;
  virtual void WriteMaxKey() = 0;
  virtual void WriteJavaCode(std::string_view code) = 0;
  // Code with a scope: the scope is the one object between the two calls.
  virtual void WriteScopeCodeBegin(std::string_view code) = 0;
  virtual void WriteScopeCodeEnd() = 0;
};

}  // namespace vornask
