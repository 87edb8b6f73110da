// How the ends agree on a secret: groups, forms of points, and the public values of TLS 1.3.
#pragma once

#include <vector>

#include "tls/extensions/HelloExtension.h"
#include "tls/types/NamedGroups.h"

namespace vornask {

class TTLSSupportedGroupsExtension
    : public TTLSExtensionOf<TTLSSupportedGroupsExtension, TTLSExtensionType::etSupportedGroups> {
 public:
  std::uint16_t GreaseCode = 0;  // written first; 0 for none

  const std::vector<TVlKExNamedGroupType>& GetGroups() const { return groups_; }
  bool Contains(TVlKExNamedGroupType group) const;
  void AddGroup(TVlKExNamedGroupType group);  // seDuplicateKExNamedGroup
  void Clear() { groups_.clear(); }

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace) override;  // passes over unknown groups

 private:
  std::vector<TVlKExNamedGroupType> groups_;
};

// Written with the one format that all must know, uncompressed points.
class TTLSEllipticCurvePointFormatsExtension
    : public TTLSExtensionOf<TTLSEllipticCurvePointFormatsExtension,
                             TTLSExtensionType::etEllipticCurvePointFormats> {
 public:
  bool HasUncompressed = true;

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace) override;
};

class TTLSKeyShareExtension
    : public TTLSExtensionOf<TTLSKeyShareExtension, TTLSExtensionType::etKeyShare> {
 public:
  struct TEntry {
    TVlKExNamedGroupType Group;
    TBytes KeyExchange;  // the public value; empty in a HelloRetryRequest
  };
  // Those that a client offers; a server's one answer.
  std::vector<TEntry> Entries;
  std::uint16_t GreaseCode = 0;  // an entry before the others; 0 for none

  const TEntry* Find(TVlKExNamedGroupType group) const;  // null when absent

  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override;
  // Looks at no public value: whoever computes the secret with it does.
  void ReadBody(TByteReader& reader, TExtensionPlace place) override;
};

}  // namespace vornask
