// Reads a BSON document. Each part that tells its length is read within it, and must fill it. Of a
// stream no byte behind the document is read, and memory grows only with what arrives.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "json/JSONInput.h"
#include "json/JSONReader.h"

namespace vornask {

class TJSONBinaryReader : public TCustomJSONReader {
 public:
  // Either must outlive the reader.
  explicit TJSONBinaryReader(TByteView document);
  explicit TJSONBinaryReader(TStream& stream);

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
  std::int64_t GetPosition() const override { return input_.GetPosition(); }

 private:
  std::int64_t BytesLeft() const { return parts_.back() - GetPosition(); }  // of the part
  void EnterPart();                                                         // its length comes next
  void LeavePart();
  std::string_view Take(std::size_t count);
  std::string TakeText(std::size_t count);  // with its zero at the end
  template <class T>
  T Read();
  std::string ReadCString();

  TJSONInput input_;
  std::vector<std::int64_t> parts_;  // where each ends, the innermost last
  TJSONTag tag_;                     // of the value that comes next
};

}  // namespace vornask
