// Descriptions are compiled once and shared; a tree refers to them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Stream.h"
#include "foundation/StreamUtils.h"

namespace vornask {

enum class TVlASN1Description : std::uint8_t;  // the 80 structures

class TVlLexemInfo {  // reading is const, so that threads may share a decoded tree
 public:
  bool GetIsNull() const;
  const TVlLexemInfo& GetValueByName(std::string_view name) const;  // at any depth; seLexemNotFound
  TVlLexemInfo& GetValueByName(std::string_view name);              // to fill it
  std::size_t GetCount() const;
  void SetCount(std::size_t count);          // elements of an array, before they are filled
  void SelectChoice(std::string_view name);  // before a CHOICE is filled
  std::int64_t GetOffset() const;            // after Build: where streamed content belongs
  const TVlLexemInfo& GetItem(std::size_t index) const;
  TVlLexemInfo& GetItem(std::size_t index);
  TBytes GetAsBytes()
      const;  // also AsString, AsOID, AsInteger, AsBoolean, AsDateTime; each with its setter
  void SetAsBytes(TByteView value);
  TBytes GetEncodedData()
      const;  // tag, length and content as they were read: what signatures cover
  void SetEncodedData(TByteView der);
  TVlStreamInfo GetValueLocation() const;
  void SetPreDefinedSize(std::int64_t size);  // the caller streams the content
};
class TVlASN1Compiler {
 public:
  void Parse(TVlASN1Description description);  // an empty tree, to fill and Build
  // False when the bytes don't fit; EVlError when they are no BER. They must outlive the tree.
  [[nodiscard]] bool ParseData(TVlASN1Description description, TByteView bytes);
  [[nodiscard]] bool ParseStream(TVlASN1Description description, TStream& stream);
  TVlLexemInfo& GetRoot();
  TBytes Build();
};

}  // namespace vornask
