// Moves one value from the engine's current row into a record.
#pragma once

#include <cstdint>

#include "engine/bridge/IAdoNetDataReader.h"
#include "memdata/Record.h"

namespace vornask {

// The value isn't null. The field is of the data type that the function was found for.
using TFetchValue = void (*)(IAdoNetDataRecord& row, std::int32_t column, TRecord record,
                             const TFieldDesc& field);

// Exception "Unsupported data type" for one that isn't fetched.
TFetchValue FindFetchValue(TDataType type);

}  // namespace vornask
