// The entries of a revocation list, found by their serial numbers. Lists of a million entries are
// common; they stay as they were read, and only their places are noted.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/Bytes.h"
#include "pki/certificate/CRLExtensions.h"

namespace vornask {

class TRevokedEntries {
 public:
  // The content of the list's SEQUENCE OF, which must outlive it. seWrongDataFormat
  explicit TRevokedEntries(TByteView list);

  // Why the certificate is in the list; nothing when it isn't.
  std::optional<TVlCRLReason> Find(TByteView serialNumber, const TVlDistinguishedName& issuer,
                                   const TVlDistinguishedName& listIssuer) const;

 private:
  // A list may hold certificates of several issuers: one named in an entry counts from there on.
  struct TIssuerChange {
    std::uint32_t Position;
    TVlGeneralNames Issuer;
  };

  void Insert(TByteView serialNumber, std::uint32_t position);
  bool IsOfIssuer(std::uint32_t position, const TVlDistinguishedName& issuer,
                  const TVlDistinguishedName& listIssuer) const;

  TByteView list_;
  std::vector<std::uint32_t> table_;  // a hash table of positions, each counted from 1; 0 is free
  std::vector<TIssuerChange> issuers_;
};

}  // namespace vornask
