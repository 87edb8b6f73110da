// How libcrypto names the curves.
#pragma once

#include <optional>
#include <string_view>

#include "crypto/Algorithms.h"

namespace vornask {

const char* ECNameToLibCrypto(TVlECName curve);  // seUnknownEllipticCurveId
std::optional<TVlECName> ECNameFromLibCrypto(std::string_view name);

}  // namespace vornask
