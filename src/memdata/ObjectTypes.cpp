/*
 * Resolves paths such as ADDRESS.LINES[2] against nested attribute lists and turns the steps found
 * back into text. FindAttributeChain does the walk and answers an empty chain on failure; the
 * other lookups build on it and differ in whether they throw and whether they give the whole chain
 * or its last attribute. The steps point into the object types, so they hold only while those live
 * and keep their attributes.
 */
#include "memdata/ObjectTypes.h"

#include <charconv>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

constexpr std::string_view kElement = "ELEMENT";  // the attribute that describes a collection's

const TAttribute* AttributeOf(const TObjectType& type, std::string_view name) {
  for (const auto& attribute : type.Attributes)
    if (SameText(attribute->Name, name)) return attribute.get();
  return nullptr;
}

// Takes "[n]" and a dot behind it off the front of `path`.
bool TakeIndex(std::string_view& path, std::int32_t& index) {
  const std::size_t end = path.find(']');
  if (end == path.npos) return false;
  // Blanks around the number are allowed, but nothing else may stand there: "[ 2 ]" gives 2, while
  // "[]" and "[2x]" fail.
  const std::string_view digits = Trim(path.substr(1, end - 1));
  const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), index);
  if (error != std::errc{} || stop != digits.data() + digits.size()) return false;
  path.remove_prefix(end + 1);
  if (path.starts_with('.')) path.remove_prefix(1);
  return true;
}

}  // namespace

// Each pass takes one step off the front of the path. ADDRESS.LINES[2] gives three: ADDRESS,
// LINES, and the attribute ELEMENT of the type of LINES with index 2. A failure at any point drops
// the steps found so far.
std::vector<TAttributeStep> TObjectType::FindAttributeChain(std::string_view path) const {
  std::vector<TAttributeStep> steps;
  const TObjectType* type = this;
  bool isMore = true;
  while (isMore) {
    path = Trim(path);
    std::string_view name = kElement;
    std::int32_t index = -1;
    bool isParent = false;  // a dot follows: the attribute must be structured
    if (path.starts_with('[')) {
      if (!TakeIndex(path, index)) return {};
      isMore = !path.empty();
    } else {
      const std::size_t end = path.find_first_of(".[");
      name = path.substr(0, end);
      isMore = end != path.npos;
      isParent = isMore && path[end] == '.';
      // A dot goes with the name, but a bracket stays, because the next pass knows an element by
      // it.
      path.remove_prefix(isMore ? end + isParent : path.size());
    }
    const TAttribute* attribute = type ? AttributeOf(*type, name) : nullptr;
    if (!attribute || (isParent && !IsObjectDataType(attribute->DataType))) return {};
    steps.push_back({attribute, index});
    // Null behind an attribute without a type of its own; a further step then finds no attribute
    // and the path fails.
    type = attribute->ObjectType.get();
  }
  return steps;
}

const TAttribute* TObjectType::FindAttribute(std::string_view path) const {
  const auto steps = FindAttributeChain(path);
  return steps.empty() ? nullptr : steps.back().Attribute;
}

std::vector<TAttributeStep> TObjectType::AttributeChainByName(std::string_view path) const {
  auto steps = FindAttributeChain(path);
  // Throwing here means a returned chain has at least one step, which AttributeByName relies on.
  if (steps.empty()) throw Exception(Format(daconsts::sattributenotfount, path));
  return steps;
}

const TAttribute& TObjectType::AttributeByName(std::string_view path) const {
  return *AttributeChainByName(path).back().Attribute;
}

std::string AttributeChainAsString(std::span<const TAttributeStep> steps) {
  std::string path;
  for (const TAttributeStep& step : steps) {
    // An element is written as its index alone; the name ELEMENT doesn't appear in a path.
    if (step.Index >= 0)
      path += Format("[%d]", step.Index);
    else
      path += (path.empty() ? "" : ".") + step.Attribute->Name;
  }
  return path;
}

}  // namespace vornask
