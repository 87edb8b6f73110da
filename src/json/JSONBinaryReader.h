// Reads a BSON document. Each part that tells its length is read within it, and must fill it.
#pragma once

#include <string>
#include <vector>

#include "foundation/ByteReader.h"
#include "foundation/Stream.h"
#include "json/JSONReader.h"

namespace vornask {

// One document and not a byte more; the next may follow. Memory grows only with what arrives.
TBytes ReadBsonDocument(TStream& stream);

class TJSONBinaryReader : public TCustomJSONReader {
 public:
  explicit TJSONBinaryReader(TByteView document);  // must outlive the reader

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

 private:
  TByteReader& Part() { return parts_.back(); }
  void EnterPart();  // its length comes next
  void LeavePart();
  template <class T>
  T Read();
  std::string ReadCString();

  std::vector<TByteReader> parts_;  // the innermost last
  TJSONTag tag_;                    // of the value that comes next
};

}  // namespace vornask
