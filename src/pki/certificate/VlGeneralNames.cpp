#include "pki/certificate/VlGeneralNames.h"

#include <algorithm>

#include "foundation/JoinTexts.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

std::string PairText(const TVlLexemInfo& node, std::string_view first, std::string_view second) {
  return node.GetValueByName(first).GetAsString() + "=" + node.GetValueByName(second).GetAsString();
}

bool IsKind(const TVlGeneralName& name, std::string_view kind) {
  return SameTextAscii(name.Kind, kind);
}

}  // namespace

TVlGeneralName TVlGeneralName::Parse(const TVlLexemInfo& node) {
  TVlGeneralName name;
  name.Kind = node.GetName();
  if (name.Kind == "DirectoryName") {
    name.DirectoryName = TVlDistinguishedName::Parse(node);
    name.Value = name.DirectoryName.GetText();
  } else if (name.Kind == "OtherName") {
    name.Value = PairText(node, "TypeId", "Value");
  } else if (name.Kind == "EdiPartyName") {
    name.Value = PairText(node, "NameAssigner", "PartyName");
  } else {
    name.Value = node.GetAsString();
  }
  return name;
}

std::string TVlGeneralName::GetText() const {
  if (Kind.empty()) return Value;
  if (IsKind(*this, "DirectoryName")) return "Directory Address: " + Value;
  const bool isPair = IsKind(*this, "OtherName") || IsKind(*this, "EdiPartyName");
  return Kind + (isPair || IsKind(*this, "Relative Name") ? ": " : "=") + Value;
}

bool operator==(const TVlGeneralName& a, const TVlGeneralName& b) {
  if (IsKind(a, "DirectoryName") && IsKind(b, "DirectoryName"))
    return a.DirectoryName == b.DirectoryName;
  return SameTextAscii(a.Value, b.Value);
}

TVlGeneralNames TVlGeneralNames::Parse(const TVlLexemInfo& node) {
  TVlGeneralNames names;
  for (const TVlLexemInfo& item : node.GetItems())
    names.Add(TVlGeneralName::Parse(item.GetValueByName("Name")));
  return names;
}

const TVlGeneralName* TVlGeneralNames::FindByKind(std::string_view kind) const {
  const auto found = std::find_if(begin(), end(), [=](const auto& n) { return IsKind(n, kind); });
  return found == end() ? nullptr : &*found;
}

bool TVlGeneralNames::ContainsDirectoryName(const TVlDistinguishedName& name) const {
  // Names of other kinds have an empty directory name.
  return !name.Levels.empty() &&
         std::any_of(begin(), end(), [&](const auto& n) { return n.DirectoryName == name; });
}

std::string TVlGeneralNames::GetText() const {
  return JoinTexts(names_, "; ", [](const TVlGeneralName& name) { return name.GetText(); });
}

}  // namespace vornask
