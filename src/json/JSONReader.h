// Where values are read from, piece by piece: JSON text (TJSONTextReader) or a BSON document
// (TJSONBinaryReader). ReadTag, ReadMember and ReadElement say what comes next, and the operation
// for that kind must follow:
//
//   if (reader.ReadTag() != TJSONTag::jtObject) ...
//   while (reader.ReadMember(name, tag))
//     if (name == "id" && tag == TJSONTag::jtNumber) id = reader.ReadNumber();
//     else reader.SkipValue(tag);
//
// Whatever is malformed, cut short or nested deeper than kMaxJSONDepth throws JSONException; the
// reader is of no use after it.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/Bytes.h"
#include "foundation/Text.h"
#include "json/JSONTags.h"

namespace vornask {

// Text from outside may be no UTF-8, which all text of the system is: what isn't becomes U+FFFD.
inline void MakeUtf8(std::string& text) {
  if (!IsUtf8(text)) text = Utf16ToUtf8(Utf8ToUtf16(text));
}

class TCustomJSONReader {
 public:
  struct TTimestamp {
    std::uint32_t Time, Increment;
  };
  struct TBinary {
    TBytes Bytes;
    std::uint8_t SubType = 0;
  };
  struct TRegex {
    std::string Pattern, Options;
  };
  struct TDBPointer {
    std::string Ref;
    TObjectIdBytes Id;
  };

  virtual ~TCustomJSONReader() = default;

  // The kind of the outermost value. In text it may be a mere token, or jtNone at the end and for
  // what is none.
  virtual TJSONTag ReadTag() = 0;
  // Within an object: the next member's name and the kind of its value. False at its end.
  virtual bool ReadMember(std::string& name, TJSONTag& tag) = 0;
  // Within an array, likewise.
  virtual bool ReadElement(TJSONTag& tag) = 0;

  virtual std::string ReadString() = 0;
  virtual std::string ReadNumber() = 0;  // as text, which NumberKindOf takes for a number
  virtual bool ReadBoolean() = 0;
  virtual TObjectIdBytes ReadObjectId() = 0;
  virtual std::int32_t ReadInt32() = 0;
  virtual std::int64_t ReadInt64() = 0;
  virtual double ReadDouble() = 0;
  virtual std::string ReadDecimal128() = 0;
  virtual std::int64_t ReadDateTime() = 0;  // milliseconds since 1970, in UTC
  virtual TTimestamp ReadTimestamp() = 0;
  virtual TBinary ReadBinary() = 0;
  virtual TRegex ReadRegex() = 0;
  virtual TDBPointer ReadDBPointer() = 0;
  // Code, with or without a scope. True when a scope follows: an object, of which ReadMember gives
  // the members, and then ReadJavaCodeEnd.
  virtual bool ReadJavaCode(std::string& code) = 0;
  virtual void ReadJavaCodeEnd() = 0;

  // Passes over a value of any kind.
  void SkipValue(TJSONTag tag);

  // Bytes read so far, of the text, the document or the stream.
  virtual std::int64_t GetPosition() const = 0;
  // That before the value which was announced last, and the blanks in front of it.
  std::int64_t GetTokenPosition() const { return tokenPosition_; }

 protected:
  std::int64_t tokenPosition_ = 0;
};

}  // namespace vornask
