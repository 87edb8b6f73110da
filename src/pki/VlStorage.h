// Keys, users, certificates and revocation lists under their names, in memory or in files.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/Handler.h"
#include "pki/VlCertificate.h"
#include "pki/VlStorageList.h"
#include "pubkey/VlKey.h"

namespace vornask {

using TVlKeyList = TVlStorageList<TVlKey>;
using TVlUserList = TVlStorageList<TVlUser>;
using TVlCertificateList = TVlStorageList<TVlCertificate>;
using TVlCRLList = TVlStorageList<TVlCRL>;

struct TVlSSHClientInfo;

// All threads may use a storage, but set its options before. The lists live as long as it does.
class TVlStorage {
 public:
  TVlStorage() = default;
  virtual ~TVlStorage() = default;
  TVlStorage(const TVlStorage&) = delete;
  TVlStorage& operator=(const TVlStorage&) = delete;

  TVlKeyList& GetKeys() { return keys_; }
  TVlUserList& GetUsers() { return users_; }
  TVlCertificateList& GetCertificates() { return certificates_; }
  TVlCRLList& GetCRLs() { return crls_; }

  bool GetReadOnly() const { return readOnly_; }
  void SetReadOnly(bool value);  // forgets all items as Invalidate does
  // Forgets what was read: files are read anew, what is in memory only is lost.
  void Invalidate();
  void DeleteStorage();  // with all its items

  // Whether the user of that name is let in; the application has the last word. `accept`: as far as
  // others decide; false when the check throws.
  THandler<void(TVlSSHClientInfo& client, std::string_view password, bool& accept)> OnCheckUserPass;
  THandler<void(TVlSSHClientInfo& client, const TVlKey& key, bool& accept)> OnCheckUserKey;
  void CheckUserPass(TVlSSHClientInfo& client, std::string_view password, bool& accept);
  void CheckUserKey(TVlSSHClientInfo& client, const TVlKey& key, bool& accept);

  // All of that name. Certificates that can't be read are passed over.
  std::vector<TCertificatePtr> FindCertificatesBySubject(const TVlDistinguishedName& name);
  // With its private key if that is among the keys: certificates are stored without. When it isn't
  // and a key can't be read, what that one throws.
  TCertificatePtr WithStoredKey(TCertificatePtr certificate);
  // Its keys, certificates and revocation lists as they are now: the same copy for all who ask
  // until one of them changes. Null if one can't be read.
  std::shared_ptr<TVlStorage> GetReadOnlyCopy();
  // Adds each certificate of a text, as prefix0, prefix1, ...
  void ImportCertificates(TByteView file, std::string_view prefix);
  void ImportCertificatesFromFile(const std::string& fileName, std::string_view prefix = {});

 protected:
  template <class Item>
  friend class TVlStorageList;

  // Called under the lock; changes only when they are allowed.
  virtual std::vector<std::string> InternalGetNames(TItemKind kind) = 0;
  virtual TSecretBytes InternalLoad(TItemKind kind, std::string_view name) = 0;
  // Without `mayReplace`, seObjectAlreadyExists for a file of that name.
  virtual void InternalSave(TItemKind kind, std::string_view name,
                            const std::function<TSecretBytes()>& write, bool mayReplace) = 0;
  virtual void InternalDelete(TItemKind kind, std::string_view name) = 0;
  // `mustExist`: an item that was read has lost its file.
  virtual void InternalRename(TItemKind kind, std::string_view name, std::string_view newName,
                              bool mustExist) = 0;
  virtual void InternalDeleteStorage() = 0;

  void CheckReadOnly() const;  // seChangingReadOnlyStorage

  mutable std::recursive_mutex lock_;  // for the lists too
  TItemProtection protection_;

 private:
  bool readOnly_ = false;
  TVlKeyList keys_{*this};
  TVlUserList users_{*this};
  TVlCertificateList certificates_{*this};
  TVlCRLList crls_{*this};
  std::shared_ptr<TVlStorage> copy_;  // as GetReadOnlyCopy has made it last
  bool isCopyWhole_ = false;          // each item could be read
  std::string copyPassword_;          // with this one; others may hold the copy for longer than us
};

class TVlMemoryStorage final : public TVlStorage {
 private:
  std::vector<std::string> InternalGetNames(TItemKind) override { return {}; }
  TSecretBytes InternalLoad(TItemKind kind, std::string_view name) override;
  void InternalSave(TItemKind, std::string_view, const std::function<TSecretBytes()>&,
                    bool) override {}
  void InternalDelete(TItemKind, std::string_view) override {}
  void InternalRename(TItemKind, std::string_view, std::string_view, bool) override {}
  void InternalDeleteStorage() override {}
};

// seObjectNotFound: Certificate "name" not found
[[noreturn]] void RaiseItemNotFound(TItemKind kind, std::string_view name);

}  // namespace vornask
