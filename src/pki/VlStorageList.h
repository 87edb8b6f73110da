// The items of one kind in a storage, each under a name. The list knows all names from the start,
// but reads an item only when somebody asks for it.
//
// All threads may use a list at any time; an item that was handed out stays as it is, whatever
// becomes of the list. Names are the same in either case.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pki/StoredItem.h"

namespace vornask {

class TVlStorage;

template <class Item>
class TVlStorageList {
 public:
  using TItemPtr = std::shared_ptr<const Item>;

  explicit TVlStorageList(TVlStorage& storage) : storage_(storage) {}
  TVlStorageList(const TVlStorageList&) = delete;
  TVlStorageList& operator=(const TVlStorageList&) = delete;

  std::size_t GetCount() const;               // reads no item
  std::vector<std::string> GetNames() const;  // the way through a list that others change meanwhile
  bool Contains(std::string_view name) const;
  // EVlError or EStreamError for an item that can't be read, here and below.
  TItemPtr GetItem(std::size_t index) const;
  TItemPtr FindItem(std::string_view name) const;    // null when missing
  TItemPtr ItemByName(std::string_view name) const;  // seObjectNotFound when missing
  std::optional<std::size_t> IndexOfItem(const TItemPtr& item) const;  // that very object
  bool ContainsEqual(const Item& item) const requires(kItemKind<Item> != TItemKind::ikUser);
  void CheckName(std::string_view name) const;  // for Add: seObjNameMissing, seDuplicateObjName

  // Changes are saved at once. seChangingReadOnlyStorage
  // seDuplicateObjName; seObjectAlreadyExists for one that another program has stored since
  void Add(std::string_view name, TItemPtr item);
  // Replaces or adds in one step: how an item changes. Keys and users are always saved, so that the
  // storage's password counts; others only if their stored form is another: a certificate that gets
  // its private key has it in memory only, so this works in a read-only storage too. The key is
  // stored when it is set among the storage's keys.
  void SetItem(std::string_view name, TItemPtr item);
  void Rename(std::string_view name, std::string_view newName);
  void Remove(std::string_view name);  // nothing when missing
  void Clear();

 private:
  friend class TVlStorage;

  struct TEntry {
    std::string Name;
    TItemPtr Object;  // null until it is read
    bool operator==(const TEntry&) const = default;
  };
  using TEntries = std::vector<TEntry>;

  TEntries& GetEntries() const;
  typename TEntries::iterator FindEntry(std::string_view name) const;
  TItemPtr ReadEntry(TEntry& entry) const;
  void Save(std::string_view name, const Item& item, bool mayReplace);
  void AddEntry(std::string_view name, TItemPtr item, bool mayReplace);

  TVlStorage& storage_;
  mutable std::optional<TEntries> entries_;  // the names as of their first use
  mutable std::size_t next_ = 0;             // the entry behind the one that was found last
};

}  // namespace vornask
