// Bytes as hexadecimal text and back.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

std::string BytesToHex(std::span<const std::uint8_t> bytes);  // 01ab
std::string BinToHex(std::span<const std::uint8_t> bytes);    // 01AB
// Lower-case pairs with the first character of `separator` between them: 01:ab. An empty separator
// throws Exception.
std::string BytesToHexWithSeparator(std::span<const std::uint8_t> bytes,
                                    std::string_view separator);

// Reading is lenient, since the texts come from many hands: it ends at the first pair with a
// character outside "0" to "f", and the other characters within that range that are no digits count
// as 0.
//
// Fills `target` from the start and answers how many bytes were read.
std::size_t HexToBin(std::string_view text, std::span<std::uint8_t> target);
// One byte for each two characters, the bytes that weren't read being 0. An odd first character
// makes a byte of its own.
TBytes HexToBytes(std::string_view text);

}  // namespace vornask
