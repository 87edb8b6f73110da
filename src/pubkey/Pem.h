// Base64 text between a BEGIN and an END line: keys, certificates and revocation lists.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

constexpr std::size_t kPemLineWidth = 64;

struct TPemBlock {
  std::string_view Body;  // without the blanks around it, and not decoded yet
  std::size_t End;        // in the text, behind the footer
};

// The first block with that label, wherever it stands. seUnexpectedEndStorageContent when its
// footer is missing.
std::optional<TPemBlock> ExtractPEMBlock(std::string_view text, std::string_view label);
std::string WritePEMBlock(std::string_view label, TByteView der);

// The text in lines of that width, each with a line feed. With continuation, a backslash is the
// last character of all lines but one.
std::string WriteLines(std::string_view text, std::size_t width, bool continuation = false);

// For files with private keys, which leave no other trace in memory.
void AppendText(TSecretBytes& file, std::string_view text);
void AppendBase64Lines(TSecretBytes& file, TByteView bytes, std::size_t width);
TSecretBytes DecodeSecretBase64(std::string_view text);

}  // namespace vornask
