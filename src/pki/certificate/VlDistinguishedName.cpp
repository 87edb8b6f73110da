#include "pki/certificate/VlDistinguishedName.h"

#include <algorithm>
#include <tuple>

#include "foundation/JoinTexts.h"
#include "foundation/VlErrors.h"

namespace vornask {

TVlRelativeDistinguishedName TVlRelativeDistinguishedName::Parse(const TVlLexemInfo& node) {
  TVlRelativeDistinguishedName name;
  name.Attributes.reserve(node.GetCount());
  for (const TVlLexemInfo& item : node.GetItems())
    name.Attributes.push_back(TVlASN1Attribute::Parse(item));
  return name;
}

std::string TVlRelativeDistinguishedName::GetText() const {
  return JoinTexts(Attributes, ", ", [](const TVlASN1Attribute& attribute) {
    return std::string(attribute.OId.GetName()) + "=" + attribute.Value.GetAsString();
  });
}

bool operator==(const TVlRelativeDistinguishedName& a, const TVlRelativeDistinguishedName& b) {
  if (a.Attributes.size() != b.Attributes.size()) return false;
  if (a.Attributes == b.Attributes) return true;
  const auto sorted = [](const TVlRelativeDistinguishedName& name) {
    std::vector<std::pair<std::string_view, const TBytes*>> attributes;
    for (const TVlASN1Attribute& attribute : name.Attributes)
      attributes.emplace_back(attribute.OId.GetValue(), &attribute.Value.GetEncodedData());
    std::sort(attributes.begin(), attributes.end(), [](const auto& x, const auto& y) {
      return std::tie(x.first, *x.second) < std::tie(y.first, *y.second);
    });
    return attributes;
  };
  return std::ranges::equal(sorted(a), sorted(b), [](const auto& x, const auto& y) {
    return x.first == y.first && *x.second == *y.second;
  });
}

TVlDistinguishedName TVlDistinguishedName::Parse(const TVlLexemInfo& node) {
  TVlDistinguishedName name;
  name.Levels.reserve(node.GetCount());
  for (const TVlLexemInfo& item : node.GetItems())
    name.Levels.push_back(TVlRelativeDistinguishedName::Parse(item.GetValueByName("Attrs")));
  return name;
}

bool TVlDistinguishedName::Decode(TByteView der) {
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(TVlASN1Description::asn1_DISTINGUISHED_NAMES, der)) return false;
  *this = Parse(compiler.GetValueByName("Names"));
  return true;
}

TBytes TVlDistinguishedName::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_DISTINGUISHED_NAME_FORMAT);
  TVlLexemInfo& levels = compiler.GetRoot();
  levels.SetCount(Levels.size());
  for (std::size_t i = 0; i < Levels.size(); ++i) {
    const auto& attributes = Levels[i].Attributes;
    TVlLexemInfo& level = levels.GetItem(i).GetValueByName("Attrs");
    level.SetCount(attributes.size());
    for (std::size_t j = 0; j < attributes.size(); ++j)
      level.GetItem(j).GetValueByName("Attr").SetAsBytes(attributes[j].Encode());
  }
  return compiler.Build();
}

void TVlDistinguishedName::AddAttribute(std::string_view oid, std::string_view text,
                                        TVlASN1DataType type) {
  Levels.push_back({{{TVlOId(std::string(oid)), TVlASN1Value(type, text)}}});
}

const TVlASN1Attribute* TVlDistinguishedName::FindAttribute(std::string_view oidOrName) const {
  for (const auto& level : Levels)
    for (const TVlASN1Attribute& attribute : level.Attributes)
      if (attribute.OId.IsCalled(oidOrName)) return &attribute;
  return nullptr;
}

std::string TVlDistinguishedName::GetAttributeByOid(std::string_view oidOrName) const {
  const TVlASN1Attribute* attribute = FindAttribute(oidOrName);
  if (!attribute) throw EVlError::CreateFmt(TVlErrorCode::seDistinguishedNameNotFound, oidOrName);
  return attribute->Value.GetAsString();
}

std::string TVlDistinguishedName::GetText() const {
  return JoinTexts(Levels, "; ", [](const auto& level) { return level.GetText(); });
}

}  // namespace vornask
