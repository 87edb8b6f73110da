// Ordered lists of names with a value each. Names are looked up without regard to the case of A to
// Z. A new list keeps the order in which pairs are added and accepts a name twice; once sorted, it
// stays sorted and refuses duplicates.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Handler.h"
#include "foundation/Text.h"

namespace vornask {

template <class T>
class TValueStringList {
 public:
  struct TItem {
    std::string Name;
    T Value;
  };

  // Called after each change; the changes between BeginUpdate and EndUpdate count as one.
  THandler<void(TValueStringList&)> OnChange;

  TValueStringList() = default;
  // A copy has the same pairs and order. OnChange stays with the original, whose owner it calls.
  TValueStringList(const TValueStringList& other) : items_(other.items_), sorted_(other.sorted_) {}
  TValueStringList& operator=(const TValueStringList&) = delete;  // see Assign
  virtual ~TValueStringList() = default;

  int GetCount() const { return static_cast<int>(items_.size()); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // An index out of range throws ERangeError, here and below.
  const std::string& GetName(int index) const { return items_[Checked(index, GetCount())].Name; }
  const T& GetValueFromIndex(int index) const { return items_[Checked(index, GetCount())].Value; }
  void SetValueFromIndex(int index, T value) {
    items_[Checked(index, GetCount())].Value = std::move(value);
    Changed();
  }

  // The first pair of that name. Without one the index is -1, in a sorted list the name's place.
  bool Find(std::string_view name, int& index) const;
  int IndexOf(std::string_view name) const {
    int index = -1;
    return Find(name, index) ? index : -1;
  }
  // The value is empty (0) when the name is absent.
  bool TryGetValue(std::string_view name, T& value) const {
    const int index = IndexOf(name);
    value = index < 0 ? T{} : GetValueFromIndex(index);
    return index >= 0;
  }
  T GetValue(std::string_view name) const {
    T value;
    TryGetValue(name, value);
    return value;
  }
  // Replaces the value of the first pair of that name, or adds one.
  void SetValue(std::string_view name, T value) {
    const int index = IndexOf(name);
    if (index < 0)
      Add(name, std::move(value));
    else
      SetValueFromIndex(index, std::move(value));
  }

  int Add(std::string_view name, T value);  // answers the index
  void InsertItem(int index, std::string_view name, T value) {
    const std::size_t position = Checked(index, GetCount() + 1);
    CheckItem(name, value);
    items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(position),
                  TItem{std::string(name), std::move(value)});
    Changed();
  }
  void Delete(int index) {
    items_.erase(items_.begin() + static_cast<std::ptrdiff_t>(Checked(index, GetCount())));
    Changed();
  }
  void Remove(std::string_view name) {  // nothing happens when the name is absent
    if (const int index = IndexOf(name); index >= 0) Delete(index);
  }
  void Clear() {
    items_.clear();
    Changed();
  }
  void Sort() {
    std::stable_sort(items_.begin(), items_.end(), [](const TItem& a, const TItem& b) {
      return CompareTextAscii(a.Name, b.Name) < 0;
    });
    sorted_ = true;
  }

  void AddValueList(const TValueStringList& other) { AddItems(other.items_); }
  // The pairs of the other list in place of its own.
  void Assign(const TValueStringList& other) {
    if (&other == this) return;
    items_.clear();
    AddItems(other.items_);
  }
  // Lines of "name=value"; one without "=" adds an empty pair.
  void AddStrings(std::span<const std::string> lines) requires std::is_same_v<T, std::string>;

  void BeginUpdate() { ++updateCount_; }
  void EndUpdate() {
    --updateCount_;
    Changed();
  }

 protected:
  // For lists that accept only some pairs: throws for the others before they are inserted.
  virtual void CheckItem(std::string_view /*name*/, const T& /*value*/) {}

 private:
  static std::size_t Checked(int index, int count) {
    if (index < 0 || index >= count)
      throw ERangeError(Format("List index out of bounds (%d)", index));
    return static_cast<std::size_t>(index);
  }
  void Changed() {
    if (updateCount_ == 0 && OnChange) OnChange(*this);
  }
  void AddItems(std::vector<TItem> items);  // a copy, since they may be our own

  std::vector<TItem> items_;
  bool sorted_ = false;
  int updateCount_ = 0;
};

using TIntValueStringList = TValueStringList<std::int32_t>;
using TStrValueStringList = TValueStringList<std::string>;

template <class T>
bool TValueStringList<T>::Find(std::string_view name, int& index) const {
  const auto found = sorted_ ? std::lower_bound(begin(), end(), name,
                                                [](const TItem& item, std::string_view wanted) {
                                                  return CompareTextAscii(item.Name, wanted) < 0;
                                                })
                             : std::find_if(begin(), end(), [&](const TItem& item) {
                                 return SameTextAscii(item.Name, name);
                               });
  const bool isFound = found != end() && SameTextAscii(found->Name, name);
  index = isFound || sorted_ ? static_cast<int>(found - begin()) : -1;
  return isFound;
}

template <class T>
int TValueStringList<T>::Add(std::string_view name, T value) {
  int index = GetCount();
  if (sorted_ && Find(name, index))
    throw Exception(Format("String \"%s\" is already in the list", name));
  InsertItem(index, name, std::move(value));
  return index;
}

template <class T>
void TValueStringList<T>::AddItems(std::vector<TItem> items) {
  BeginUpdate();
  try {
    for (TItem& item : items) Add(item.Name, std::move(item.Value));
  } catch (...) {
    EndUpdate();
    throw;
  }
  EndUpdate();
}

template <class T>
void TValueStringList<T>::AddStrings(
    std::span<const std::string> lines) requires std::is_same_v<T, std::string> {
  std::vector<TItem> items;
  for (const std::string& line : lines) {
    const std::size_t separator = line.find('=');
    if (separator == std::string::npos)
      items.emplace_back();
    else
      items.push_back({line.substr(0, separator), line.substr(separator + 1)});
  }
  AddItems(std::move(items));
}

}  // namespace vornask
