// Lists name their items; a storage keeps bytes by kind and name.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pki/VlCertificate.h"

namespace vornask {

template <class Item>
class TVlStorageList {  // TVlKeyList, TVlUserList, TVlCertificateList, TVlCRLList; for many threads
 public:
  using TItemPtr = std::shared_ptr<const Item>;
  std::size_t GetCount() const;               // reads no item
  std::vector<std::string> GetNames() const;  // the way through a list that others change meanwhile
  TItemPtr GetItem(std::size_t index) const;  // reads it when first asked for
  TItemPtr FindItem(std::string_view name) const;  // null when missing; ItemByName throws
  void Add(std::string_view name, TItemPtr item);  // saves it; seDuplicateObjName
  // Replaces or adds in one step: how an item changes. Saved only if its stored form is another: a
  // certificate that gets its private key keeps it, so this works in a read-only storage too.
  void SetItem(std::string_view name, TItemPtr item);
  void Rename(std::string_view name, std::string_view newName);
  void Remove(std::string_view name);
};
class TVlStorage {  // TVlMemoryStorage, TVlFileStorage. The lists live as long as it does;
                    // Invalidate empties them
 public:
  virtual ~TVlStorage() = default;
  TVlStorageList<TVlCertificate>& GetCertificates();  // GetKeys, GetUsers, GetCRLs
  std::vector<TCertificatePtr> FindCertificatesBySubject(
      const TVlDistinguishedName& name);  // all of them
};
TVlStorage&
SystemRootStore();  // read-only; all of *.0, *.1, ...; an unreadable file in it is skipped

}  // namespace vornask
