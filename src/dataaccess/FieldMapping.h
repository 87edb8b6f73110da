// Mapping rules at work on the columns of a result: which rule changes a column, and the conversion
// of its values.
#pragma once

#include <cstdint>
#include <string_view>

#include "dataaccess/QXFieldDesc.h"
#include "foundation/Variant.h"
#include "typemap/MapRules.h"

namespace vornask {

struct TFetchConverter;

class TFieldMapping {
 public:
  // The record set's own rules go before those of its connection, if it has one.
  TFieldMapping(const TQXMapRules& own, const TQXMapRules* connections)
      : own_(own), connections_(connections) {}

  // By name before by type, and the record set's own before the connection's; null without one.
  TQXMapRules::RulePtr FindRule(std::string_view fieldName, std::uint16_t dbType,
                                std::int32_t dbLength, std::int32_t dbScale) const;
  // How a column must be fetched for the rule that applies to it; null without one.
  const TFetchConverter* FindFetchConverter(std::string_view fieldName, std::uint16_t dbType,
                                            std::int32_t dbLength, std::int32_t dbScale) const;

  // Notes in the field which rule applies to it, and what becomes of it.
  void ApplyTo(TQXFieldDesc& field) const;

 private:
  const TQXMapRules& own_;
  const TQXMapRules* connections_;
};

// A value of a field that a rule changes, as the rule has it, or back. EDataMappingError for one
// that can't be converted.
TVariant ConvertMapped(const TQXFieldDesc& field, TVariant value, bool toField);

}  // namespace vornask
