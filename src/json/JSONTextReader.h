// Reads JSON text, extended JSON included. It is lenient as people are: words without quotes are
// texts, dates like 2024-01-31 too, commas may be missing or repeated, and words count in any case.
// Comments and single quotes are refused.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

#include "json/JSONReader.h"
#include "json/JSONScanner.h"

namespace vornask {

class TJSONTextReader : public TCustomJSONReader {
 public:
  // Either must outlive the reader. Of a stream, as many bytes are read from its position on, some
  // of them ahead; positions count from there.
  explicit TJSONTextReader(std::string_view text) : scanner_(text) {}
  explicit TJSONTextReader(TStream& stream,
                           std::int64_t count = std::numeric_limits<std::int64_t>::max())
      : scanner_(stream, count) {}

  TJSONTag ReadTag() override;
  bool ReadMember(std::string& name, TJSONTag& tag) override;
  bool ReadElement(TJSONTag& tag) override;
  std::string ReadString() override;
  std::string ReadNumber() override;
  bool ReadBoolean() override;
  TObjectIdBytes ReadObjectId() override;
  std::int32_t ReadInt32() override;
  std::int64_t ReadInt64() override;
  double ReadDouble() override;
  std::string ReadDecimal128() override;
  std::int64_t ReadDateTime() override;
  TTimestamp ReadTimestamp() override;
  TBinary ReadBinary() override;
  TRegex ReadRegex() override;
  TDBPointer ReadDBPointer() override;
  bool ReadJavaCode(std::string& code) override;
  void ReadJavaCodeEnd() override;
  std::int64_t GetPosition() const override { return scanner_.GetPosition(); }

 private:
  void Enter();
  bool TakeEnd(char bracket);  // behind any commas
  // An object whose first name says what it stands for is extended JSON. The scanner then stands
  // behind that name.
  TJSONTag ReadObjectTag();
  TJSONTag FindObjectTag();
  TJSONTag ReadWordTag();
  TJSONTag ReadDigitTag();
  bool TakeDBPointer();
  std::string ReadTagged(std::string_view message);  // its only text, and the end
  // Two texts with names, in any order, and the end.
  bool TakeTexts(std::string_view firstName, std::string& first, std::string_view secondName,
                 std::string& second);

  TJSONScanner scanner_;
  std::size_t depth_ = 0;
  std::size_t plainNumber_ = 0;  // length of the number that comes next, if it is known
  TDBPointer dbPointer_;         // read in advance: only its end shows that it is one
};

}  // namespace vornask
