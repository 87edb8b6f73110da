// JSON values in memory, with the kinds that BSON adds, and their way from and to text and BSON.
//
//   const TJSONValuePtr answer = DeserializeText(R"({"user": {"name": "Ada"}})");
//   if (const TJSONValue* name = answer->FindValue("user.name")) Greet(name->AsString());
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/DateTime.h"
#include "foundation/Stream.h"
#include "foundation/Text.h"
#include "json/JSONReader.h"
#include "json/JSONValue.h"

namespace vornask {

// Reading gives a value or throws JSONException, never null. The values lie in memory that goes
// with the outermost one, also that of those which are removed earlier.
//
// The first value of the text; what follows it isn't looked at.
TJSONValuePtr DeserializeText(std::string_view text);
TJSONValuePtr DeserializeStream(TStream& stream);  // text, of which it may read ahead
TJSONValuePtr DeserializeBson(TStream& stream);    // one document and not a byte more
TJSONValuePtr DeserializeBson(TByteView document);
TJSONValuePtr DeserializeFromReader(TCustomJSONReader& reader, TJSONTag tag);  // `tag` was read

// A stream is written from its position on and ends behind that.
std::string SerializeToText(const TJSONValue& value);
void SerializeToStream(const TJSONValue& value, TStream& stream);  // as text
TBytes SerializeToBson(const TJSONValue& value);                   // of an object or an array
void SerializeToBson(const TJSONValue& value, TStream& stream);

class TJSONNull : public TJSONValueOf<TJSONNull, TJSONTag::jtNull> {
 public:
  void Write(TCustomJSONWriter& writer) const override { writer.WriteNull(); }
};
class TJSONUndefined : public TJSONValueOf<TJSONUndefined, TJSONTag::jtUndefined, TJSONNull> {
 public:
  void Write(TCustomJSONWriter& writer) const override { writer.WriteUndefined(); }
};
class TJSONMinKey : public TJSONValueOf<TJSONMinKey, TJSONTag::jtMinKey, TJSONNull> {
 public:
  void Write(TCustomJSONWriter& writer) const override { writer.WriteMinKey(); }
};
class TJSONMaxKey : public TJSONValueOf<TJSONMaxKey, TJSONTag::jtMaxKey, TJSONNull> {
 public:
  void Write(TCustomJSONWriter& writer) const override { writer.WriteMaxKey(); }
};

class TJSONString : public TJSONValueOf<TJSONString, TJSONTag::jtString> {
 public:
  explicit TJSONString(std::string value = {}) : value_(std::move(value)) {}
  std::string AsString() const override { return value_; }
  void Write(TCustomJSONWriter& writer) const override { writer.WriteString(value_); }

  const std::string& GetValue() const { return value_; }
  void SetValue(std::string value) { value_ = std::move(value); }
  std::u16string GetWideValue() const { return Utf8ToUtf16(value_); }
  void SetWideValue(std::u16string_view value) { value_ = Utf16ToUtf8(value); }

 private:
  std::string value_;
};

// Kept as text, so that no digit is lost. Writing one that is no number throws JSONException.
class TJSONNumber : public TJSONValueOf<TJSONNumber, TJSONTag::jtNumber, TJSONString> {
 public:
  explicit TJSONNumber(std::string text = "0") : TJSONValueOf(std::move(text)) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteNumber(GetValue()); }
};
class TJSONDecimal128 : public TJSONValueOf<TJSONDecimal128, TJSONTag::jtDecimal128, TJSONString> {
 public:
  explicit TJSONDecimal128(std::string text = "0") : TJSONValueOf(std::move(text)) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteDecimal128(GetValue()); }
};

class TJSONBoolean : public TJSONValueOf<TJSONBoolean, TJSONTag::jtBoolean> {
 public:
  bool Value;
  explicit TJSONBoolean(bool value = false) : Value(value) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteBoolean(Value); }
};
class TJSONInt32 : public TJSONValueOf<TJSONInt32, TJSONTag::jtInt32> {
 public:
  std::int32_t Value;
  explicit TJSONInt32(std::int32_t value = 0) : Value(value) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteInt32(Value); }
};
// Extended JSON: as text {"$numberLong":"5"}. TJSONNumber writes plain numbers.
class TJSONInt64 : public TJSONValueOf<TJSONInt64, TJSONTag::jtInt64> {
 public:
  std::int64_t Value;
  explicit TJSONInt64(std::int64_t value = 0) : Value(value) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteInt64(Value, true); }
};
class TJSONDouble : public TJSONValueOf<TJSONDouble, TJSONTag::jtDouble> {
 public:
  double Value;
  explicit TJSONDouble(double value = 0) : Value(value) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteDouble(Value); }
};
class TJSONObjectId : public TJSONValueOf<TJSONObjectId, TJSONTag::jtObjectId> {
 public:
  TObjectIdBytes Value;
  explicit TJSONObjectId(const TObjectIdBytes& value = {}) : Value(value) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteObjectId(Value); }
};

class TJSONDateTime : public TJSONValueOf<TJSONDateTime, TJSONTag::jtDateTime> {
 public:
  std::int64_t Milliseconds;  // since 1970, in UTC
  explicit TJSONDateTime(std::int64_t milliseconds = 0) : Milliseconds(milliseconds) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteDateTime(Milliseconds); }

  TDateTime GetValue() const;  // EConvertError outside the years 1 to 9999
  void SetValue(TDateTime value);
};

class TJSONTimestamp : public TJSONValueOf<TJSONTimestamp, TJSONTag::jtTimestamp> {
 public:
  std::uint32_t Time, Increment;
  explicit TJSONTimestamp(std::uint32_t time = 0, std::uint32_t increment = 0)
      : Time(time), Increment(increment) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteTimestamp(Time, Increment); }
};
class TJSONBinary : public TJSONValueOf<TJSONBinary, TJSONTag::jtBinary> {
 public:
  TBytes Data;
  std::uint8_t SubType;
  explicit TJSONBinary(TBytes data = {}, std::uint8_t subType = 0)
      : Data(std::move(data)), SubType(subType) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteBinary(Data, SubType); }
};
class TJSONRegex : public TJSONValueOf<TJSONRegex, TJSONTag::jtRegex> {
 public:
  std::string Pattern, Options;
  explicit TJSONRegex(std::string pattern = {}, std::string options = {})
      : Pattern(std::move(pattern)), Options(std::move(options)) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteRegex(Pattern, Options); }
};
class TJSONDBPointer : public TJSONValueOf<TJSONDBPointer, TJSONTag::jtDBPointer> {
 public:
  std::string Ref;
  TObjectIdBytes Id;
  explicit TJSONDBPointer(std::string ref = {}, const TObjectIdBytes& id = {})
      : Ref(std::move(ref)), Id(id) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteDBPointer(Ref, Id); }
};

struct TJSONPair {
  std::string Name;
  TJSONValuePtr Value;  // never null
};

// Where an object or array stood in what it was read from, from the blanks before it to its end.
struct TJSONSourcePart {
  std::int64_t StartPosition = 0, EndPosition = 0;
};

class TJSONObject : public TJSONValueOf<TJSONObject, TJSONTag::jtObject> {
 public:
  TJSONSourcePart Source;  // a copy has none
  TJSONObject() = default;
  TJSONObject(const TJSONObject& other);
  TJSONObject& operator=(const TJSONObject& source);  // as Assign does
  void Write(TCustomJSONWriter& writer) const override;
  bool IsEqual(const TJSONValue& other) const override;
  std::size_t GetCount() const override { return pairs_.size(); }
  TJSONValue& GetItem(std::size_t index) const override { return *pairs_.at(index).Value; }
  std::string GetItemName(std::size_t index) const override { return pairs_.at(index).Name; }

  // In their order; a name may occur more than once. Adding and removing moves the pairs.
  const std::vector<TJSONPair>& GetPairs() const { return pairs_; }
  void AddPair(std::string name, TJSONValuePtr value);
  const TJSONPair* FindPair(std::string_view name) const;  // the first, in any case; null for none
  void RemovePair(const TJSONPair& pair);
  void SetItem(std::size_t index, TJSONValuePtr value);  // in place of the value there
  void SetItemName(std::size_t index, std::string name) { pairs_.at(index).Name = std::move(name); }
  void Clear() { pairs_.clear(); }

 private:
  std::vector<TJSONPair> pairs_;
};

class TJSONArray : public TJSONValueOf<TJSONArray, TJSONTag::jtArray> {
 public:
  TJSONSourcePart Source;  // a copy has none
  TJSONArray() = default;
  TJSONArray(const TJSONArray& other);
  TJSONArray& operator=(const TJSONArray& source);  // as Assign does
  void Write(TCustomJSONWriter& writer) const override;
  bool IsEqual(const TJSONValue& other) const override;
  std::size_t GetCount() const override { return elements_.size(); }
  TJSONValue& GetItem(std::size_t index) const override { return *elements_.at(index); }
  std::string GetItemName(std::size_t index) const override { return std::to_string(index); }

  std::size_t AddElement(TJSONValuePtr value);  // its index
  void RemoveElement(const TJSONValue& value);
  void SetItem(std::size_t index, TJSONValuePtr value);  // in place of the value there
  void Clear() { elements_.clear(); }

 private:
  std::vector<TJSONValuePtr> elements_;
};

class TJSONJavaCode : public TJSONValueOf<TJSONJavaCode, TJSONTag::jtJavaCode> {
 public:
  std::string Code;
  explicit TJSONJavaCode(std::string code = {}) : Code(std::move(code)) {}
  void Write(TCustomJSONWriter& writer) const override { writer.WriteJavaCode(Code); }
};
class TJSONJavaScopeCode
    : public TJSONValueOf<TJSONJavaScopeCode, TJSONTag::jtJavaScopeCode, TJSONJavaCode> {
 public:
  TJSONObject Scope;
  explicit TJSONJavaScopeCode(std::string code = {}) : TJSONValueOf(std::move(code)) {
    Adopt(Scope, 0);
  }
  TJSONJavaScopeCode(const TJSONJavaScopeCode& other) : TJSONValueOf(other), Scope(other.Scope) {
    Adopt(Scope, 0);
  }
  TJSONJavaScopeCode& operator=(const TJSONJavaScopeCode&) = default;
  void Write(TCustomJSONWriter& writer) const override;
  std::size_t GetCount() const override { return 1; }
  TJSONValue& GetItem(std::size_t) const override { return const_cast<TJSONObject&>(Scope); }
  std::string GetItemName(std::size_t) const override { return "scope"; }
};

}  // namespace vornask
