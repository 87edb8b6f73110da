#include "pki/RevokedEntries.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <limits>
#include <string_view>

#include "foundation/VlErrors.h"
#include "pki/SignedObject.h"

namespace vornask {
namespace {

// SEQUENCE {userCertificate INTEGER, revocationDate Time, crlEntryExtensions Extensions OPTIONAL}
struct TEntry {
  TByteView SerialNumber, Extensions;

  explicit TEntry(const TDerElement& element) {
    TDerReader fields(element.Content);
    SerialNumber = fields.Read().Content;
    fields.Read();
    if (!fields.AtEnd()) Extensions = fields.Read().Encoded;
  }
};

bool NamesIssuer(TByteView extensions) {
  constexpr std::uint8_t kCertificateIssuer[] = {0x06, 0x03, 0x55, 0x1D, 0x1D};  // 2.5.29.29
  return !std::ranges::search(extensions, kCertificateIssuer).empty();
}

std::size_t HashOf(TByteView serialNumber) {
  return std::hash<std::string_view>()(AsText(serialNumber));
}

}  // namespace

TRevokedEntries::TRevokedEntries(TByteView list) : list_(list) {
  if (list.size() >= std::numeric_limits<std::uint32_t>::max())
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  std::size_t count = 0;
  for (TDerReader reader(list); !reader.AtEnd(); ++count) reader.Read();
  table_.resize(std::bit_ceil(2 * count + 1));

  for (TDerReader reader(list); !reader.AtEnd();) {
    const TDerElement element = reader.Read();
    const TEntry entry(element);
    const auto position = static_cast<std::uint32_t>(element.Encoded.data() - list.data());
    Insert(entry.SerialNumber, position);
    if (!NamesIssuer(entry.Extensions)) continue;
    const TVlExtensions extensions = ReadExtensions(entry.Extensions);
    if (const auto* issuer = extensions.Find<TVlCRLCertificateIssuerExtension>())
      issuers_.push_back({position, issuer->Issuer});
  }
}

void TRevokedEntries::Insert(TByteView serialNumber, std::uint32_t position) {
  std::size_t slot = HashOf(serialNumber) & (table_.size() - 1);
  while (table_[slot] != 0) slot = (slot + 1) & (table_.size() - 1);
  table_[slot] = position + 1;
}

std::optional<TVlCRLReason> TRevokedEntries::Find(TByteView serialNumber,
                                                  const TVlDistinguishedName& issuer,
                                                  const TVlDistinguishedName& listIssuer) const {
  for (std::size_t slot = HashOf(serialNumber);; ++slot) {
    const std::uint32_t place = table_[slot & (table_.size() - 1)];
    if (place == 0) return std::nullopt;
    const std::uint32_t position = place - 1;
    const TEntry entry(TDerReader(list_.subspan(position)).Read());
    if (!std::ranges::equal(entry.SerialNumber, serialNumber) ||
        !IsOfIssuer(position, issuer, listIssuer))
      continue;
    const TVlExtensions extensions = ReadExtensions(entry.Extensions);
    const auto* reason = extensions.Find<TVlCRLReasonCodeExtension>();
    return reason ? reason->Reason : TVlCRLReason::crUnspecified;
  }
}

bool TRevokedEntries::IsOfIssuer(std::uint32_t position, const TVlDistinguishedName& issuer,
                                 const TVlDistinguishedName& listIssuer) const {
  const auto next = std::ranges::upper_bound(issuers_, position, {}, &TIssuerChange::Position);
  return next == issuers_.begin() ? issuer == listIssuer
                                  : std::prev(next)->Issuer.ContainsDirectoryName(issuer);
}

}  // namespace vornask
