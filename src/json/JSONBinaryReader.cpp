/*
 * Walks through a BSON document by its type bytes and lengths. ReadTag opens the document,
 * ReadMember or ReadElement then gives the tag of each value, and the caller must fetch that value
 * with the method that fits before asking for the next. parts_ is a stack of end positions:
 * EnterPart pushes one, LeavePart pops it, and Take lets no read pass the innermost.
 */
#include "json/JSONBinaryReader.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>

#include "foundation/OperationExceptions.h"
#include "json/Decimal128.h"

namespace vornask {
namespace {

using enum TJSONTag;

// Relies on kJSONTags standing in the order of TJSONTag. Type bytes that aren't listed keep the
// tag of value 0.
constexpr std::array<TJSONTag, 256> kTagsByType = [] {
  std::array<TJSONTag, 256> tags{};
  for (std::size_t i = 0; i < std::size(kJSONTags); ++i)
    if (kJSONTags[i].BsonType != 0) tags[kJSONTags[i].BsonType] = static_cast<TJSONTag>(i);
  return tags;
}();

[[noreturn]] void RaiseLength() { throw JSONException("Invalid length in BSON"); }

}  // namespace

TJSONBinaryReader::TJSONBinaryReader(TByteView document)
    : input_(AsText(document)), parts_{std::ssize(document)} {}

// A stream tells no length, so the outermost end sets no bound; EnterPart finds the document's
// own.
TJSONBinaryReader::TJSONBinaryReader(TStream& stream)
    : input_(stream, 0), parts_{std::numeric_limits<std::int64_t>::max()} {}

std::string_view TJSONBinaryReader::Take(std::size_t count) {
  // A length beyond the part fails before the input is asked for it. The result is a view into the
  // input, which the callers copy before they read on.
  if (std::cmp_greater(count, BytesLeft()) || !input_.Has(count)) RaiseLength();
  const std::string_view bytes = input_.Rest().substr(0, count);
  input_.Skip(count);
  return bytes;
}

template <class T>
T TJSONBinaryReader::Read() {
  static_assert(BitConverter::IsLittleEndian, "BSON has the lowest byte first");
  return Marshal::Read<T>(AsBytes(Take(sizeof(T))));
}

void TJSONBinaryReader::EnterPart() {
  // parts_ holds the outermost end besides the open parts, so just kMaxJSONDepth of them may be
  // open at once.
  if (parts_.size() > kMaxJSONDepth) throw JSONException("The values are nested too deeply");
  // The length counts its own four bytes, so start is taken first: an empty document has length 5
  // and ends at 5. A negative length puts the end before the position.
  const std::int64_t start = GetPosition(), end = start + Read<std::int32_t>();
  if (end < GetPosition() || end > parts_.back()) RaiseLength();
  // Now the input may deliver the rest of the document, and no more.
  if (parts_.size() == 1) input_.SetLeft(end - GetPosition());
  parts_.push_back(end);
}

void TJSONBinaryReader::LeavePart() {
  if (BytesLeft() != 0) RaiseLength();
  parts_.pop_back();
}

TJSONTag TJSONBinaryReader::ReadTag() {
  tokenPosition_ = GetPosition();
  input_.SetLeft(sizeof(std::uint32_t));  // until the document tells its length
  EnterPart();
  return jtObject;
}

bool TJSONBinaryReader::ReadMember(std::string& name, TJSONTag& tag) {
  tokenPosition_ = GetPosition();
  const auto type = Read<std::uint8_t>();
  if (type == 0) {
    LeavePart();
    return false;
  }
  // ReadJavaCode looks at tag_ later to tell whether a scope follows.
  tag = tag_ = kTagsByType[type];
  if (tag == jtNone) throw JSONException("Invalid Object");
  name = ReadCString();
  // Their length is read here, so that the caller can go on with the first member at once.
  if (tag == jtObject || tag == jtArray) EnterPart();
  return true;
}

// Elements carry their index as a name; it is read past and not compared.
bool TJSONBinaryReader::ReadElement(TJSONTag& tag) {
  std::string index;
  return ReadMember(index, tag);
}

std::string TJSONBinaryReader::ReadCString() {
  std::size_t length = 0;
  // Resumes where the last search ended, so that no byte is searched twice.
  while ((length = input_.Rest().find('\0', length)) == std::string_view::npos) {
    length = input_.Rest().size();
    if (!input_.ReadMore()) RaiseLength();
  }
  // Take checks here that the zero lies within the part.
  return TakeText(length + 1);
}

// The stored length counts the closing zero: "a" has 2, and a length of 0 is refused.
std::string TJSONBinaryReader::ReadString() { return TakeText(Read<std::uint32_t>()); }

std::string TJSONBinaryReader::TakeText(std::size_t count) {
  const std::string_view bytes = Take(count);
  if (bytes.empty() || bytes.back() != '\0') RaiseLength();
  std::string text(bytes, 0, count - 1);
  MakeUtf8(text);
  return text;
}

std::string TJSONBinaryReader::ReadNumber() { throw JSONException("Invalid Number"); }

// Any byte but 1 reads as false.
bool TJSONBinaryReader::ReadBoolean() { return Read<std::uint8_t>() == 1; }

TObjectIdBytes TJSONBinaryReader::ReadObjectId() {
  TObjectIdBytes id;
  std::ranges::copy(AsBytes(Take(id.size())), id.begin());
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
  // The increment comes first in the bytes but second in the result.
  const auto increment = Read<std::uint32_t>();
  return {Read<std::uint32_t>(), increment};
}

TCustomJSONReader::TBinary TJSONBinaryReader::ReadBinary() {
  // Counts the data only, not the subtype byte before it.
  const auto length = Read<std::uint32_t>();
  const auto subType = Read<std::uint8_t>();
  const TByteView bytes = AsBytes(Take(length));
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
  // A scope opens two parts, the whole value and the scope's object. ReadMember closes the inner
  // one at its zero byte, ReadJavaCodeEnd the outer. Without a scope ReadJavaCodeEnd mustn't be
  // called, as it would act on the part around the value.
  const bool hasScope = tag_ == jtJavaScopeCode;
  if (hasScope) EnterPart();
  code = ReadString();
  if (hasScope) EnterPart();
  return hasScope;
}

void TJSONBinaryReader::ReadJavaCodeEnd() { LeavePart(); }

}  // namespace vornask
