/*
 * Finds the entries of a revocation list by serial number without copying them. The constructor
 * walks the encoded entries once, chains the places whose serial numbers share a hash, and notes
 * where an entry names an issuer. Find follows one chain, decodes its entries again from the
 * list's bytes and leaves it to IsOfIssuer whether a match speaks of the wanted issuer.
 */
#include "pki/RevokedEntries.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <limits>
#include <string_view>

#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pki/SignedObject.h"

namespace vornask {
namespace {

// A cheap search that spares entries without these bytes a full parse. Should the bytes turn up
// inside another value, the parse that follows finds no such extension and nothing is noted.
bool NamesIssuer(TByteView extensions) {
  constexpr std::uint8_t kCertificateIssuer[] = {0x06, 0x03, 0x55, 0x1D, 0x1D};  // 2.5.29.29
  return !std::ranges::search(extensions, kCertificateIssuer).empty();
}

}  // namespace

TVlRevokedCertificate::TVlRevokedCertificate(const TDerElement& entry) {
  // SEQUENCE {userCertificate INTEGER, revocationDate Time, crlEntryExtensions Extensions OPTIONAL}
  TDerReader fields(entry.Content);
  serialNumber_ = fields.Read().Content;
  // Kept undecoded: a malformed time throws in GetRevocationDate, not while the list is indexed.
  date_ = fields.Read();
  if (!fields.AtEnd()) extensions_ = fields.Read().Encoded;
}

std::string TVlRevokedCertificate::GetSerialNumber() const { return BinToHex(serialNumber_); }
std::chrono::sys_seconds TVlRevokedCertificate::GetRevocationDate() const {
  return ReadTime(date_);
}
TVlExtensions TVlRevokedCertificate::GetExtensions() const { return ReadExtensions(extensions_); }

TRevokedEntries::TRevokedEntries(TByteView list) : list_(list) {
  // Positions and places are held in 32 bits.
  if (list.size() >= std::numeric_limits<std::uint32_t>::max())
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  constexpr std::size_t kUsualSize = 32;  // of an entry
  // A power of two, because HashOf masks with the size less one. 3200 bytes give 100 + 1, rounded
  // up to 128 chains.
  lastPlaces_.resize(std::bit_ceil(list.size() / kUsualSize + 1));
  places_.reserve(lastPlaces_.size());
  // Real places start at 1, so the zeros that resize filled in mean empty chains.
  places_.emplace_back();
  for (TDerReader reader(list); !reader.AtEnd();) {
    const TDerElement element = reader.Read();
    const TVlRevokedCertificate entry(element);
    const auto position = static_cast<std::uint32_t>(element.Encoded.data() - list.data());
    std::uint32_t& last = lastPlaces_[HashOf(entry.serialNumber_)];
    // The new entry heads its chain and points to the former head.
    places_.push_back({position, last});
    last = static_cast<std::uint32_t>(places_.size() - 1);
    if (!NamesIssuer(entry.extensions_)) continue;
    const TVlExtensions extensions = entry.GetExtensions();
    if (const auto* issuer = extensions.Find<TVlCRLCertificateIssuerExtension>())
      issuers_.push_back({position, issuer->Issuer});
  }
}

std::size_t TRevokedEntries::HashOf(TByteView serialNumber) const {
  return std::hash<std::string_view>()(AsText(serialNumber)) & (lastPlaces_.size() - 1);
}

std::optional<TVlCRLReason> TRevokedEntries::Find(TByteView serialNumber,
                                                  const TVlDistinguishedName& issuer,
                                                  const TVlDistinguishedName& listIssuer) const {
  // Chains run from the end of the list to its front, so the loop goes on after a match: the one
  // assigned last stands earliest.
  std::optional<TVlRevokedCertificate> first;
  for (std::uint32_t place = lastPlaces_[HashOf(serialNumber)]; place != 0;
       place = places_[place].Previous) {
    const std::uint32_t position = places_[place].Position;
    const TVlRevokedCertificate entry(TDerReader(list_.subspan(position)).Read());
    if (std::ranges::equal(entry.serialNumber_, serialNumber) &&
        IsOfIssuer(position, issuer, listIssuer))
      first = entry;
  }
  if (!first) return std::nullopt;
  const TVlExtensions extensions = first->GetExtensions();
  const auto* reason = extensions.Find<TVlCRLReasonCodeExtension>();
  // A listed certificate without a reason code must not look like one that isn't listed.
  return reason ? reason->Reason : TVlCRLReason::crUnspecified;
}

bool TRevokedEntries::IsOfIssuer(std::uint32_t position, const TVlDistinguishedName& issuer,
                                 const TVlDistinguishedName& listIssuer) const {
  // Sorted, as the constructor adds changes in list order. With changes at 100 and 300, entries at
  // 100 and 200 belong to the first change, and one at 50 to the list's own issuer.
  const auto next = std::ranges::upper_bound(issuers_, position, {}, &TIssuerChange::Position);
  return next == issuers_.begin() ? issuer == listIssuer
                                  : std::prev(next)->Issuer.ContainsDirectoryName(issuer);
}

}  // namespace vornask
