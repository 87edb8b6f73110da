// Rules that give a result's fields another data type than their columns would by default. Every
// connection has an ordered collection, and so has every record set; the first rule that fits wins.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "typemap/DBTypeInfos.h"
#include "typemap/DataTypes.h"

namespace vornask {

class TConverterManager;

// Selects fields by name, by database type within bounds, or by both, and says what they become.
struct TQXMapRule {
  std::string FieldName{};   // empty: any field
  std::uint16_t DBType = 0;  // 0: any type, for a rule that names a field
  TDBBounds DBBounds{};

  TDataType DataType = dkUnknown;
  std::int32_t FieldLength = -1;  // -1: follows from the column, as for the scale
  std::int32_t FieldScale = -1;
  bool AllowTruncation = false;  // a value that loses a part on its way isn't an error
  std::string Format{};          // for dates and times

  bool Matches(std::uint16_t dbType, std::int32_t length, std::int32_t scale) const {
    return DBType == dbType && DBBounds.Fit(length, scale);
  }
};

class TQXMapRules {
 public:
  // Shared, since a field keeps the rule it was described with while the collection changes.
  using RulePtr = std::shared_ptr<const TQXMapRule>;

  virtual ~TQXMapRules() = default;

  // The provider's converters.
  virtual const TConverterManager& GetConverterManager() const = 0;

  // Appends a rule, with the manager's format where the rule needs one and gives none. A rule that
  // its database type forbids throws EInvalidDBTypeMapping or, with SkipInvalidRules, is dropped.
  RulePtr AddRule(TQXMapRule rule);
  // Puts a rule in the place of another one, under the same conditions.
  RulePtr SetRule(int index, TQXMapRule rule);
  void Clear() { rules_.clear(); }
  void Move(int from, int to);  // the rules between them close the gap

  int Count() const { return static_cast<int>(rules_.size()); }
  const TQXMapRule& operator[](int index) const { return *rules_[static_cast<std::size_t>(index)]; }

  // The first rule that names the field (without regard to case) and fits the column.
  RulePtr FindFieldRule(std::string_view fieldName, std::uint16_t dbType, std::int32_t length,
                        std::int32_t scale) const;
  // The first rule for the column's database type, whether or not it names a field.
  RulePtr FindTypeRule(std::uint16_t dbType, std::int32_t length, std::int32_t scale) const;

  bool Enabled = true;  // false: the owner's fields get no converters
  bool SkipInvalidRules = false;

 private:
  RulePtr MakeRule(TQXMapRule&& rule) const;  // null for one to be dropped

  std::vector<RulePtr> rules_;
};

}  // namespace vornask
