/*
 * Turns keys, certificates, lists and users into the contents of files and back. Certificates and
 * lists become PEM and ignore the protection; private keys and users are written with its password
 * and algorithm. Users alone make use of the name, which goes into both the writing and the
 * reading of their record.
 */
#include "pki/StoredItem.h"

#include <algorithm>

#include "pki/VlCRL.h"
#include "pki/VlCertificate.h"
#include "pki/VlUser.h"
#include "pubkey/StoredRecord.h"
#include "pubkey/VlKey.h"

namespace vornask {
namespace {

// The WriteItem overloads share one return type, so contents that come as TBytes are copied into
// it.
TSecretBytes ToSecret(const TBytes& bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

TSecretBytes WriteItem(const TVlKey& key, std::string_view, const TItemProtection& protection) {
  // A public key is written without the password, even if one is given.
  if (!key.GetIsPrivate()) return key.ExportTo(TVlKeyFormat::kfPKCS1, true);
  return key.ExportTo(TVlKeyFormat::kfPKCS8enc, false, protection.Password, protection.Algorithm);
}
TSecretBytes WriteItem(const TVlCertificate& certificate, std::string_view,
                       const TItemProtection&) {
  return ToSecret(certificate.Export(TVlCertificateEncoding::cfPEM));
}
TSecretBytes WriteItem(const TVlCRL& list, std::string_view, const TItemProtection&) {
  return ToSecret(list.Export(TVlCertificateEncoding::cfPEM));
}
TSecretBytes WriteItem(const TVlUser& user, std::string_view name,
                       const TItemProtection& protection) {
  // Two layers: the user's record inside, and around it the stored record made with the password.
  // StoreUserPassword affects only the inner one.
  return ToSecret(WriteStoredRecord(user.WriteUserRecord(name, protection.StoreUserPassword),
                                    protection.Algorithm, protection.Password));
}

// One call reads public and private keys alike. If the import throws, `key` keeps its former
// value, as it is assigned afterwards.
void ReadItem(TByteView file, std::string_view, const TItemProtection& protection,
              std::shared_ptr<const TVlKey>& key) {
  key = std::make_shared<const TVlKey>(
      TVlKey::ImportFrom(file, protection.Password, protection.Algorithm));
}
void ReadItem(TByteView file, std::string_view, const TItemProtection&,
              std::shared_ptr<const TVlCertificate>& certificate) {
  certificate = TVlCertificate::Import(file);
}
void ReadItem(TByteView file, std::string_view, const TItemProtection&,
              std::shared_ptr<const TVlCRL>& list) {
  list = TVlCRL::Import(file);
}
void ReadItem(TByteView file, std::string_view name, const TItemProtection& protection,
              std::shared_ptr<const TVlUser>& user) {
  // Undoes the layers of WriteItem from the outside in, so it needs the password and algorithm
  // used then.
  const TSecretBytes record = ReadStoredRecord(file, protection.Algorithm, protection.Password);
  user = std::make_shared<const TVlUser>(TVlUser::ReadUserRecord(record, name));
}

// A public key and the private key of the same pair make different files, so equal keys alone
// don't suffice.
bool IsStoredAlike(const TVlKey& a, const TVlKey& b) {
  return a.IsEqual(b) && a.GetIsPrivate() == b.GetIsPrivate();
}
bool IsStoredAlike(const TVlCertificate& a, const TVlCertificate& b) {
  return std::ranges::equal(a.GetRawData(), b.GetRawData());
}

bool IsStoredAlike(const TVlCRL& a, const TVlCRL& b) { return a.IsEqual(b); }
// Even a user compared with itself counts as different.
bool IsStoredAlike(const TVlUser&, const TVlUser&) { return false; }  // small, and rarely changed

}  // namespace vornask
