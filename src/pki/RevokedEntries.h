// The entries of a revocation list, one after the other or found by their serial numbers. Lists of
// a million entries are common; they stay as they were read, and only their places are noted.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "foundation/Bytes.h"
#include "pki/asn1/DerReader.h"
#include "pki/certificate/CRLExtensions.h"

namespace vornask {

// Refers to the bytes of its list, which must outlive it.
class TVlRevokedCertificate {
 public:
  explicit TVlRevokedCertificate(const TDerElement& entry);  // seWrongDataFormat, as below

  std::string GetSerialNumber() const;  // 01AB, as certificates give it
  std::chrono::sys_seconds GetRevocationDate() const;
  TVlExtensions GetExtensions() const;

 private:
  friend class TRevokedEntries;

  TByteView serialNumber_, extensions_;
  TDerElement date_;
};

// To go through: for (const TVlRevokedCertificate& entry : list->GetRevokedCertificates())
class TVlRevokedCertificates {
 public:
  class TIterator {
   public:
    using difference_type = std::ptrdiff_t;
    using value_type = TVlRevokedCertificate;

    TIterator() = default;
    explicit TIterator(TByteView rest) : rest_(rest) {}
    TVlRevokedCertificate operator*() const {
      return TVlRevokedCertificate(TDerReader(rest_).Read());
    }
    TIterator& operator++() {
      rest_ = rest_.subspan(TDerReader(rest_).Read().Encoded.size());
      return *this;
    }
    TIterator operator++(int) {
      const TIterator before = *this;
      ++*this;
      return before;
    }
    bool operator==(const TIterator& other) const { return rest_.size() == other.rest_.size(); }

   private:
    TByteView rest_;
  };

  explicit TVlRevokedCertificates(TByteView list) : list_(list) {}
  TIterator begin() const { return TIterator(list_); }
  TIterator end() const { return TIterator(); }

 private:
  TByteView list_;
};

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

  struct TPlace {
    std::uint32_t Position;
    std::uint32_t Previous;  // place of the same hash; the first place of all stands for none
  };

  std::size_t HashOf(TByteView serialNumber) const;
  bool IsOfIssuer(std::uint32_t position, const TVlDistinguishedName& issuer,
                  const TVlDistinguishedName& listIssuer) const;

  TByteView list_;
  std::vector<TPlace> places_;
  std::vector<std::uint32_t> lastPlaces_;  // for each hash of serial numbers
  std::vector<TIssuerChange> issuers_;
};

}  // namespace vornask
