#include "json/VlJson.h"

#include <algorithm>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONDate.h"

namespace vornask {
namespace {

void CheckValue(const TJSONValuePtr& value) {
  if (!value) throw JSONException("Invalid value");
}

void AppendName(std::string& path, const std::string& name) {
  if (!path.empty()) path += '.';
  path += name;
}

}  // namespace

void RaiseClassError(TJSONTag tag) {
  throw JSONException(Format("A %s can't be assigned here", TagInfo(tag).ClassName));
}

TJSONValuePtr TJSONValue::Clone() const {
  TJSONValuePtr copy = Copy();
  const std::string path = GetPath();
  void* const context = GetContext();
  if (!path.empty() || context) copy->Tree() = {path, context};
  return copy;
}

TJSONValue& TJSONValue::GetItem(std::size_t) const { throw ERangeError("Invalid range"); }
std::string TJSONValue::GetItemName(std::size_t) const { throw ERangeError("Invalid range"); }

void TJSONValue::Adopt(TJSONValue& child) {
  child.parent_ = this;
  child.tree_.reset();
}

const TJSONValue& TJSONValue::Root() const {
  const TJSONValue* value = this;
  while (value->parent_) value = value->parent_;
  return *value;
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
  std::size_t index = 0;
  while (&parent_->GetItem(index) != this) ++index;
  AppendName(path, parent_->GetItemName(index));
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
    const bool isNamed = GetTag() == TJSONTag::jtObject && SameTextAscii(itemName, name);
    if (isNamed || SameTextAscii(path, name)) return &item;
    if (TJSONValue* const found = item.FindBelow(path, name)) return found;
    path.resize(length);
  }
  return nullptr;
}

TDateTime TJSONDateTime::GetValue() const { return MillisecondsToDateTime(Milliseconds); }
void TJSONDateTime::SetValue(TDateTime value) { Milliseconds = DateTimeToMilliseconds(value); }

TJSONObject::TJSONObject(const TJSONObject& other) : TJSONValueOf(other) {
  for (const auto& [name, value] : other.pairs_) AddPair(name, CopyOf(*value));
}

TJSONObject& TJSONObject::operator=(const TJSONObject& source) {
  for (const auto& [name, value] : pairs_)
    if (const TJSONPair* const pair = source.FindPair(name)) value->Assign(*pair->Value);
  return *this;
}

void TJSONObject::Write(TCustomJSONWriter& writer) const {
  writer.WriteObjectBegin();
  for (const auto& [name, value] : pairs_) {
    writer.WriteName(name);
    value->Write(writer);
  }
  writer.WriteObjectEnd();
}

bool TJSONObject::IsEqual(const TJSONValue& other) const {
  const auto* object = dynamic_cast<const TJSONObject*>(&other);
  return object && std::ranges::equal(pairs_, object->pairs_, [](const auto& a, const auto& b) {
           return a.Name == b.Name && a.Value->IsEqual(*b.Value);
         });
}

void TJSONObject::AddPair(std::string name, TJSONValuePtr value) {
  CheckValue(value);
  Adopt(*value);
  // Most objects have few members but more than one: room for 4, 10, 19, ... suits them best.
  if (pairs_.size() == pairs_.capacity()) pairs_.reserve(pairs_.size() + pairs_.size() / 2 + 4);
  pairs_.push_back({std::move(name), std::move(value)});
}

const TJSONPair* TJSONObject::FindPair(std::string_view name) const {
  const auto found = std::ranges::find_if(
      pairs_, [&](const TJSONPair& pair) { return SameTextAscii(pair.Name, name); });
  return found == pairs_.end() ? nullptr : &*found;
}

void TJSONObject::RemovePair(const TJSONPair& pair) {
  std::erase_if(pairs_, [value = pair.Value.get()](const TJSONPair& own) {
    return own.Value.get() == value;
  });
}

TJSONArray::TJSONArray(const TJSONArray& other) : TJSONValueOf(other) {
  for (const auto& element : other.elements_) AddElement(CopyOf(*element));
}

TJSONArray& TJSONArray::operator=(const TJSONArray& source) {
  const std::size_t count = std::min(GetCount(), source.GetCount());
  for (std::size_t i = 0; i < count; ++i) elements_[i]->Assign(*source.elements_[i]);
  return *this;
}

void TJSONArray::Write(TCustomJSONWriter& writer) const {
  writer.WriteArrayBegin();
  for (const auto& element : elements_) element->Write(writer);
  writer.WriteArrayEnd();
}

bool TJSONArray::IsEqual(const TJSONValue& other) const {
  const auto* array = dynamic_cast<const TJSONArray*>(&other);
  return array && std::ranges::equal(elements_, array->elements_,
                                     [](const auto& a, const auto& b) { return a->IsEqual(*b); });
}

std::size_t TJSONArray::AddElement(TJSONValuePtr value) {
  CheckValue(value);
  Adopt(*value);
  elements_.push_back(std::move(value));
  return elements_.size() - 1;
}

void TJSONArray::RemoveElement(const TJSONValue& value) {
  std::erase_if(elements_, [&](const TJSONValuePtr& own) { return own.get() == &value; });
}

void TJSONJavaScopeCode::Write(TCustomJSONWriter& writer) const {
  writer.WriteScopeCodeBegin(Code);
  Scope.Write(writer);
  writer.WriteScopeCodeEnd();
}

}  // namespace vornask
