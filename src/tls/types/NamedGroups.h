// The groups in which a secret is agreed on: elliptic curves, and the primes of RFC 7919.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "crypto/Algorithms.h"
#include "foundation/Bytes.h"
#include "foundation/EnumSet.h"

namespace vornask {

enum class TVlKExNamedGroupType : std::uint8_t {
#define VL_NAMED_GROUP(group, ...) group,
#include "tls/types/NamedGroups.def"
#undef VL_NAMED_GROUP
};
using TVlKExNamedGroupTypes = TEnumSet<TVlKExNamedGroupType>;

struct TNamedGroupParams {
  std::uint16_t Code;
  std::size_t Size;  // of a coordinate or of the prime, in bytes
};

const TNamedGroupParams& GetNamedGroupParams(TVlKExNamedGroupType group);
std::optional<TVlKExNamedGroupType> CodeToNamedGroup(std::uint16_t code);

constexpr bool IsFiniteFieldGroup(TVlKExNamedGroupType group) {
  return group >= TVlKExNamedGroupType::kex_ffDHE2048;
}
// For the other groups.
constexpr TVlECName NamedGroupToECName(TVlKExNamedGroupType group) {
  return static_cast<TVlECName>(group);
}

// For a finite-field group: its prime, highest byte first. The generator of all of them is 2.
TBytes GetFFDHEPrime(TVlKExNamedGroupType group);

}  // namespace vornask
