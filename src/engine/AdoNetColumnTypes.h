// How the engine's column types appear in the data-access core: the data type that holds their
// values and the length that counts for them.
#pragma once

#include <cstdint>

#include "engine/bridge/AdoNetTypes.h"
#include "typemap/DataTypes.h"

namespace vornask {

// The number by which a result's description names a type; EAdoNetError "Column type is unknown".
TAdoNetType ProviderTypeToAdoNetType(std::int32_t providerType);

// Characters or bytes (the largest number when the column has no limit), digits, or 0.
std::int32_t DBLengthOf(TAdoNetType type, std::int32_t columnSize, std::int32_t precision);

// Exception "Unsupported data type" for a type whose values can't be held.
TDataType DBTypeToDataType(std::uint16_t dbType);

}  // namespace vornask
