// The description of a result column as the data-access core sees it: what the driver reports of
// the column, the table it comes from and the mapping rule that changes how its values are given
// out.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "memdata/FieldDesc.h"

namespace vornask {

class TSQLInfo;
struct TOnDemandConverter;
struct TQXMapRule;
struct TQXTableInfo;

class TQXFieldDesc : public TFieldDesc {
 public:
  std::uint16_t DBType = 0;  // the driver's type code
  std::int32_t DBLength = 0;
  std::int32_t DBScale = 0;

  // The mapping rule that applies to the field, and what becomes of it.
  std::shared_ptr<const TQXMapRule> MapRule;
  // Null: the value is given out as it lies, and the next three mean nothing.
  const TOnDemandConverter* FetchConverter = nullptr;
  TDataType MapDataType = dkUnknown;
  std::int32_t MapLength = -1;
  std::int32_t MapScale = -1;

  const TQXTableInfo* TableInfo = nullptr;  // null when the driver doesn't say

  std::int32_t GetMapLength() const override { return FetchConverter ? MapLength : Length; }
  TDataType GetMapDataType() const override { return FetchConverter ? MapDataType : DataType; }

  // Protects a data field against writing, unless it belongs to the table that is being updated.
  void SetFieldReadOnly(bool value, const TQXTableInfo* updatingTable);

  // The actual name as a statement names the column. It is always quoted, since it may be a
  // keyword.
  std::string GetQuotedActualName(const TSQLInfo& dialect) const;
};

}  // namespace vornask
