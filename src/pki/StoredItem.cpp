#include "pki/StoredItem.h"

#include <algorithm>

#include "pki/VlCertificate.h"
#include "pubkey/VlKey.h"

namespace vornask {
namespace {

TSecretBytes ToSecret(const TBytes& bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

TSecretBytes WriteItem(const TVlKey& key, std::string_view, const TItemProtection& protection) {
  if (!key.GetIsPrivate()) return key.ExportTo(TVlKeyFormat::kfPKCS1, true);
  return key.ExportTo(TVlKeyFormat::kfPKCS8enc, false, protection.Password, protection.Algorithm);
}
TSecretBytes WriteItem(const TVlCertificate& certificate, std::string_view,
                       const TItemProtection&) {
  return ToSecret(certificate.Export(TVlCertificateEncoding::cfPEM));
}

void ReadItem(TByteView file, std::string_view, const TItemProtection& protection,
              std::shared_ptr<const TVlKey>& key) {
  key = std::make_shared<const TVlKey>(
      TVlKey::ImportFrom(file, protection.Password, protection.Algorithm));
}
void ReadItem(TByteView file, std::string_view, const TItemProtection&,
              std::shared_ptr<const TVlCertificate>& certificate) {
  certificate = TVlCertificate::Import(file);
}

bool IsStoredAlike(const TVlKey& a, const TVlKey& b) {
  return a.GetIsPrivate() == b.GetIsPrivate() && a.IsEqual(b);
}
bool IsStoredAlike(const TVlCertificate& a, const TVlCertificate& b) {
  return std::ranges::equal(a.GetRawData(), b.GetRawData());
}

}  // namespace vornask
