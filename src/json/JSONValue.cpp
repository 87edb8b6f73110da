/*
 * Does what the values of a JSON tree have in common: finding their root, their place in the
 * parent, their path, and a value below them by name. Path and context are looked up at the root,
 * which the methods reach by climbing parent_. index_ is only a hint, which IndexOf corrects.
 */
#include "json/JSONValue.h"

#include <algorithm>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

void AppendName(std::string& path, const std::string& name) {
  if (!path.empty()) path += '.';
  path += name;
}

}  // namespace

void RaiseClassError(TJSONTag tag) {
  throw JSONException(Format("A %s can't be assigned here", TagInfo(tag).ClassName));
}

std::string TJSONValue::AsString() const { return SerializeToText(*this); }

TJSONValuePtr TJSONValue::Clone() const {
  TJSONValuePtr copy = Copy();
  const std::string path = GetPath();
  void* const context = GetContext();
  // The copy has no parent to derive its path from, so a clone of "a.b" keeps that path in a tree
  // of its own.
  if (!path.empty() || context) copy->Tree() = {path, context};
  return copy;
}

TJSONValue& TJSONValue::GetItem(std::size_t) const { throw ERangeError("Invalid range"); }
std::string TJSONValue::GetItemName(std::size_t) const { throw ERangeError("Invalid range"); }

const TJSONValue& TJSONValue::Root() const {
  const TJSONValue* value = this;
  while (value->parent_) value = value->parent_;
  return *value;
}

// Whoever removes one of many doesn't count those behind it anew. That is done here, once they have
// moved too far to be looked for.
std::size_t TJSONValue::IndexOf(const TJSONValue& child) const {
  constexpr std::size_t kFar = 64;
  // Removals in front leave the stored index too high, so the search goes down: stored 10, three
  // removed, found at 7. The child must be an item of this value, which also ends the walk before
  // it passes 0.
  std::size_t index = std::min<std::size_t>(child.index_, GetCount() - 1);
  for (; child.index_ - index < kFar; --index)
    if (&GetItem(index) == &child) return index;
  for (std::size_t i = 0; i < GetCount(); ++i) GetItem(i).index_ = i;
  return child.index_;
}

TJSONValue::TTree& TJSONValue::Tree() {
  auto& tree = const_cast<TJSONValue&>(Root()).tree_;
  if (!tree) tree = std::make_unique<TTree>();
  return *tree;
}

void* TJSONValue::GetContext() const {
  const auto& tree = Root().tree_;
  return tree ? tree->Context : nullptr;
}

std::string TJSONValue::GetPath() const {
  if (!parent_) return tree_ ? tree_->Path : std::string();
  std::string path = parent_->GetPath();
  AppendName(path, parent_->GetItemName(parent_->IndexOf(*this)));
  return path;
}

TJSONValue* TJSONValue::FindValue(std::string_view name) const {
  std::string path = GetPath();
  return FindBelow(path, name);
}

// `path` is that of the value, and is so again at the end unless something was found.
TJSONValue* TJSONValue::FindBelow(std::string& path, std::string_view name) const {
  const std::size_t length = path.size();
  for (std::size_t i = 0; i < GetCount(); ++i) {
    const std::string itemName = GetItemName(i);
    AppendName(path, itemName);
    TJSONValue& item = GetItem(i);
    // Names of array items count only as part of a path.
    const bool isNamed = GetTag() == TJSONTag::jtObject && SameTextAscii(itemName, name);
    if (isNamed || SameTextAscii(path, name)) return &item;
    // Looks below an item before going on to its next sibling, so the first hit in that order
    // wins.
    if (TJSONValue* const found = item.FindBelow(path, name)) return found;
    path.resize(length);
  }
  return nullptr;
}

}  // namespace vornask
