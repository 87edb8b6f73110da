#include "pki/certificate/VlASN1Attribute.h"

#include "pki/asn1/ASN1Builder.h"
#include "pki/asn1/ASN1Values.h"
#include "pki/asn1/DerReader.h"

namespace vornask {

TVlASN1Value::TVlASN1Value(TVlASN1DataType type, TByteView content)
    : type_(type), encoded_(TASN1Builder::BuildElement(TagOfType(type), content)) {}

TVlASN1Value::TVlASN1Value(TVlASN1DataType type, std::string_view text)
    : TVlASN1Value(type, TVlASN1Writer::WriteString(type, text)) {}

TVlASN1Value::TVlASN1Value(const TVlLexemInfo& node)
    : type_(node.GetDataType()), encoded_(node.GetEncodedData()) {}

TByteView TVlASN1Value::GetContent() const {
  if (encoded_.empty()) return {};
  const auto header = TElementHeader::Parse(encoded_);
  const TByteView content = TByteView(encoded_).subspan(header.Size);
  constexpr std::size_t kEndMarkSize = 2;  // in place of a length
  return header.Length ? content : content.first(content.size() - kEndMarkSize);
}

std::string TVlASN1Value::GetAsString() const {
  return TVlASN1Reader::ReadString(type_, GetContent());
}

TVlASN1Attribute TVlASN1Attribute::Parse(const TVlLexemInfo& node) {
  return {TVlOId(node.GetValueByName("AttrType").GetAsOID()),
          TVlASN1Value(node.GetValueByName("AttrValue"))};
}

TBytes TVlASN1Attribute::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_ATTR_AND_VALUE_DESC);
  compiler.GetValueByName("AttrType").SetAsOID(OId.GetValue());
  compiler.GetValueByName("AttrValue").SetEncodedData(Value.GetEncodedData());
  return compiler.Build();
}

TVlPKCS7Attribute TVlPKCS7Attribute::Parse(const TVlLexemInfo& node) {
  TVlPKCS7Attribute attribute{TVlOId(node.GetValueByName("Type").GetAsOID()), {}};
  const TVlLexemInfo& values = node.GetValueByName("Values");
  for (const TVlLexemInfo& item : values.GetItems())
    attribute.Values.emplace_back(item.GetValueByName("Value"));
  return attribute;
}

TBytes TVlPKCS7Attribute::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_ATTRIBUTE_DESC);
  compiler.GetValueByName("Type").SetAsOID(OId.GetValue());
  TVlLexemInfo& values = compiler.GetValueByName("Values");
  values.SetCount(Values.size());
  for (std::size_t i = 0; i < Values.size(); ++i)
    values.GetItem(i).SetEncodedData(Values[i].GetEncodedData());
  return compiler.Build();
}

TVlPKCS7Attributes ParsePKCS7Attributes(const TVlLexemInfo& node) {
  TVlPKCS7Attributes attributes;
  for (const TVlLexemInfo& item : node.GetItems())
    attributes.push_back(TVlPKCS7Attribute::Parse(item));
  return attributes;
}

TBytes EncodePKCS7Attributes(const TVlPKCS7Attributes& attributes, TVlASN1Description description) {
  TVlASN1Compiler compiler;
  compiler.Parse(description);
  TVlLexemInfo& list = compiler.GetRoot();
  list.SetCount(attributes.size());
  for (std::size_t i = 0; i < attributes.size(); ++i)
    list.GetItem(i).SetEncodedData(attributes[i].Encode());
  return compiler.Build();
}

}  // namespace vornask
