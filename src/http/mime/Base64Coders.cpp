/*
 * Encodes and decodes Base64 in blocks, either as one run or in lines ended by CR LF. Bits left
 * over from one DecodeBlock call stay in bits_ for the next, so a group of four characters may be
 * split between blocks; Start clears them.
 */
#include "http/mime/Base64Coders.h"

#include <algorithm>

#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

// A multiple of three, so full lines need no padding: 57 / 3 * 4 = 76.
constexpr std::size_t kLineSize = 57;  // bytes, which are 76 characters

}  // namespace

void TVlCustomBase64Coder::SetCodingTable(std::string_view alphabet, char padding) {
  if (alphabet.size() != TCode::kSize) throw ArgumentException("CodingStr");
  code_ = TCode(alphabet, padding);
}

void TVlCustomBase64Coder::AppendEncoded(TByteView input, TBytes& output) const {
  Append(output, code_.Encode(input));
}

std::size_t TVlBase64Coder::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const char character = static_cast<char>(input[i]);
    if (character == code_.GetPadding()) {
      isLast = true;
      // The padding may be two characters long.
      return i + (i + 1 < input.size() && input[i + 1] == input[i] ? 2 : 1);
    }
    // Characters outside the alphabet, such as line ends, are skipped.
    if (const int value = code_.GetValue(character); value != TCode::kNone)
      bits_.Add(value, output);
  }
  return input.size();
}

void TVlCoderMIME::Start() {
  bits_.DropRest();
  isLineEmpty_ = isLinePadded_ = false;
}

// A multiple of the line size, 1149 * 57 = 65493, so that blocks of this size end in full lines.
std::size_t TVlCoderMIME::GetBlockSize() const { return 65535 / kLineSize * kLineSize; }

void TVlCoderMIME::EncodeBlock(TByteView input, TBytes& output) {
  while (!input.empty()) {
    const std::size_t count = std::min(input.size(), kLineSize);
    AppendEncoded(input.first(count), output);
    Append(output, "\r\n");
    input = input.subspan(count);
  }
}

std::size_t TVlCoderMIME::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const char character = static_cast<char>(input[i]);
    if (character == '\n') {
      // Nothing but CR came since the last line end. The flag starts as false, so a line end at
      // the very start doesn't end the text.
      if (isLineEmpty_) {
        isLast = true;
        return i + 1;
      }
      isLineEmpty_ = true;
      isLinePadded_ = false;
    } else if (character != '\r') {
      isLineEmpty_ = false;
      if (character == code_.GetPadding()) {
        // The bits left before the padding belong to no byte; dropped, they can't shift the text
        // in the next line.
        bits_.DropRest();
        isLinePadded_ = true;
      }
      const int value = code_.GetValue(character);
      if (value != TCode::kNone && !isLinePadded_) bits_.Add(value, output);
    }
  }
  return input.size();
}

}  // namespace vornask
