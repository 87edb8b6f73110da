// Numbers modulo L = 2^252 + 27742317777372353535851937790883648493, the order of the base point of
// Ed25519, lowest byte first. In constant time.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "crypto/Field25519.h"

namespace vornask {

T32Bytes ReduceScalar(std::span<const std::uint8_t, 64> number);
T32Bytes MultiplyAddScalars(T32ByteView a, T32ByteView b, T32ByteView c);  // a * b + c

}  // namespace vornask
