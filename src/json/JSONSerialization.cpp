// Between values in memory and their text and BSON.
#include "foundation/OperationExceptions.h"
#include "foundation/Stream.h"
#include "json/JSONBinaryReader.h"
#include "json/JSONBinaryWriter.h"
#include "json/JSONTextReader.h"
#include "json/JSONTextWriter.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

void ReadMembers(TCustomJSONReader& reader, TJSONObject& object) {
  std::string name;
  for (TJSONTag tag; reader.ReadMember(name, tag);)
    object.AddPair(std::move(name), DeserializeFromReader(reader, tag));
}

TJSONValuePtr ReadObject(TCustomJSONReader& reader) {
  auto object = std::make_unique<TJSONObject>();
  ReadMembers(reader, *object);
  return object;
}

TJSONValuePtr ReadArray(TCustomJSONReader& reader) {
  auto array = std::make_unique<TJSONArray>();
  for (TJSONTag tag; reader.ReadElement(tag);)
    array->AddElement(DeserializeFromReader(reader, tag));
  return array;
}

TJSONValuePtr ReadCode(TCustomJSONReader& reader) {
  std::string text;
  if (!reader.ReadJavaCode(text)) return std::make_unique<TJSONJavaCode>(std::move(text));
  auto code = std::make_unique<TJSONJavaScopeCode>(std::move(text));
  ReadMembers(reader, code->Scope);
  reader.ReadJavaCodeEnd();
  return code;
}

TJSONValuePtr ReadTimestamp(TCustomJSONReader& reader) {
  const auto [time, increment] = reader.ReadTimestamp();
  return std::make_unique<TJSONTimestamp>(time, increment);
}

TJSONValuePtr ReadBinary(TCustomJSONReader& reader) {
  auto [bytes, subType] = reader.ReadBinary();
  return std::make_unique<TJSONBinary>(std::move(bytes), subType);
}

TJSONValuePtr ReadRegex(TCustomJSONReader& reader) {
  auto [pattern, options] = reader.ReadRegex();
  return std::make_unique<TJSONRegex>(std::move(pattern), std::move(options));
}

TJSONValuePtr ReadDBPointer(TCustomJSONReader& reader) {
  auto [ref, id] = reader.ReadDBPointer();
  return std::make_unique<TJSONDBPointer>(std::move(ref), id);
}

}  // namespace

TJSONValuePtr DeserializeFromReader(TCustomJSONReader& reader, TJSONTag tag) {
  using enum TJSONTag;
  switch (tag) {
    case jtObject:
      return ReadObject(reader);
    case jtArray:
      return ReadArray(reader);
    case jtString:
      return std::make_unique<TJSONString>(reader.ReadString());
    case jtNumber:
      return std::make_unique<TJSONNumber>(reader.ReadNumber());
    case jtBoolean:
      return std::make_unique<TJSONBoolean>(reader.ReadBoolean());
    case jtNull:
      return std::make_unique<TJSONNull>();
    case jtObjectId:
      return std::make_unique<TJSONObjectId>(reader.ReadObjectId());
    case jtInt32:
      return std::make_unique<TJSONInt32>(reader.ReadInt32());
    case jtInt64:
      return std::make_unique<TJSONInt64>(reader.ReadInt64());
    case jtDateTime:
      return std::make_unique<TJSONDateTime>(reader.ReadDateTime());
    case jtJavaCode:
    case jtJavaScopeCode:
      return ReadCode(reader);
    case jtUndefined:
      return std::make_unique<TJSONUndefined>();
    case jtRegex:
      return ReadRegex(reader);
    case jtTimestamp:
      return ReadTimestamp(reader);
    case jtBinary:
      return ReadBinary(reader);
    case jtDouble:
      return std::make_unique<TJSONDouble>(reader.ReadDouble());
    case jtMinKey:
      return std::make_unique<TJSONMinKey>();
    case jtMaxKey:
      return std::make_unique<TJSONMaxKey>();
    case jtDBPointer:
      return ReadDBPointer(reader);
    case jtDecimal128:
      return std::make_unique<TJSONDecimal128>(reader.ReadDecimal128());
    default:
      throw JSONException("Invalid value");
  }
}

void TCustomJSONReader::SkipValue(TJSONTag tag) { DeserializeFromReader(*this, tag); }

TJSONValuePtr DeserializeText(std::string_view text) {
  TJSONTextReader reader(text);
  return DeserializeFromReader(reader, reader.ReadTag());
}

TJSONValuePtr DeserializeStream(TStream& stream) {
  return DeserializeText(AsText(ReadToEnd(stream)));
}

TJSONValuePtr DeserializeBson(TByteView document) {
  TJSONBinaryReader reader(document);
  return DeserializeFromReader(reader, reader.ReadTag());
}

TJSONValuePtr DeserializeBson(TStream& stream) { return DeserializeBson(ReadBsonDocument(stream)); }

std::string SerializeToText(const TJSONValue& value) {
  TJSONTextWriter writer;
  value.Write(writer);
  return writer.GetAsString();
}

void SerializeToStream(const TJSONValue& value, TStream& stream) {
  stream.WriteBuffer(AsBytes(SerializeToText(value)));
}

TBytes SerializeToBson(const TJSONValue& value) {
  TJSONBinaryWriter writer;
  value.Write(writer);
  return writer.GetAsBytes();
}

void SerializeToBson(const TJSONValue& value, TStream& stream) {
  stream.WriteBuffer(SerializeToBson(value));
}

}  // namespace vornask
