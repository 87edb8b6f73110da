#include "http/mime/SixBitCode.h"

#include <algorithm>

namespace vornask {

constinit const TSixBitCode kBase64Code(
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/", '=');

void TSixBitCode::Encode(TByteView input, TBytes& output) const {
  constexpr std::size_t kGroup = 3;
  output.reserve(output.size() + (input.size() + 2) / kGroup * 4);
  while (!input.empty()) {
    const TByteView group = input.first(std::min(input.size(), kGroup));
    input = input.subspan(group.size());
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < kGroup; ++i) bits = bits << 8 | (i < group.size() ? group[i] : 0U);
    for (std::size_t i = 0; i <= kGroup; ++i)
      output.push_back(i <= group.size() ? alphabet_[bits >> (18 - 6 * i) & 63] : padding_);
  }
}

}  // namespace vornask
