// Names of any kind: hosts, addresses, directory names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlDistinguishedName.h"

namespace vornask {

struct TVlGeneralName {
  // OtherName, Rfc822Name, DNSName, X400Address, DirectoryName, EdiPartyName, URL, IPAddress,
  // RegisteredID, or "Relative Name" for one below a list's issuer.
  std::string Kind;
  std::string Value;  // an IPAddress as "7f 00 00 01"
  TVlDistinguishedName DirectoryName;

  static TVlGeneralName Parse(const TVlLexemInfo& node);
  std::string GetText() const;

  // Directory names are compared as such, all others by their values, in either case and whatever
  // their kinds.
  friend bool operator==(const TVlGeneralName& a, const TVlGeneralName& b);
};

class TVlGeneralNames {
 public:
  static TVlGeneralNames Parse(const TVlLexemInfo& node);  // empty for an absent field

  void Add(TVlGeneralName name) { names_.push_back(std::move(name)); }
  std::size_t GetCount() const { return names_.size(); }
  TVlGeneralName& operator[](std::size_t index) { return names_.at(index); }
  const TVlGeneralName& operator[](std::size_t index) const { return names_.at(index); }
  auto begin() const { return names_.begin(); }
  auto end() const { return names_.end(); }

  const TVlGeneralName* FindByKind(std::string_view kind) const;  // the first; null when missing
  bool ContainsDirectoryName(const TVlDistinguishedName& name) const;
  std::string GetText() const;

  bool operator==(const TVlGeneralNames&) const = default;

 private:
  std::vector<TVlGeneralName> names_;
};

}  // namespace vornask
