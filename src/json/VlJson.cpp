/*
 * Keeps the members of objects and the elements of arrays in order, together with each child's
 * link to its parent. A value that is put in is checked for null, then adopted, which records
 * parent and index, and only then stored. Copying makes new children and adds them the same way,
 * while assignment leaves the children where they are and passes content down to them. Writing and
 * comparing go through the tree by recursion.
 */
#include "json/VlJson.h"

#include <algorithm>

#include "foundation/OperationExceptions.h"
#include "json/JSONDate.h"

namespace vornask {
namespace {

void CheckValue(const TJSONValuePtr& value) {
  // Callers do this before anything else, since Adopt needs a real value; a null thus leaves the
  // container unchanged.
  if (!value) throw JSONException("Invalid value");
}

}  // namespace

TDateTime TJSONDateTime::GetValue() const { return MillisecondsToDateTime(Milliseconds); }
void TJSONDateTime::SetValue(TDateTime value) { Milliseconds = DateTimeToMilliseconds(value); }

TJSONObject::TJSONObject(const TJSONObject& other) : TJSONValueOf(other) {
  // The children are cloned one by one, as each has a single owner, and AddPair makes the new
  // object their parent.
  for (const auto& [name, value] : other.pairs_) AddPair(name, CopyOf(*value));
}

TJSONObject& TJSONObject::operator=(const TJSONObject& source) {
  // Goes by the members that are here: {"a":1,"b":2} given {"B":3,"c":4} becomes {"a":1,"b":3}. If
  // a counterpart is of another class, Assign throws, and the members before it have their new
  // content by then.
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
  // Names must agree in case here, unlike in FindPair, and a different number of members makes the
  // objects unequal.
  return object && std::ranges::equal(pairs_, object->pairs_, [](const auto& a, const auto& b) {
           return a.Name == b.Name && a.Value->IsEqual(*b.Value);
         });
}

void TJSONObject::AddPair(std::string name, TJSONValuePtr value) {
  CheckValue(value);
  Adopt(*value, pairs_.size());
  // Most objects have few members but more than one: room for 4, 10, 19, ... suits them best.
  if (pairs_.size() == pairs_.capacity()) pairs_.reserve(pairs_.size() + pairs_.size() / 2 + 4);
  pairs_.emplace_back(std::move(name), std::move(value));
}

const TJSONPair* TJSONObject::FindPair(std::string_view name) const {
  const auto found = std::ranges::find_if(
      pairs_, [&](const TJSONPair& pair) { return SameTextAscii(pair.Name, name); });
  return found == pairs_.end() ? nullptr : &*found;
}

void TJSONObject::RemovePair(const TJSONPair& pair) {
  if (pair.Value->GetParent() != this) return;
  // The members behind the removed one move up but keep their recorded index, which may then be
  // too high; IndexOf has to allow for that. The caller's reference no longer stands for the
  // removed pair afterwards.
  pairs_.erase(pairs_.begin() + static_cast<std::ptrdiff_t>(IndexOf(*pair.Value)));
}

void TJSONObject::SetItem(std::size_t index, TJSONValuePtr value) {
  CheckValue(value);
  // An index past the end throws here, before the new value is adopted or the old one touched.
  TJSONPair& pair = pairs_.at(index);
  Adopt(*value, index);
  pair.Value = std::move(value);
}

TJSONArray::TJSONArray(const TJSONArray& other) : TJSONValueOf(other) {
  for (const auto& element : other.elements_) AddElement(CopyOf(*element));
}

TJSONArray& TJSONArray::operator=(const TJSONArray& source) {
  // Elements are matched by position, and what is left over on either side is ignored: [1,2,3]
  // given [7,8] becomes [7,8,3].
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
  Adopt(*value, elements_.size());
  // Asks for room for 4, 12, 28 and so on, so that long arrays are seldom moved while they grow.
  if (elements_.size() == elements_.capacity()) elements_.reserve(2 * elements_.size() + 4);
  elements_.push_back(std::move(value));
  return elements_.size() - 1;
}

void TJSONArray::RemoveElement(const TJSONValue& value) {
  // IndexOf is meant for children of this array, so a value from elsewhere is left alone.
  if (value.GetParent() != this) return;
  elements_.erase(elements_.begin() + static_cast<std::ptrdiff_t>(IndexOf(value)));
}

void TJSONArray::SetItem(std::size_t index, TJSONValuePtr value) {
  CheckValue(value);
  TJSONValuePtr& element = elements_.at(index);
  Adopt(*value, index);
  // Destroys the element that stood here, so pointers to it end with this line.
  element = std::move(value);
}

void TJSONJavaScopeCode::Write(TCustomJSONWriter& writer) const {
  writer.WriteScopeCodeBegin(Code);
  // The scope writes its own begin and end, which makes it the single object that the writer
  // expects between the two calls.
  Scope.Write(writer);
  writer.WriteScopeCodeEnd();
}

}  // namespace vornask
