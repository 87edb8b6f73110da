// Value objects of several classes behind one base, and lists that own them: certificate
// extensions, names, recipients.
#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/VlErrors.h"

namespace vornask {

class TVlPersistent {
 public:
  virtual ~TVlPersistent() = default;
  virtual std::unique_ptr<TVlPersistent> Clone() const = 0;
  // Takes over the content of an object of the same class; throws for any other.
  virtual void Assign(const TVlPersistent& source) = 0;

 protected:
  TVlPersistent() = default;
  TVlPersistent(const TVlPersistent&) = default;
  TVlPersistent& operator=(const TVlPersistent&) = default;
};

// "Cannot assign a TSource to a TDestination"
[[noreturn]] void RaiseAssignError(const TVlPersistent& destination, const TVlPersistent& source);

// Gives a copyable class both operations: class TName : public TVlPersistentValue<TName>.
template <class Derived, class Base = TVlPersistent>
class TVlPersistentValue : public Base {
 public:
  using Base::Base;
  std::unique_ptr<TVlPersistent> Clone() const override {
    return std::make_unique<Derived>(static_cast<const Derived&>(*this));
  }
  void Assign(const TVlPersistent& source) override {
    const auto* same = dynamic_cast<const Derived*>(&source);
    if (!same) RaiseAssignError(*this, source);
    static_cast<Derived&>(*this) = *same;
  }
};

// Owns its items, which are never null. A copy holds clones of them.
template <class Item>
class TVlPersistentObjectList {
 public:
  static constexpr std::size_t kNone = static_cast<std::size_t>(-1);

  TVlPersistentObjectList() = default;
  TVlPersistentObjectList(TVlPersistentObjectList&&) noexcept = default;
  TVlPersistentObjectList(const TVlPersistentObjectList& other) {
    for (const auto& item : other.items_) Add(CloneOf(*item));
  }
  TVlPersistentObjectList& operator=(TVlPersistentObjectList other) noexcept {
    items_.swap(other.items_);
    return *this;
  }

  std::size_t GetCount() const { return items_.size(); }
  Item& operator[](std::size_t index) { return *items_.at(index); }
  const Item& operator[](std::size_t index) const { return *items_.at(index); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  std::size_t IndexOf(const Item& item) const {  // by identity; kNone when absent
    const auto found =
        std::find_if(begin(), end(), [&](const auto& p) { return p.get() == &item; });
    return found == end() ? kNone : static_cast<std::size_t>(found - begin());
  }

  std::size_t Add(std::unique_ptr<Item> item) {
    Insert(GetCount(), std::move(item));
    return GetCount() - 1;
  }
  void Insert(std::size_t index, std::unique_ptr<Item> item) {
    if (!item || index > GetCount()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
    items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(index), std::move(item));
  }
  void SetItem(std::size_t index, std::unique_ptr<Item> item) {
    if (!item) throw EVlError(TVlErrorCode::seInvalidInputArgs);
    items_.at(index) = std::move(item);
  }
  // Takes the item out of the list; whoever drops the result frees it.
  std::unique_ptr<Item> Extract(std::size_t index) {
    std::unique_ptr<Item> item = std::move(items_.at(index));
    items_.erase(items_.begin() + static_cast<std::ptrdiff_t>(index));
    return item;
  }
  void Delete(std::size_t index) { Extract(index); }
  std::size_t Remove(const Item& item) {  // answers where it was; kNone when absent
    const std::size_t index = IndexOf(item);
    if (index != kNone) Delete(index);
    return index;
  }
  void Clear() { items_.clear(); }

 private:
  static std::unique_ptr<Item> CloneOf(const Item& item) {
    return std::unique_ptr<Item>(static_cast<Item*>(item.Clone().release()));
  }

  std::vector<std::unique_ptr<Item>> items_;
};

}  // namespace vornask
