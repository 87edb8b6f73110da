// Between values in memory and their text and BSON.
#include "foundation/Exceptions.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Stream.h"
#include "json/JSONBinaryReader.h"
#include "json/JSONBinaryWriter.h"
#include "json/JSONBlocks.h"
#include "json/JSONTextReader.h"
#include "json/JSONTextWriter.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

// Reads a value and all that lies in it.
class TTreeReader {
 public:
  explicit TTreeReader(TCustomJSONReader& reader) : reader_(reader) {}

  // Good for one call, since afterwards the blocks belong to the value. LeaveTo needs the first
  // value made, and that is the outermost one: ReadObject, ReadArray and ReadCode make theirs
  // before they read what lies in it. If reading throws, blocks_ still owns the memory and frees
  // it after the values are gone.
  TJSONValuePtr Read(TJSONTag tag) {
    TJSONValuePtr value = ReadValue(tag);
    blocks_.LeaveTo(*value);
    return value;
  }

 private:
  // Fills an object that exists already, so that it serves for the scope of code too.
  void ReadMembers(TJSONObject& object) {
    std::string name;
    for (TJSONTag tag; reader_.ReadMember(name, tag);)
      object.AddPair(std::move(name), ReadValue(tag));
  }

  TJSONValuePtr ReadObject() {
    auto object = blocks_.Make<TJSONObject>();
    // Asked before the members are read, as their values move the token position on.
    object->Source.StartPosition = reader_.GetTokenPosition();
    ReadMembers(*object);
    object->Source.EndPosition = reader_.GetPosition();
    return object;
  }

  TJSONValuePtr ReadArray() {
    auto array = blocks_.Make<TJSONArray>();
    array->Source.StartPosition = reader_.GetTokenPosition();
    for (TJSONTag tag; reader_.ReadElement(tag);) array->AddElement(ReadValue(tag));
    array->Source.EndPosition = reader_.GetPosition();
    return array;
  }

  TJSONValuePtr ReadCode() {
    std::string text;
    // The reader's answer decides, not the tag: without a scope there is nothing more to read.
    if (!reader_.ReadJavaCode(text)) return blocks_.Make<TJSONJavaCode>(std::move(text));
    auto code = blocks_.Make<TJSONJavaScopeCode>(std::move(text));
    ReadMembers(code->Scope);
    // Due once ReadMember has answered false for the scope.
    reader_.ReadJavaCodeEnd();
    return code;
  }

  TJSONValuePtr ReadTimestamp() {
    const auto [time, increment] = reader_.ReadTimestamp();
    return blocks_.Make<TJSONTimestamp>(time, increment);
  }

  TJSONValuePtr ReadBinary() {
    // Not const, so that the bytes can be moved into the value.
    auto [bytes, subType] = reader_.ReadBinary();
    return blocks_.Make<TJSONBinary>(std::move(bytes), subType);
  }

  TJSONValuePtr ReadRegex() {
    auto [pattern, options] = reader_.ReadRegex();
    return blocks_.Make<TJSONRegex>(std::move(pattern), std::move(options));
  }

  TJSONValuePtr ReadDBPointer() {
    auto [ref, id] = reader_.ReadDBPointer();
    return blocks_.Make<TJSONDBPointer>(std::move(ref), id);
  }

  // Calls the operation that fits the tag, as the reader demands. Objects, arrays and scopes come
  // back here for what lies in them; the reader limits the depth by throwing beyond kMaxJSONDepth.
  TJSONValuePtr ReadValue(TJSONTag tag) {
    using enum TJSONTag;
    switch (tag) {
      case jtObject:
        return ReadObject();
      case jtArray:
        return ReadArray();
      case jtString:
        return blocks_.Make<TJSONString>(reader_.ReadString());
      case jtNumber:
        return blocks_.Make<TJSONNumber>(reader_.ReadNumber());
      case jtBoolean:
        return blocks_.Make<TJSONBoolean>(reader_.ReadBoolean());
      case jtNull:
        return blocks_.Make<TJSONNull>();
      case jtObjectId:
        return blocks_.Make<TJSONObjectId>(reader_.ReadObjectId());
      case jtInt32:
        return blocks_.Make<TJSONInt32>(reader_.ReadInt32());
      case jtInt64:
        return blocks_.Make<TJSONInt64>(reader_.ReadInt64());
      case jtDateTime:
        return blocks_.Make<TJSONDateTime>(reader_.ReadDateTime());
      case jtJavaCode:
      case jtJavaScopeCode:
        return ReadCode();
      case jtUndefined:
        return blocks_.Make<TJSONUndefined>();
      case jtRegex:
        return ReadRegex();
      case jtTimestamp:
        return ReadTimestamp();
      case jtBinary:
        return ReadBinary();
      case jtDouble:
        return blocks_.Make<TJSONDouble>(reader_.ReadDouble());
      case jtMinKey:
        return blocks_.Make<TJSONMinKey>();
      case jtMaxKey:
        return blocks_.Make<TJSONMaxKey>();
      case jtDBPointer:
        return ReadDBPointer();
      case jtDecimal128:
        return blocks_.Make<TJSONDecimal128>(reader_.ReadDecimal128());
      default:
        // Reached by jtNone among others, with which a reader of text answers at the end of its
        // input.
        throw JSONException("Invalid value");
    }
  }

  TCustomJSONReader& reader_;
  TJSONBlocks blocks_;
};

// What a longer document has left there would spoil this one. What others append meanwhile stays.
template <class Write>
void Replace(TStream& stream, Write write) {
  std::int64_t oldSize = 0;
  try {
    // Taken before writing, which may make the stream longer. If it fails, oldSize stays 0 and
    // nothing is cut.
    oldSize = stream.GetSize();
  } catch (const Exception&) {  // a pipe, which keeps nothing
  }
  write();
  // 500 old bytes overwritten from the start by 300 new ones are cut to 300; with 200 old ones
  // there is nothing to cut.
  if (oldSize > 0 && oldSize > stream.GetPosition()) stream.SetSize(stream.GetPosition());
}

}  // namespace

TJSONValuePtr DeserializeFromReader(TCustomJSONReader& reader, TJSONTag tag) {
  // The value now carries the memory of the whole tree: values made within it mustn't be used once
  // it is deleted.
  return TTreeReader(reader).Read(tag);
}

// Value by value, since what is skipped may be too large for memory.
void TCustomJSONReader::SkipValue(TJSONTag tag) {
  std::string name;
  if (tag == TJSONTag::jtObject) {
    while (ReadMember(name, tag)) SkipValue(tag);
  } else if (tag == TJSONTag::jtArray) {
    while (ReadElement(tag)) SkipValue(tag);
  } else {
    // Built and dropped at once, which moves the reader on; a scope of code is read whole here.
    DeserializeFromReader(*this, tag);
  }
}

TJSONValuePtr DeserializeText(std::string_view text) {
  TJSONTextReader reader(text);
  // ReadTag goes first, since it brings the reader to the value whose kind it answers.
  return DeserializeFromReader(reader, reader.ReadTag());
}

TJSONValuePtr DeserializeStream(TStream& stream) {
  TJSONTextReader reader(stream);
  return DeserializeFromReader(reader, reader.ReadTag());
}

TJSONValuePtr DeserializeBson(TByteView document) {
  TJSONBinaryReader reader(document);
  return DeserializeFromReader(reader, reader.ReadTag());
}

TJSONValuePtr DeserializeBson(TStream& stream) {
  TJSONBinaryReader reader(stream);
  return DeserializeFromReader(reader, reader.ReadTag());
}

std::string SerializeToText(const TJSONValue& value) {
  TJSONTextWriter writer;
  value.Write(writer);
  return writer.GetAsString();
}

void SerializeToStream(const TJSONValue& value, TStream& stream) {
  Replace(stream, [&] {
    TJSONTextWriter writer(stream);
    value.Write(writer);
    // Must come before Replace asks for the position, which wouldn't count what the writer still
    // holds.
    writer.Flush();
  });
}

TBytes SerializeToBson(const TJSONValue& value) {
  TJSONBinaryWriter writer;
  value.Write(writer);
  // Copies the bytes, which are a field of the writer and go with it.
  return writer.GetAsBytes();
}

void SerializeToBson(const TJSONValue& value, TStream& stream) {
  // The document is built in memory first, so the stream needn't go back to fill in lengths, and a
  // value that fails to serialize does so before anything is written.
  Replace(stream, [&] { stream.WriteBuffer(SerializeToBson(value)); });
}

}  // namespace vornask
