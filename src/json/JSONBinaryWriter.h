// Writes BSON documents, to memory or to a stream that can go back: lengths stand first and are
// known last. The outermost value is an object or an array.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "foundation/Stream.h"
#include "json/JSONWriter.h"

namespace vornask {

class TJSONBinaryWriter : public TCustomJSONWriter {
 public:
  TJSONBinaryWriter() = default;
  explicit TJSONBinaryWriter(TStream& stream) : stream_(&stream) {}  // must outlive the writer

  const TBytes& GetAsBytes() const { return bytes_; }  // without a stream
  void Clear();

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
  // Something that starts with its own length, which is filled in at its end.
  struct TPart {
    std::size_t Start;  // in the document
    TJSONTag Tag;
    std::uint32_t Count = 0;  // elements of an array
  };

  void WriteElementType(TJSONTag tag);  // and the name
  void BeginPart(TJSONTag tag);
  void EndPart();
  void Flush();
  void PutBytes(TByteView bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
  template <class T>
  void Put(T value);
  void PutCString(std::string_view text);  // JSONException when it holds a zero
  void PutString(std::string_view text);

  TStream* stream_ = nullptr;
  std::size_t written_ = 0;  // of the document, to the stream
  TBytes bytes_;             // behind that
  std::vector<TPart> parts_;
  std::string name_;  // of the member whose value comes next
};

}  // namespace vornask
