#include "http/mime/Base64Coders.h"

#include <algorithm>

namespace vornask {
namespace {

constexpr std::size_t kLineSize = 57;  // bytes, which are 76 characters

}  // namespace

std::size_t TVlBase64Coder::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    if (input[i] == '=') {
      isLast = true;
      // The padding may be two characters long.
      return i + (input.subspan(i).size() > 1 && input[i + 1] == '=' ? 2 : 1);
    }
    if (const int value = kBase64Code.GetValue(input[i]); value != TSixBitCode::kNone)
      bits_.Add(value, output);
  }
  return input.size();
}

void TVlCoderMIME::Start() {
  bits_.DropRest();
  isLineEmpty_ = false;
}

std::size_t TVlCoderMIME::GetBlockSize() const { return 65535 / kLineSize * kLineSize; }

void TVlCoderMIME::EncodeBlock(TByteView input, TBytes& output) {
  while (!input.empty()) {
    const std::size_t count = std::min(input.size(), kLineSize);
    kBase64Code.Encode(input.first(count), output);
    output.insert(output.end(), {'\r', '\n'});
    input = input.subspan(count);
  }
}

std::size_t TVlCoderMIME::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const std::uint8_t character = input[i];
    if (character == '\n') {
      if (isLineEmpty_) {
        isLast = true;
        return i + 1;
      }
      isLineEmpty_ = true;
    } else if (character == '=') {
      bits_.DropRest();
    } else if (const int value = kBase64Code.GetValue(character); value != TSixBitCode::kNone) {
      bits_.Add(value, output);
      isLineEmpty_ = false;
    }
  }
  return input.size();
}

}  // namespace vornask
