#include "pki/certificate/VlDistinguishedName.h"

#include <algorithm>
#include <tuple>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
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

TBytes TVlRelativeDistinguishedName::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_RDN_FORMAT);
  TVlLexemInfo& list = compiler.GetRoot();
  list.SetCount(Attributes.size());
  for (std::size_t i = 0; i < Attributes.size(); ++i)
    list.GetItem(i).GetValueByName("Attr").SetAsBytes(Attributes[i].Encode());
  return compiler.Build();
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
  for (std::size_t i = 0; i < Levels.size(); ++i)
    levels.GetItem(i).SetEncodedData(Levels[i].Encode());
  return compiler.Build();
}

void TVlDistinguishedName::AddAttribute(std::string_view oid, std::string_view text,
                                        TVlASN1DataType type) {
  Levels.push_back({{{TVlOId(std::string(oid)), TVlASN1Value(type, text)}}});
}

std::size_t TVlDistinguishedName::GetAttributeCount() const {
  std::size_t count = 0;
  for (const auto& level : Levels) count += level.Attributes.size();
  return count;
}

const TVlASN1Attribute& TVlDistinguishedName::GetAttribute(std::size_t index) const {
  std::size_t rest = index;
  for (const auto& level : Levels) {
    if (rest < level.Attributes.size()) return level.Attributes[rest];
    rest -= level.Attributes.size();
  }
  throw ERangeError(Format("List index out of bounds (%d)", index));
}

std::optional<std::size_t> TVlDistinguishedName::IndexOf(std::string_view oidOrName) const {
  std::size_t index = 0;
  for (const auto& level : Levels) {
    for (const TVlASN1Attribute& attribute : level.Attributes) {
      if (attribute.OId.IsCalled(oidOrName)) return index;
      ++index;
    }
  }
  return std::nullopt;
}

const TVlASN1Attribute* TVlDistinguishedName::FindAttribute(std::string_view oidOrName) const {
  const auto index = IndexOf(oidOrName);
  return index ? &GetAttribute(*index) : nullptr;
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
