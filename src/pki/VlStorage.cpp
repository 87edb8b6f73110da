/*
 * Answers questions that span the lists of a storage: whether a user may log in, which
 * certificates bear a name, which private key belongs to a certificate. The lists act as a cache
 * that is filled through the virtual Internal methods on first use and emptied by Invalidate. One
 * recursive lock guards them all, so methods here can call each other and the lists while they
 * hold it. GetReadOnlyCopy hands out a snapshot that shares the items.
 */
#include "pki/VlStorage.h"

#include <array>
#include <filesystem>
#include <tuple>
#include <utility>

#include "foundation/Stream.h"
#include "foundation/VlErrors.h"
#include "pki/VlUser.h"

namespace vornask {

// The kind's number is the index, so the names must stand in the order of TItemKind.
void RaiseItemNotFound(TItemKind kind, std::string_view name) {
  constexpr std::array<std::string_view, 4> kKindNames = {"Key", "User", "Certificate", "CRL"};
  throw EVlError(TVlErrorCode::seObjectNotFound,
                 Format(sObjNameNotFound, kKindNames[static_cast<std::size_t>(kind)], name));
}

void TVlStorage::CheckReadOnly() const {
  if (readOnly_) throw EVlError(TVlErrorCode::seChangingReadOnlyStorage);
}

void TVlStorage::SetReadOnly(bool value) {
  const std::lock_guard guard(lock_);
  // Setting the same value again must not drop the items that were read.
  if (value == readOnly_) return;
  readOnly_ = value;
  Invalidate();
}

void TVlStorage::Invalidate() {
  const std::lock_guard guard(lock_);
  keys_.entries_.reset();
  users_.entries_.reset();
  certificates_.entries_.reset();
  crls_.entries_.reset();
  // This gives up only our own hold on the copy: whoever got it earlier keeps it unchanged.
  copy_.reset();
}

void TVlStorage::DeleteStorage() {
  const std::lock_guard guard(lock_);
  CheckReadOnly();
  InternalDeleteStorage();
  Invalidate();
}

// The user is looked up only if `accept` came in true, but the handler is asked either way and can
// turn a refusal round. `accept` is set last, so it stays false when the handler throws.
void TVlStorage::CheckUserPass(TVlSSHClientInfo& client, std::string_view password, bool& accept) {
  bool isIn = std::exchange(accept, false);  // also when the user can't be read
  if (isIn) {
    const auto user = users_.FindItem(client.UserName);
    isIn = user && user->CheckUserPass(client, password);
  }
  OnCheckUserPass(client, password, isIn);
  accept = isIn;
}

void TVlStorage::CheckUserKey(TVlSSHClientInfo& client, const TVlKey& key, bool& accept) {
  bool isIn = std::exchange(accept, false);
  if (isIn) {
    const auto user = users_.FindItem(client.UserName);
    isIn = user && user->CheckUserKey(client, key);
  }
  OnCheckUserKey(client, key, isIn);
  accept = isIn;
}

std::vector<TCertificatePtr> TVlStorage::FindCertificatesBySubject(
    const TVlDistinguishedName& name) {
  const std::lock_guard guard(lock_);
  std::vector<TCertificatePtr> found;
  for (auto& entry : certificates_.GetEntries()) {
    try {
      const TCertificatePtr certificate = certificates_.ReadEntry(entry);
      if (certificate->GetSubjectName() == name) found.push_back(certificate);
    } catch (const Exception&) {  // one broken file must not end all trust
    }
  }
  return found;
}

TCertificatePtr TVlStorage::WithStoredKey(TCertificatePtr certificate) {
  if (certificate->GetKey().GetIsPrivate()) return certificate;
  const std::lock_guard guard(lock_);
  // A failure is only remembered, as a later key may still match; the last one is thrown after all
  // keys were tried.
  std::exception_ptr failure;
  for (auto& entry : keys_.GetEntries()) {
    try {
      const auto key = keys_.ReadEntry(entry);
      if (key->GetIsPrivate() && key->IsEqual(certificate->GetKey()))
        return certificate->WithPrivateKey(*key);
    } catch (const Exception&) {
      failure = std::current_exception();
    }
  }
  // The key may well be in the file that can't be read, for a wrong password, say.
  if (failure) std::rethrow_exception(failure);
  return certificate;
}

std::shared_ptr<TVlStorage> TVlStorage::GetReadOnlyCopy() {
  const std::lock_guard guard(lock_);
  const auto readAll = [](const auto& list) {
    for (auto& entry : list.GetEntries()) list.ReadEntry(entry);
  };
  const auto items = [](TVlStorage& storage) {
    return std::tie(storage.keys_.entries_, storage.certificates_.entries_, storage.crls_.entries_);
  };
  // Entries are compared by name and object pointer, not by content, so an item that is read or
  // replaced in between makes the copy outdated. Users take no part, and the copy has none.
  if (!copy_ || items(*copy_) != items(*this) || copyPassword_ != protection_.Password) {
    isCopyWhole_ = false;
    try {
      readAll(certificates_);
      readAll(crls_);
      // Keys come last because the first failure ends the reading: the certificates and lists are
      // in memory by then.
      readAll(keys_);
      isCopyWhole_ = true;
    } catch (const Exception&) {  // not tried again for each request: a wrong password takes long
    }
    copy_ = std::make_shared<TVlMemoryStorage>();
    copy_->readOnly_ = true;
    // Names are copied, items shared. An entry that couldn't be read is null on both sides, so the
    // next call finds them equal and returns null at once.
    items(*copy_) = items(*this);
    copyPassword_ = protection_.Password;
  }
  return isCopyWhole_ ? copy_ : nullptr;
}

void TVlStorage::ImportCertificates(TByteView file, std::string_view prefix) {
  if (file.empty()) return;
  const std::string_view text = AsText(file);
  std::size_t position = 0;
  int number = 0;
  // The first import runs without looking for a marker, so data without text armour gets its try
  // as well. Each certificate is saved at once: if the third fails, prefix0 and prefix1 stay.
  do {
    std::size_t used = 0;
    const TCertificatePtr certificate = TVlCertificate::Import(file.subspan(position), &used);
    GetCertificates().Add(std::string(prefix) + std::to_string(number++), certificate);
    position += used;
  } while (text.find("CERTIFICATE-----", position) != text.npos);
}

void TVlStorage::ImportCertificatesFromFile(const std::string& fileName, std::string_view prefix) {
  const TBytes file = ReadWholeFile(fileName);
  // For "ca.pem" the names are ca_0, ca_1 and so on.
  const std::string ownPrefix = std::filesystem::path(fileName).stem().string() + "_";
  ImportCertificates(file, prefix.empty() ? ownPrefix : prefix);
}

// Reached only for an entry without an object, as there is no file to read it from.
TSecretBytes TVlMemoryStorage::InternalLoad(TItemKind kind, std::string_view name) {
  RaiseItemNotFound(kind, name);
}

}  // namespace vornask
