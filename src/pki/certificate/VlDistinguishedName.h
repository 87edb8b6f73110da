// Names of subjects and issuers: C=DE; O=Sample; OU=Unit, CN=server1
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlASN1Attribute.h"

namespace vornask {

// One level of a name, mostly with a single attribute.
struct TVlRelativeDistinguishedName {
  std::vector<TVlASN1Attribute> Attributes;

  static TVlRelativeDistinguishedName Parse(const TVlLexemInfo& node);
  TBytes Encode() const;
  std::string GetText() const;

  // The order of the attributes doesn't count; the type and every byte of their values does.
  friend bool operator==(const TVlRelativeDistinguishedName& a,
                         const TVlRelativeDistinguishedName& b);
};

class TVlDistinguishedName {
 public:
  std::vector<TVlRelativeDistinguishedName> Levels;  // from the widest down, as they are encoded

  static TVlDistinguishedName Parse(const TVlLexemInfo& node);
  // False, and nothing changed, for bytes that are no name.
  [[nodiscard]] bool Decode(TByteView der);
  TBytes Encode() const;

  void AddAttribute(std::string_view oid, std::string_view text, TVlASN1DataType type);
  // The attributes of all levels, counted through.
  std::size_t GetAttributeCount() const;
  const TVlASN1Attribute& GetAttribute(std::size_t index) const;  // ERangeError
  std::optional<std::size_t> IndexOf(std::string_view oidOrName) const;
  // The first attribute of a type, given as 2.5.4.3 or CN; null when missing.
  const TVlASN1Attribute* FindAttribute(std::string_view oidOrName) const;
  std::string GetAttributeByOid(std::string_view oidOrName) const;  // seDistinguishedNameNotFound
  // To show, not to compare or take apart: nothing in it is quoted.
  std::string GetText() const;

  bool operator==(const TVlDistinguishedName&) const = default;
};

}  // namespace vornask
