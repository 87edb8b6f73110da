/*
 * Keeps an ordered list of mapping rules and finds the one for a given column. A new rule passes
 * through MakeRule, which checks it against its database type and fills in its format before it
 * becomes an immutable shared object. Both lookups scan from the front, so the order made by
 * AddRule, SetRule and Move decides between rules that overlap.
 */
#include "typemap/MapRules.h"

#include <algorithm>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "typemap/ConverterManager.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

std::string_view GetDefaultFormat(TDataType type, const TConverterManager& manager) {
  switch (type) {
    case dkDate:
      return manager.GetDateFormat();
    case dkTime:
      return manager.GetTimeFormat();
    case dkDateTime:
    case dkSQLTimeStamp:
    case dkSQLTimeStampOffset:
      return manager.GetDateTimeFormat();
    default:
      return {};
  }
}

}  // namespace

TQXMapRules::RulePtr TQXMapRules::AddRule(TQXMapRule rule) {
  RulePtr made = MakeRule(std::move(rule));
  if (made) rules_.push_back(made);
  return made;
}

TQXMapRules::RulePtr TQXMapRules::SetRule(int index, TQXMapRule rule) {
  Assert(index >= 0 && index < Count());
  RulePtr made = MakeRule(std::move(rule));
  if (made) rules_[static_cast<std::size_t>(index)] = made;
  return made;
}

// Runs before the list is touched, so a rule that throws or is dropped leaves the list as it was;
// SetRule then keeps the old rule at its index.
TQXMapRules::RulePtr TQXMapRules::MakeRule(TQXMapRule&& rule) const {
  const auto error =
      DBTypeInfos().CheckTypeMapping(rule.DBType, rule.DBBounds, rule.FieldName.empty());
  if (error) {
    if (SkipInvalidRules) return nullptr;
    throw *error;
  }
  if (rule.Format.empty()) rule.Format = GetDefaultFormat(rule.DataType, GetConverterManager());
  return std::make_shared<const TQXMapRule>(std::move(rule));
}

void TQXMapRules::Move(int from, int to) {
  Assert(from >= 0 && from < Count() && to >= 0 && to < Count());
  const auto begin = rules_.begin();
  // With A B C D, Move(1, 3) gives A C D B and Move(3, 1) gives A D B C. Equal positions change
  // nothing.
  if (from < to)
    std::rotate(begin + from, begin + from + 1, begin + to + 1);
  else
    std::rotate(begin + to, begin + from, begin + from + 1);
}

TQXMapRules::RulePtr TQXMapRules::FindFieldRule(std::string_view fieldName, std::uint16_t dbType,
                                                std::int32_t length, std::int32_t scale) const {
  // With DBType 0 the name alone decides, and the rule's bounds aren't looked at.
  for (const RulePtr& rule : rules_)
    if (!rule->FieldName.empty() && SameText(rule->FieldName, fieldName) &&
        (rule->DBType == 0 || rule->Matches(dbType, length, scale)))
      return rule;
  return nullptr;
}

TQXMapRules::RulePtr TQXMapRules::FindTypeRule(std::uint16_t dbType, std::int32_t length,
                                               std::int32_t scale) const {
  for (const RulePtr& rule : rules_)
    if (rule->DBType != 0 && rule->Matches(dbType, length, scale)) return rule;
  return nullptr;
}

}  // namespace vornask
