// Time stamps in variants: each kind converts from dates and numbers but from no other type.
#pragma once

#include "foundation/Variant.h"

namespace vornask {

// The record checked for storage, or EConvertError.
TVariant VarSQLTimeStampCreate(const TSQLTimeStamp& value = NullSQLTimeStamp);
TVariant VarSQLTimeStampOffsetCreate(const TSQLTimeStampOffset& value = NullSQLTimeStampOffset);

inline bool VarIsSQLTimeStamp(const TVariant& value) { return value.Is<TSQLTimeStamp>(); }
inline bool VarIsSQLTimeStampOffset(const TVariant& value) {
  return value.Is<TSQLTimeStampOffset>();
}

// The null record for empty and null; the record with an offset is also read from text.
// EVariantError for any other type.
TSQLTimeStamp VarToSQLTimeStamp(const TVariant& value);
TSQLTimeStampOffset VarToSQLTimeStampOffset(const TVariant& value);

}  // namespace vornask
