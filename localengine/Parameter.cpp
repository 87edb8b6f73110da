/*
 * Checks what a host sets on a parameter, and keeps a command's parameters in order. Dates and
 * UTF-16 text end up as strings in the parameter's one value. In the collection, lookups by name
 * go through Find and then to an index, and the checks of GetParameterByIndex and RequireName turn
 * a miss into an exception before an element is touched.
 */
#include "Parameter.h"

#include <algorithm>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

// Takes off one marker at most; an empty name stays empty.
std::string_view WithoutMarker(std::string_view name) {
  const bool marked = !name.empty() && std::string_view(":@$").find(name.front()) != name.npos;
  return marked ? name.substr(1) : name;
}

}  // namespace

// Checks before it stores, so a refused number leaves the old type in force.
void Parameter::SetParameterDbType(std::int32_t type) {
  constexpr std::int32_t kGap = 24;  // the one number below the last that names no type
  if (type < 0 || type > static_cast<std::int32_t>(DbType::DateTimeOffset) || type == kGap)
    throw Exception("There is no parameter type " + std::to_string(type) + ".");
  type_ = static_cast<DbType>(type);
}

void Parameter::SetParameterDirection(std::int32_t direction) {
  constexpr std::int32_t kDirections[] = {1, 2, 3, 6};  // in, out, in and out, return value
  if (std::find(std::begin(kDirections), std::end(kDirections), direction) == std::end(kDirections))
    throw Exception("There is no parameter direction " + std::to_string(direction) + ".");
  direction_ = direction;
}

// The type counts at the moment of this call: a type set later doesn't reshape the stored text.
// For noon on 2024-02-29, Date keeps "2024-02-29", Time keeps "12:00:00" and the others keep both.
void Parameter::SetParameterAsCharpTicks(std::int64_t value) {
  value_ = type_ == DbType::Date   ? FormatDate(value)
           : type_ == DbType::Time ? FormatTime(value)
                                   : FormatDateTime(value);
}

void Parameter::SetText(std::u16string_view text) {
  auto* held = std::get_if<std::string>(&value_);
  if (!held) held = &value_.emplace<std::string>();
  held->clear();  // whose memory the next of many rows uses again
  AppendUtf8(*held, text);
}

// The first match in order wins. The pointer is borrowed and holds only while something still owns
// the parameter.
const Parameter* ParameterCollection::Find(std::string_view name) const {
  const auto isNamed = [name = WithoutMarker(name)](const auto& held) {
    return SameTextAscii(WithoutMarker(held->GetParameterName()), name);
  };
  const auto found = std::find_if(parameters_.begin(), parameters_.end(), isNamed);
  return found == parameters_.end() ? nullptr : found->get();
}

std::shared_ptr<Parameter> ParameterCollection::GetParameterByIndex(std::int32_t index) const {
  if (index < 0 || index >= GetParametersCount())
    throw Exception("The parameter index is out of range.");
  return parameters_[static_cast<std::size_t>(index)];
}

std::shared_ptr<Parameter> ParameterCollection::GetParameterByName(const std::string& name) const {
  return GetParameterByIndex(RequireName(name));
}

// Compares the objects themselves, so another parameter with an equal name and value isn't found.
std::int32_t ParameterCollection::IndexOfParameter(
    const std::shared_ptr<Parameter>& parameter) const {
  const auto found = std::find(parameters_.begin(), parameters_.end(), parameter);
  return found == parameters_.end() ? -1 : static_cast<std::int32_t>(found - parameters_.begin());
}

std::int32_t ParameterCollection::IndexOfParameterName(const std::string& name) const {
  const Parameter* parameter = Find(name);
  // If Find gave null, nothing matches and the answer is -1, because the collection holds no null:
  // InsertParameter dereferences each parameter that it takes.
  const auto found = std::find_if(parameters_.begin(), parameters_.end(),
                                  [&](const auto& held) { return held.get() == parameter; });
  return found == parameters_.end() ? -1 : static_cast<std::int32_t>(found - parameters_.begin());
}

std::int32_t ParameterCollection::AddParameter(const std::shared_ptr<Parameter>& parameter) {
  InsertParameter(GetParametersCount(), parameter);
  return GetParametersCount() - 1;
}

void ParameterCollection::InsertParameter(std::int32_t index,
                                          const std::shared_ptr<Parameter>& parameter) {
  // An index equal to the count is allowed and appends, which AddParameter relies on.
  if (index < 0 || index > GetParametersCount())
    throw Exception("The parameter index is out of range.");
  // NoteCollection comes first, since it must mark the parameter even when it is new. A new one
  // skips the search, so filling a long list doesn't scan it for each addition. A parameter from
  // another collection is searched for, not found, and accepted.
  if (parameter->NoteCollection() && ContainsParameter(parameter))
    throw Exception("The command has this parameter already.");
  parameters_.insert(parameters_.begin() + index, parameter);
}

void ParameterCollection::RemoveParameter(const std::shared_ptr<Parameter>& parameter) {
  // For a parameter that isn't here the index is -1, which RemoveParameterAt refuses.
  RemoveParameterAt(IndexOfParameter(parameter));
}

void ParameterCollection::RemoveParameterAt(std::int32_t index) {
  // Called for its range check alone; erase() with a bad index would be undefined.
  GetParameterByIndex(index);
  parameters_.erase(parameters_.begin() + index);
}

void ParameterCollection::RemoveParameterAtName(const std::string& name) {
  RemoveParameterAt(RequireName(name));
}

std::int32_t ParameterCollection::RequireName(const std::string& name) const {
  const std::int32_t index = IndexOfParameterName(name);
  if (index < 0) throw Exception("There is no parameter '" + name + "'.");
  return index;
}

}  // namespace vornask::local_engine
