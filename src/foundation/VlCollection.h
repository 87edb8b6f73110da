// A list of settings that reads and writes as one text, "A,B,C": cipher suites, algorithms.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/Handler.h"
#include "foundation/VlUtils.h"

namespace vornask {

// `Item` is a value with `std::string GetAsString() const` and `void
// SetAsString(std::string_view)`, which may throw for a text that it doesn't know.
template <class Item>
class TVlCollection {
 public:
  // Called after each change; the changes between BeginUpdate and EndUpdate count as one.
  THandler<void(TVlCollection&)> OnChanged;

  TVlCollection() = default;
  // A copy has the same items. OnChanged stays with the object whose owner set it.
  TVlCollection(const TVlCollection& other) : items_(other.items_) {}
  TVlCollection& operator=(const TVlCollection& other) {
    items_ = other.items_;
    Changed();
    return *this;
  }

  bool operator==(const TVlCollection& other) const { return items_ == other.items_; }

  std::size_t GetCount() const { return items_.size(); }
  const Item& operator[](std::size_t index) const { return items_.at(index); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  void Add(Item item) {
    items_.push_back(std::move(item));
    Changed();
  }
  void Clear() {
    items_.clear();
    Changed();
  }

  std::string GetAsString() const {
    std::string text;
    for (const Item& item : items_) text += (text.empty() ? "" : ",") + item.GetAsString();
    return text;
  }
  // Replaces all items. When one of the parts is refused, those before it stay.
  void SetAsString(std::string_view text) {
    if (text == GetAsString()) return;
    BeginUpdate();
    try {
      items_.clear();
      for (const std::string& part : SplitString(text, ',', true)) {
        Item item;
        item.SetAsString(part);
        items_.push_back(std::move(item));
      }
    } catch (...) {
      EndUpdate();
      throw;
    }
    EndUpdate();
  }

  void BeginUpdate() { ++updateCount_; }
  void EndUpdate() {
    --updateCount_;
    Changed();
  }

 private:
  void Changed() {
    if (updateCount_ == 0 && OnChanged) OnChanged(*this);
  }

  std::vector<Item> items_;
  int updateCount_ = 0;
};

}  // namespace vornask
