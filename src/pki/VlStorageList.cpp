/*
 * Implements the named list that a storage keeps for each kind of item. GetEntries fetches the
 * names once, FindEntry looks one up regardless of case, and ReadEntry loads the object behind it
 * on demand. These three take no lock themselves: the methods that call them hold the storage's,
 * which is recursive, so they can also call one another. A change goes to the storage first and to
 * the entries afterwards, so that a failed write leaves the list as it was.
 */
#include "pki/VlStorageList.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/VlCRL.h"
#include "pki/VlStorage.h"

namespace vornask {

template <class Item>
typename TVlStorageList<Item>::TEntries& TVlStorageList<Item>::GetEntries() const {
  if (!entries_) {
    // Filled on the side, so that an exception leaves entries_ unset and the next call tries
    // again.
    TEntries entries;
    std::unordered_set<std::string> known;
    // Of names that differ only in case, such as "Root" and "root", the first one reported stays
    // and the others are hidden. FindEntry relies on this: a name fits one entry at most.
    for (std::string& name : storage_.InternalGetNames(kItemKind<Item>))
      if (known.insert(LowerAscii(name)).second) entries.push_back({std::move(name), nullptr});
    entries_ = std::move(entries);
  }
  return *entries_;
}

template <class Item>
typename TVlStorageList<Item>::TEntries::iterator TVlStorageList<Item>::FindEntry(
    std::string_view name) const {
  // next_ is only a hint and may be outdated after Remove or Invalidate, so range and name are
  // checked before it is used. After "a" was found at 0, next_ is 1, and a request for "b" at 1
  // needs no search. A miss returns end() and leaves next_ beyond the size, which leads to a full
  // search next time.
  TEntries& entries = GetEntries();
  const auto isNamed = [&](const TEntry& entry) { return SameTextAscii(entry.Name, name); };
  // Who goes through the names asks for one after the other.
  if (next_ >= entries.size() || !isNamed(entries[next_]))
    next_ = static_cast<std::size_t>(std::ranges::find_if(entries, isNamed) - entries.begin());
  return entries.begin() + static_cast<std::ptrdiff_t>(next_++);
}

template <class Item>
typename TVlStorageList<Item>::TItemPtr TVlStorageList<Item>::ReadEntry(TEntry& entry) const {
  // When loading throws, the object stays null, and the next request reads the file again.
  if (!entry.Object) {
    const TSecretBytes file = storage_.InternalLoad(kItemKind<Item>, entry.Name);
    ReadItem(file, entry.Name, storage_.protection_, entry.Object);
  }
  return entry.Object;
}

template <class Item>
void TVlStorageList<Item>::Save(std::string_view name, const Item& item, bool mayReplace) {
  storage_.CheckReadOnly();
  // The item is handed over as a function, not as bytes: a memory storage never calls it and so
  // spares the encoding.
  storage_.InternalSave(
      kItemKind<Item>, name, [&] { return WriteItem(item, name, storage_.protection_); },
      mayReplace);
}

template <class Item>
void TVlStorageList<Item>::CheckName(std::string_view name) const {
  const std::lock_guard guard(storage_.lock_);
  if (name.empty()) throw EVlError(TVlErrorCode::seObjNameMissing);
  if (FindEntry(name) != GetEntries().end()) throw EVlError(TVlErrorCode::seDuplicateObjName);
}

template <class Item>
std::size_t TVlStorageList<Item>::GetCount() const {
  const std::lock_guard guard(storage_.lock_);
  return GetEntries().size();
}

template <class Item>
std::vector<std::string> TVlStorageList<Item>::GetNames() const {
  const std::lock_guard guard(storage_.lock_);
  std::vector<std::string> names;
  for (const TEntry& entry : GetEntries()) names.push_back(entry.Name);
  return names;
}

template <class Item>
bool TVlStorageList<Item>::Contains(std::string_view name) const {
  const std::lock_guard guard(storage_.lock_);
  return FindEntry(name) != GetEntries().end();
}

template <class Item>
typename TVlStorageList<Item>::TItemPtr TVlStorageList<Item>::GetItem(std::size_t index) const {
  const std::lock_guard guard(storage_.lock_);
  return ReadEntry(CheckedRange(std::span(GetEntries()), index, 1).front());
}

template <class Item>
typename TVlStorageList<Item>::TItemPtr TVlStorageList<Item>::FindItem(
    std::string_view name) const {
  const std::lock_guard guard(storage_.lock_);
  const auto entry = FindEntry(name);
  return entry == GetEntries().end() ? nullptr : ReadEntry(*entry);
}

template <class Item>
typename TVlStorageList<Item>::TItemPtr TVlStorageList<Item>::ItemByName(
    std::string_view name) const {
  TItemPtr item = FindItem(name);
  if (!item) RaiseItemNotFound(kItemKind<Item>, name);
  return item;
}

template <class Item>
std::optional<std::size_t> TVlStorageList<Item>::IndexOfItem(const TItemPtr& item) const {
  const std::lock_guard guard(storage_.lock_);
  const auto entry = std::ranges::find(GetEntries(), item, &TEntry::Object);
  // A null item would match the first entry that hasn't been read yet, hence the test.
  if (!item || entry == GetEntries().end()) return std::nullopt;
  return static_cast<std::size_t>(entry - GetEntries().begin());
}

template <class Item>
bool TVlStorageList<Item>::ContainsEqual(const Item& item) const
    requires(kItemKind<Item> != TItemKind::ikUser) {
  const std::lock_guard guard(storage_.lock_);
  // Reads entries up to the first match, so one that can't be read before it throws.
  return std::ranges::any_of(GetEntries(),
                             [&](TEntry& entry) { return ReadEntry(entry)->IsEqual(item); });
}

template <class Item>
void TVlStorageList<Item>::AddEntry(std::string_view name, TItemPtr item, bool mayReplace) {
  const std::lock_guard guard(storage_.lock_);
  // This also loads the names before the file is written. Otherwise GetEntries below could find
  // the new file, and the item would be listed twice.
  CheckName(name);
  Save(name, *item, mayReplace);
  GetEntries().push_back({std::string(name), std::move(item)});
}

template <class Item>
void TVlStorageList<Item>::Add(std::string_view name, TItemPtr item) {
  AddEntry(name, std::move(item), false);
}

template <class Item>
void TVlStorageList<Item>::SetItem(std::string_view name, TItemPtr item) {
  const std::lock_guard guard(storage_.lock_);
  const auto entry = FindEntry(name);
  // The name is new to the list, but another program may have stored a file under it: that one is
  // replaced, unlike in Add.
  if (entry == GetEntries().end()) return AddEntry(name, std::move(item), true);
  // An entry that wasn't read has nothing to compare with, so it is saved. The entry's own
  // spelling is used: setting "bob" must not make a second file beside "Bob".
  if (IsSecret(kItemKind<Item>) || !entry->Object || !IsStoredAlike(*entry->Object, *item))
    Save(entry->Name, *item, true);
  entry->Object = std::move(item);
}

template <class Item>
void TVlStorageList<Item>::Rename(std::string_view name, std::string_view newName) {
  const std::lock_guard guard(storage_.lock_);
  storage_.CheckReadOnly();
  const auto entry = FindEntry(name);
  if (entry == GetEntries().end()) RaiseItemNotFound(kItemKind<Item>, name);
  if (entry->Name == newName) return;
  // From "bob" to "Bob", CheckName would find the entry itself and refuse.
  if (!SameTextAscii(name, newName)) CheckName(newName);
  if constexpr (kItemKind<Item> == TItemKind::ikUser) {  // its file holds the name
    // The new file is written before the old one goes: a failure in between leaves two files, not
    // none.
    Save(newName, *ReadEntry(*entry), false);
    storage_.InternalDelete(kItemKind<Item>, entry->Name);
  } else {
    storage_.InternalRename(kItemKind<Item>, entry->Name, newName, entry->Object != nullptr);
  }
  entry->Name = newName;
}

template <class Item>
void TVlStorageList<Item>::Remove(std::string_view name) {
  const std::lock_guard guard(storage_.lock_);
  const auto entry = FindEntry(name);
  // A missing name returns before the read-only check, so it throws in no storage.
  if (entry == GetEntries().end()) return;
  storage_.CheckReadOnly();
  storage_.InternalDelete(kItemKind<Item>, entry->Name);
  GetEntries().erase(entry);
}

template <class Item>
void TVlStorageList<Item>::Clear() {
  const std::lock_guard guard(storage_.lock_);
  // Goes through a copy of the names, because Remove erases from the entries.
  for (const std::string& name : GetNames()) Remove(name);
}

// The method bodies are in a source file, so other sources can link only to the kinds named here;
// a new kind needs its own line.
template class TVlStorageList<TVlKey>;
template class TVlStorageList<TVlCertificate>;
template class TVlStorageList<TVlCRL>;
template class TVlStorageList<TVlUser>;

}  // namespace vornask
