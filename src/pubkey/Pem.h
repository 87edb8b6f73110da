// For keys, certificates and revocation lists.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

struct TPemBlock {
  std::string_view Body;
  std::size_t End;  // behind the footer
};
std::optional<TPemBlock> ExtractPEMBlock(std::string_view text, std::string_view label);
std::string WritePEMBlock(std::string_view label, TByteView der);

}  // namespace vornask
