// ASN.1 structures as trees of named fields: read from DER or BER, or filled and written as DER.
//
// A structure is one of the descriptions in ASN1Descriptions.def. To read one, call ParseData and
// ask the fields for their values; they lie in the bytes that were parsed, which must outlive the
// compiler. To write one, call Parse, fill the fields and call Build; those left alone are left
// out. A tree that was read can be changed and built too.
//
// Reading is const: threads may share a tree, unless it reads from a stream.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/Stream.h"
#include "foundation/StreamUtils.h"
#include "pki/asn1/ASN1Types.h"

namespace vornask {

enum class TVlASN1Description : std::uint8_t {
#define ASN1_FRAGMENT(name, text)
#define ASN1_DESCRIPTION(name, text) name,
#include "pki/asn1/ASN1Descriptions.def"
#undef ASN1_FRAGMENT
#undef ASN1_DESCRIPTION
};

struct TLexemPattern;
class TASN1Source;

class TVlLexemInfo {
 public:
  explicit TVlLexemInfo(const TLexemPattern& pattern);

  std::string_view GetName() const;  // of a chosen alternative, its own
  bool GetIsNull() const;            // absent
  TVlASN1DataType GetDataType() const { return type_; }
  // For a field of any type, and one of several plain types, before its value. seDataTypeIsSet
  void SetDataType(TVlASN1DataType type);

  // The field of that name, in either case, at any depth; of a CHOICE its chosen alternative. The
  // fields of a list's elements are found, those of a CHOICE without a choice aren't.
  // seLexemNotFound
  const TVlLexemInfo& GetValueByName(std::string_view name) const;
  TVlLexemInfo& GetValueByName(std::string_view name);

  // The elements of a list. To fill one, set their number first, which may move them.
  std::size_t GetCount() const;
  void SetCount(std::size_t count);
  const TVlLexemInfo& GetItem(std::size_t index) const;
  TVlLexemInfo& GetItem(std::size_t index);
  std::span<const TVlLexemInfo> GetItems() const;

  void SelectChoice(std::string_view name);  // before a CHOICE is filled

  // Values. A type that doesn't hold such a value throws seCannotConvert.
  TBytes GetAsBytes() const;  // the content; of a BIT STRING without the count of unused bits
  std::string GetAsString() const;
  std::string GetAsOID() const;
  std::int64_t GetAsInteger() const;  // without sign, as all numbers here
  TBytes GetAsIntegerBytes() const;   // highest first, without leading zeros
  bool GetAsBoolean() const;          // false when absent
  std::optional<std::chrono::sys_seconds> GetAsDateTime() const;  // none when absent
  void SetAsBytes(TByteView value);
  void SetAsString(std::string_view value);
  void SetAsOID(std::string_view value);
  void SetAsInteger(std::int64_t value);
  void SetAsIntegerBytes(TByteView value);
  void SetAsBoolean(bool value);
  void SetAsDateTime(std::chrono::sys_seconds value);

  // Tag, length and content as they were read, an explicit tag included: what signatures cover.
  TBytes GetEncodedData() const;
  void SetEncodedData(TByteView der);
  // The same and GetAsBytes without a copy, for a tree that was read from bytes. An octet string in
  // parts has no view of its value.
  TByteView ViewAsBytes() const;
  TByteView ViewEncodedData() const;

  // Long contents, which stay in their stream. BER may split an octet string into parts, each with
  // a header of its own; the second form calls back for what they hold.
  TVlStreamInfo GetValueLocation() const;
  void ForEachPart(const std::function<void(const TVlStreamInfo&)>& part) const;
  bool GetIsInStream() const;
  // The content is written by the caller: Build leaves it out, but counts it, and GetOffset tells
  // where in the result it belongs.
  void SetPreDefinedSize(std::int64_t size);
  std::int64_t GetOffset() const { return offset_; }

 private:
  friend class TASN1Decoder;
  friend class TASN1Builder;
  friend class TVlASN1Compiler;

  const TVlLexemInfo* FindLexem(std::string_view name) const;
  const TVlLexemInfo& Actual() const;
  void MakeFields();
  TVlLexemInfo& AddElement();
  TVlLexemInfo& Choose(const TLexemPattern& alternative);
  bool HasValue() const;
  // The content octets; `buffer` holds them where they don't lie in one piece.
  TByteView Content(TBytes& buffer) const;
  void SetData(TBytes data);

  const TLexemPattern* pattern_;
  const TASN1Source* source_ = nullptr;  // null: not read
  // Where it was read: its first tag, its content and how long both are.
  std::int64_t offset_ = 0, contentOffset_ = 0, encodedSize_ = 0, size_ = 0;
  TBytes data_;                         // a value that was set
  std::vector<TVlLexemInfo> children_;  // fields, elements of a list, or the chosen alternative
  TVlASN1DataType type_;
  bool isElement_ = false;  // an element of the list that the pattern describes
  bool isPresent_ = false;
  bool isInParts_ = false;  // an octet string that BER has split
  bool hasData_ = false, isEncodedData_ = false, isPreDefined_ = false;
};

class TVlASN1Compiler {
 public:
  TVlASN1Compiler();
  TVlASN1Compiler(TVlASN1Compiler&&) noexcept;
  TVlASN1Compiler& operator=(TVlASN1Compiler&&) noexcept;
  ~TVlASN1Compiler();

  void Parse(TVlASN1Description description);  // an empty tree, to fill and Build
  // False when the bytes don't fit; EVlError when they are no BER. What follows the structure isn't
  // looked at.
  [[nodiscard]] bool ParseData(TVlASN1Description description, TByteView bytes);
  [[nodiscard]] bool ParseStream(TVlASN1Description description, TStream& stream);

  TVlLexemInfo& GetRoot();  // the first field; seInternalError without a tree
  const TVlLexemInfo& GetRoot() const;
  const TVlLexemInfo& GetValueByName(std::string_view name) const;
  TVlLexemInfo& GetValueByName(std::string_view name);

  TBytes Build();

 private:
  bool Decode(TVlASN1Description description, std::unique_ptr<TASN1Source> source);
  const TVlLexemInfo& Tree() const;

  std::unique_ptr<TASN1Source> source_;
  std::unique_ptr<TVlLexemInfo> tree_;  // holds the description's items
};

}  // namespace vornask
