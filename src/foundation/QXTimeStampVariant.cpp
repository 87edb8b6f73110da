/*
 * Puts time stamp records into variants once they pass their check, and gets them back by testing
 * the variant's type, from empty or null through the record itself to dates and doubles. The two
 * record kinds don't convert into each other.
 */
#include "foundation/QXTimeStampVariant.h"

namespace vornask {
namespace {

bool IsDateOrDouble(const TVariant& value) { return value.Is<TDateTime>() || value.Is<double>(); }

}  // namespace

TVariant VarSQLTimeStampCreate(const TSQLTimeStamp& value) {
  CheckSQLTimeStamp(value);
  return value;
}

TVariant VarSQLTimeStampOffsetCreate(const TSQLTimeStampOffset& value) {
  CheckSQLTimeStampOffset(value);
  return value;
}

TSQLTimeStamp VarToSQLTimeStamp(const TVariant& value) {
  if (value.IsEmptyOrNull()) return NullSQLTimeStamp;
  if (const auto* timeStamp = value.GetIf<TSQLTimeStamp>()) return *timeStamp;
  if (IsDateOrDouble(value)) return DateTimeToSQLTimeStamp(value.ToDateTime());
  throw EVariantError();
}

TSQLTimeStampOffset VarToSQLTimeStampOffset(const TVariant& value) {
  if (value.IsEmptyOrNull()) return NullSQLTimeStampOffset;
  if (const auto* timeStamp = value.GetIf<TSQLTimeStampOffset>()) return *timeStamp;
  if (IsDateOrDouble(value)) return DateTimeToSQLTimeStampOffset(value.ToDateTime());
  // Text that can't be read as a time stamp ends in EConvertError, not in the EVariantError of an
  // unsuitable type.
  if (value.Is<std::string>() || value.Is<std::u16string>())
    return StrToSQLTimeStampOffset(value.ToText());
  throw EVariantError();
}

}  // namespace vornask
