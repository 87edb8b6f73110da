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

bool NamesIssuer(TByteView extensions) {
  constexpr std::uint8_t kCertificateIssuer[] = {0x06, 0x03, 0x55, 0x1D, 0x1D};  // 2.5.29.29
  return !std::ranges::search(extensions, kCertificateIssuer).empty();
}

std::size_t HashOf(TByteView serialNumber) {
  return std::hash<std::string_view>()(AsText(serialNumber));
}

}  // namespace

TVlRevokedCertificate::TVlRevokedCertificate(const TDerElement& entry) {
  // SEQUENCE {userCertificate INTEGER, revocationDate Time, crlEntryExtensions Extensions OPTIONAL}
  TDerReader fields(entry.Content);
  serialNumber_ = fields.Read().Content;
  date_ = fields.Read();
  if (!fields.AtEnd()) extensions_ = fields.Read().Encoded;
}

std::string TVlRevokedCertificate::GetSerialNumber() const { return BinToHex(serialNumber_); }
std::chrono::sys_seconds TVlRevokedCertificate::GetRevocationDate() const {
  return ReadTime(date_);
}
TVlExtensions TVlRevokedCertificate::GetExtensions() const { return ReadExtensions(extensions_); }

TRevokedEntries::TRevokedEntries(TByteView list) : list_(list) {
  if (list.size() >= std::numeric_limits<std::uint32_t>::max())
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  std::size_t count = 0;
  for (TDerReader reader(list); !reader.AtEnd(); ++count) reader.Read();
  table_.resize(std::bit_ceil(2 * count + 1));

  for (TDerReader reader(list); !reader.AtEnd();) {
    const TDerElement element = reader.Read();
    const TVlRevokedCertificate entry(element);
    const auto position = static_cast<std::uint32_t>(element.Encoded.data() - list.data());
    Insert(entry.serialNumber_, position);
    if (!NamesIssuer(entry.extensions_)) continue;
    const TVlExtensions extensions = entry.GetExtensions();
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
    const TVlRevokedCertificate entry(TDerReader(list_.subspan(position)).Read());
    if (!std::ranges::equal(entry.serialNumber_, serialNumber) ||
        !IsOfIssuer(position, issuer, listIssuer))
      continue;
    const TVlExtensions extensions = entry.GetExtensions();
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
