// Attributes: a type with one value, as names have them, and with several, as messages have them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlOId.h"

namespace vornask {

// A value of any type. It stays as it was read, so that it is written back alike.
class TVlASN1Value {
 public:
  TVlASN1Value(TVlASN1DataType type, TByteView content);
  TVlASN1Value(TVlASN1DataType type, std::string_view text);
  explicit TVlASN1Value(const TVlLexemInfo& node);

  TVlASN1DataType GetDataType() const { return type_; }
  const TBytes& GetEncodedData() const { return encoded_; }
  TByteView GetContent() const;  // empty when absent
  std::string GetAsString() const;

  // The same type and the same bytes: "abc" as UTF8String and as PrintableString differ.
  friend bool operator==(const TVlASN1Value&, const TVlASN1Value&) = default;

 private:
  TVlASN1DataType type_;
  TBytes encoded_;
};

struct TVlASN1Attribute {
  TVlOId OId;
  TVlASN1Value Value;

  static TVlASN1Attribute Parse(const TVlLexemInfo& node);  // "AttrType" and "AttrValue"
  TBytes Encode() const;                                    // both, without a wrapper

  bool operator==(const TVlASN1Attribute&) const = default;
};

struct TVlPKCS7Attribute {
  TVlOId OId;
  std::vector<TVlASN1Value> Values;

  static TVlPKCS7Attribute Parse(const TVlLexemInfo& node);  // "Type" and "Values"
  TBytes Encode() const;

  bool operator==(const TVlPKCS7Attribute&) const = default;
};

using TVlPKCS7Attributes = std::vector<TVlPKCS7Attribute>;

TVlPKCS7Attributes ParsePKCS7Attributes(const TVlLexemInfo& node);
// In the order of the list, as `description`: a plain set, or signed or unsigned attributes.
TBytes EncodePKCS7Attributes(
    const TVlPKCS7Attributes& attributes,
    TVlASN1Description description = TVlASN1Description::asn1_ATTRIBUTES_DESC);

}  // namespace vornask
