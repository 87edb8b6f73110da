// The converters between the internal data types, each named after its pair: Int32ToWideString. All
// are one template over the two types; DataConverters.def lists them.
#pragma once

#include "typemap/Convert.h"
#include "typemap/DataTypes.h"

namespace vornask {

struct TDataConverters {
#define CONVERTER(name, source, target, size) static TConvertStatus name(TConvertInfo& info);
#include "typemap/DataConverters.def"
#undef CONVERTER
};

}  // namespace vornask
