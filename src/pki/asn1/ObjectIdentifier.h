// Object identifiers: "1.2.840.113549" and its encoding.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

// Numbers take up to 128 bits, as identifiers made of a UUID do. Every encoding has a text of its
// own, so that texts can be compared; padded or cut-off numbers throw seWrongDataFormat.
std::string DecodeOID(TByteView content);
// seCannotConvert for a text that isn't at least two numbers.
TBytes EncodeOID(std::string_view text);

}  // namespace vornask
