/*
 * Builds a BSON document in bytes_ and, with a stream, passes it on in blocks. Within an object
 * WriteName comes before each value, whose method then puts type, name and content. A length isn't
 * known in advance, so BeginPart leaves room for it and EndPart fills it in, in bytes_ or, once
 * that place is flushed, by seeking in the stream. written_ counts the flushed bytes of the
 * document, so that a part's Start stays valid across flushes.
 */
#include "json/JSONBinaryWriter.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "foundation/OperationExceptions.h"
#include "json/Decimal128.h"
#include "json/JSONNumbers.h"

namespace vornask {
namespace {

using enum TJSONTag;

std::int32_t CheckedLength(std::size_t length) {
  // BSON keeps lengths as signed 32-bit numbers.
  if (std::cmp_greater(length, std::numeric_limits<std::int32_t>::max()))
    throw JSONException("The value is too long for BSON");
  return static_cast<std::int32_t>(length);
}

}  // namespace

void TJSONBinaryWriter::Clear() {
  written_ = 0;
  bytes_.clear();
  parts_.clear();
  name_.clear();
}

template <class T>
void TJSONBinaryWriter::Put(T value) {
  static_assert(BitConverter::IsLittleEndian, "BSON has the lowest byte first");
  const std::size_t size = bytes_.size();
  bytes_.resize(size + sizeof value);
  Marshal::Write(bytes_, size, value);
}

void TJSONBinaryWriter::PutCString(std::string_view text) {
  // A zero would end the text early, and the rest would be read as something else.
  if (text.find('\0') != text.npos) throw JSONException("BSON allows no zero byte in this text");
  PutBytes(AsBytes(text));
  bytes_.push_back(0);
}

void TJSONBinaryWriter::PutString(std::string_view text) {
  // Counts the closing zero: "a" gives 2. Zero bytes within the text are allowed here, as the
  // length tells where it ends.
  Put(CheckedLength(text.size() + 1));
  PutBytes(AsBytes(text));
  bytes_.push_back(0);
}

void TJSONBinaryWriter::WriteElementType(TJSONTag tag) {
  constexpr std::size_t kBlockSize = 1 << 16;
  if (parts_.empty()) throw JSONException("A BSON document is an object");
  // Tested only before an element, so one long value may take bytes_ far beyond a block.
  if (stream_ && bytes_.size() >= kBlockSize) Flush();
  TPart& parent = parts_.back();
  if (parent.Tag == jtJavaScopeCode) return;  // the scope has neither type nor name
  bytes_.push_back(TagInfo(tag).BsonType);
  // Elements of an array are named by their count, "0", "1" and so on; name_ isn't used for them.
  PutCString(parent.Tag == jtArray ? std::to_string(parent.Count++) : name_);
}

void TJSONBinaryWriter::BeginPart(TJSONTag tag) {
  // Type and name go before Start, since the length doesn't count them. An outermost object has
  // neither; a code with scope can't be outermost, and WriteElementType throws for it.
  if (!parts_.empty() || tag == jtJavaScopeCode) WriteElementType(tag);
  parts_.push_back({written_ + bytes_.size(), tag});
  Put(std::int32_t{0});
}

void TJSONBinaryWriter::EndPart() {
  const std::size_t start = parts_.back().Start;
  // Runs from the length field itself to the end: an empty object has 4 + 1 = 5.
  const std::int32_t length = CheckedLength(written_ + bytes_.size() - start);
  parts_.pop_back();
  // Only Flush raises written_, so without a stream the field is still in bytes_.
  if (start >= written_) {
    Marshal::Write(bytes_, start - written_, length);
  } else {
    // Flush brings the stream to the end of the part. With Start 100 and length 70000 it goes from
    // 70100 back to 100, writes up to 104 and moves on by 69996 to 70100. The stream must be able
    // to seek for this.
    Flush();
    stream_->Seek(-std::int64_t{length}, TSeekOrigin::soCurrent);
    stream_->WriteBuffer(BitConverter::GetBytes(length));
    stream_->Seek(std::int64_t{length} - std::int64_t{sizeof length}, TSeekOrigin::soCurrent);
  }
  // Without a stream the finished document stays in bytes_.
  if (!stream_ || !parts_.empty()) return;
  Flush();
  written_ = 0;  // another document may follow
}

void TJSONBinaryWriter::Flush() {
  stream_->WriteBuffer(bytes_);
  written_ += bytes_.size();
  bytes_.clear();
}

void TJSONBinaryWriter::WriteName(std::string_view name) { name_ = name; }
void TJSONBinaryWriter::WriteObjectBegin() { BeginPart(jtObject); }
void TJSONBinaryWriter::WriteArrayBegin() { BeginPart(jtArray); }

void TJSONBinaryWriter::WriteObjectEnd() {
  // Goes before EndPart, as the length counts it.
  bytes_.push_back(0);
  EndPart();
}

void TJSONBinaryWriter::WriteArrayEnd() { WriteObjectEnd(); }

void TJSONBinaryWriter::WriteString(std::string_view text) {
  WriteElementType(jtString);
  PutString(text);
}

void TJSONBinaryWriter::WriteNumber(std::string_view number) {
  std::string text(number);
  std::ranges::replace(text, ',', '.');  // in many countries they write 1,5
  const TJSONTag kind = NumberKindOf(text);
  if (kind == jtInt32) return WriteInt32(static_cast<std::int32_t>(*TextToInteger(text)));
  if (kind == jtInt64) return WriteInt64(*TextToInteger(text));
  // Other kinds, and a text that TextToExactDouble turns down, throw before type and name are
  // written.
  const auto value = kind == jtDouble ? TextToExactDouble(text) : std::nullopt;
  if (!value) throw JSONException("Invalid Number");
  WriteDouble(*value);
}

void TJSONBinaryWriter::WriteBoolean(bool value) {
  WriteElementType(jtBoolean);
  bytes_.push_back(value);
}

void TJSONBinaryWriter::WriteNull() { WriteElementType(jtNull); }

void TJSONBinaryWriter::WriteObjectId(const TObjectIdBytes& value) {
  WriteElementType(jtObjectId);
  PutBytes(value);
}

void TJSONBinaryWriter::WriteInt32(std::int32_t value) {
  WriteElementType(jtInt32);
  Put(value);
}

// The flag makes no difference here.
void TJSONBinaryWriter::WriteInt64(std::int64_t value, bool) {
  WriteElementType(jtInt64);
  Put(value);
}

void TJSONBinaryWriter::WriteDouble(double value) {
  WriteElementType(jtDouble);
  Put(value);
}

void TJSONBinaryWriter::WriteDecimal128(std::string_view text) {
  // Converted first, so that a bad text throws before type and name are in bytes_.
  const auto value = Decimal128FromString(text);
  if (!value) throw JSONException("Invalid Decimal128");
  WriteElementType(jtDecimal128);
  // Low before High puts the lowest of all 16 bytes first.
  Put(value->Low);
  Put(value->High);
}

void TJSONBinaryWriter::WriteDateTime(std::int64_t milliseconds) {
  WriteElementType(jtDateTime);
  Put(milliseconds);
}

void TJSONBinaryWriter::WriteTimestamp(std::uint32_t time, std::uint32_t increment) {
  WriteElementType(jtTimestamp);
  // Increment before time, as ReadTimestamp expects; the parameters stand the other way round.
  Put(increment);
  Put(time);
}

void TJSONBinaryWriter::WriteBinary(TByteView bytes, std::uint8_t subType) {
  WriteElementType(jtBinary);
  // The subtype byte isn't counted.
  Put(CheckedLength(bytes.size()));
  bytes_.push_back(subType);
  PutBytes(bytes);
}

void TJSONBinaryWriter::WriteRegex(std::string_view pattern, std::string_view options) {
  WriteElementType(jtRegex);
  PutCString(pattern);
  PutCString(options);
}

void TJSONBinaryWriter::WriteDBPointer(std::string_view ref, const TObjectIdBytes& id) {
  WriteElementType(jtDBPointer);
  PutString(ref);
  PutBytes(id);
}

// Like null, these three are told by the type byte alone, and nothing follows the name.
void TJSONBinaryWriter::WriteUndefined() { WriteElementType(jtUndefined); }
void TJSONBinaryWriter::WriteMinKey() { WriteElementType(jtMinKey); }
void TJSONBinaryWriter::WriteMaxKey() { WriteElementType(jtMaxKey); }

void TJSONBinaryWriter::WriteJavaCode(std::string_view code) {
  WriteElementType(jtJavaCode);
  PutString(code);
}

void TJSONBinaryWriter::WriteScopeCodeBegin(std::string_view code) {
  // The caller writes the scope next, as an object that WriteElementType gives neither type nor
  // name, and then calls WriteScopeCodeEnd.
  BeginPart(jtJavaScopeCode);
  PutString(code);
}

// Unlike an object, this part has no zero byte of its own at the end.
void TJSONBinaryWriter::WriteScopeCodeEnd() { EndPart(); }

}  // namespace vornask
