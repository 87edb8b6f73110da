#include "json/JSONBinaryReader.h"

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "foundation/OperationExceptions.h"
#include "json/Decimal128.h"

namespace vornask {
namespace {

using enum TJSONTag;

constexpr std::array<TJSONTag, 256> kTagsByType = [] {
  std::array<TJSONTag, 256> tags{};
  for (std::size_t i = 0; i < std::size(kJSONTags); ++i)
    if (kJSONTags[i].BsonType != 0) tags[kJSONTags[i].BsonType] = static_cast<TJSONTag>(i);
  return tags;
}();

[[noreturn]] void RaiseLength() { throw JSONException("Invalid length in BSON"); }

}  // namespace

TBytes ReadBsonDocument(TStream& stream) {
  constexpr std::size_t kLengthSize = sizeof(std::int32_t), kBlockSize = 1 << 20;
  TBytes document(kLengthSize);
  stream.ReadBuffer(document);
  const auto length = TByteReader(document, RaiseLength).ReadLittleEndian<std::uint32_t>();
  if (length <= kLengthSize || length > std::numeric_limits<std::int32_t>::max()) RaiseLength();
  while (document.size() < length) {
    const std::size_t start = document.size();
    document.resize(std::min<std::size_t>(length, start + kBlockSize));
    stream.ReadBuffer(std::span(document).subspan(start));
  }
  return document;
}

TJSONBinaryReader::TJSONBinaryReader(TByteView document) {
  parts_.emplace_back(document, RaiseLength);
}

template <class T>
T TJSONBinaryReader::Read() {
  return static_cast<T>(Part().ReadLittleEndian<std::make_unsigned_t<T>>());
}

void TJSONBinaryReader::EnterPart() {
  if (parts_.size() > kMaxJSONDepth) throw JSONException("The values are nested too deeply");
  const auto length = Read<std::uint32_t>();
  if (length < sizeof length) RaiseLength();
  parts_.push_back(Part().ReadPart(length - sizeof length));
}

void TJSONBinaryReader::LeavePart() {
  Part().ExpectEnd();
  parts_.pop_back();
}

TJSONTag TJSONBinaryReader::ReadTag() {
  EnterPart();
  return jtObject;
}

bool TJSONBinaryReader::ReadMember(std::string& name, TJSONTag& tag) {
  const auto type = Read<std::uint8_t>();
  if (type == 0) {
    LeavePart();
    return false;
  }
  tag = tag_ = kTagsByType[type];
  if (tag == jtNone) throw JSONException("Invalid Object");
  name = ReadCString();
  if (tag == jtObject || tag == jtArray) EnterPart();
  return true;
}

bool TJSONBinaryReader::ReadElement(TJSONTag& tag) {
  std::string index;
  return ReadMember(index, tag);
}

std::string TJSONBinaryReader::ReadCString() {
  const TByteView rest = Part().Rest();
  const auto length = static_cast<std::size_t>(std::ranges::find(rest, 0) - rest.begin());
  const TByteView bytes = Part().ReadBytes(length + 1);  // with the zero, or it fails
  std::string text(bytes.begin(), bytes.end() - 1);
  MakeUtf8(text);
  return text;
}

std::string TJSONBinaryReader::ReadString() {
  const TByteView bytes = Part().ReadBytes(Read<std::uint32_t>());
  if (bytes.empty() || bytes.back() != 0) RaiseLength();
  std::string text(bytes.begin(), bytes.end() - 1);
  MakeUtf8(text);
  return text;
}

std::string TJSONBinaryReader::ReadNumber() { throw JSONException("Invalid Number"); }

bool TJSONBinaryReader::ReadBoolean() { return Read<std::uint8_t>() == 1; }

TObjectIdBytes TJSONBinaryReader::ReadObjectId() {
  TObjectIdBytes id;
  std::ranges::copy(Part().ReadBytes(id.size()), id.begin());
  return id;
}

std::int32_t TJSONBinaryReader::ReadInt32() { return Read<std::int32_t>(); }
std::int64_t TJSONBinaryReader::ReadInt64() { return Read<std::int64_t>(); }
double TJSONBinaryReader::ReadDouble() {
  return BitConverter::Int64BitsToDouble(Read<std::int64_t>());
}
std::int64_t TJSONBinaryReader::ReadDateTime() { return Read<std::int64_t>(); }

std::string TJSONBinaryReader::ReadDecimal128() {
  const auto low = Read<std::uint64_t>();
  return Decimal128ToString({low, Read<std::uint64_t>()});
}

TCustomJSONReader::TTimestamp TJSONBinaryReader::ReadTimestamp() {
  const auto increment = Read<std::uint32_t>();
  return {Read<std::uint32_t>(), increment};
}

TCustomJSONReader::TBinary TJSONBinaryReader::ReadBinary() {
  const auto length = Read<std::uint32_t>();
  const auto subType = Read<std::uint8_t>();
  const TByteView bytes = Part().ReadBytes(length);
  return {{bytes.begin(), bytes.end()}, subType};
}

TCustomJSONReader::TRegex TJSONBinaryReader::ReadRegex() {
  std::string pattern = ReadCString();
  return {std::move(pattern), ReadCString()};
}

TCustomJSONReader::TDBPointer TJSONBinaryReader::ReadDBPointer() {
  std::string ref = ReadString();
  return {std::move(ref), ReadObjectId()};
}

bool TJSONBinaryReader::ReadJavaCode(std::string& code) {
  const bool hasScope = tag_ == jtJavaScopeCode;
  if (hasScope) EnterPart();
  code = ReadString();
  if (hasScope) EnterPart();
  return hasScope;
}

void TJSONBinaryReader::ReadJavaCodeEnd() { LeavePart(); }

}  // namespace vornask
