// An expression over the fields of a record as a tree, which TCondition builds and TData evaluates.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/Variant.h"
#include "memdata/FieldDesc.h"

namespace vornask {

enum class TExpressionType : std::uint8_t {
  ntUnknown,
  ntEqual,
  ntMore,
  ntLess,
  ntMoreEqual,
  ntLessEqual,
  ntNoEqual,
  ntAnd,
  ntOr,
  ntNot,
  ntField,
  ntValue,
  ntLike,
  ntNotLike,
  ntIn,
  ntNotIn,
  ntPlus,
  ntMinus,
  ntMul,
  ntDiv,
  // Functions
  ntLower,
  ntUpper,
  ntYear,
  ntMonth,
  ntDay,
  ntHour,
  ntMinute,
  ntSecond,
  ntDate,
  ntTime,
  ntTrim,
  ntTrimLeft,
  ntTrimRight,
};

struct TExpressionNode {
  TExpressionType NodeType = TExpressionType::ntUnknown;
  std::vector<const TExpressionNode*> Operands;  // two; one of ntNot; any number of ntAnd and ntOr
  const TFieldDesc* FieldDesc = nullptr;         // of ntField
  TVariant Value;                                // of ntValue; for ntIn, an array
  // What is applied to the value of a field or constant; ntUnknown for nothing.
  TExpressionType Function = TExpressionType::ntUnknown;
  int Depth = 1;  // levels of nodes from here down
};

}  // namespace vornask
