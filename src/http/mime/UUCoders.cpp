#include "http/mime/UUCoders.h"

#include <algorithm>
#include <utility>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr std::size_t kUULineSize = 45;

constexpr TBitAlphabet<6> kUUCode(
    "`!\"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_", '`');
constexpr TBitAlphabet<6> kXXCode(
    "+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz", '+');

}  // namespace

TVlCoderUUE::TVlCoderUUE() : TVlCustomCoderUUE(kUUCode, true) {}  // as older programs write it
TVlCoderXXE::TVlCoderXXE() : TVlCustomCoderUUE(kXXCode, false) {}

std::string TVlCustomCoderUUE::GetEncodeHeader() const {
  if (FileName.find_first_of("\r\n") != FileName.npos) throw ArgumentException("FileName");
  return Format("begin %d %s\r\n", FileMode, FileName);
}

std::string TVlCustomCoderUUE::GetEncodeFooter() const {
  return std::string(1, code_.GetCharacter(0)) + "\r\nend\r\n";
}

std::size_t TVlCustomCoderUUE::GetBlockSize() const { return 65535 / kUULineSize * kUULineSize; }

void TVlCustomCoderUUE::EncodeBlock(TByteView input, TBytes& output) {
  while (!input.empty()) {
    const std::size_t count = std::min(input.size(), kUULineSize);
    output.push_back(static_cast<std::uint8_t>(code_.GetCharacter(count)));
    AppendEncoded(input.first(count), output);
    Append(output, "\r\n");
    input = input.subspan(count);
  }
}

int TVlCustomCoderUUE::GetValue(char character) const {
  if (character == ' ' && isBlankZero_) return 0;
  return code_.GetValue(character);
}

bool TVlCustomCoderUUE::DecodeLine(std::string_view line, bool isWhole, TBytes& output) const {
  const int length = line.empty() ? 0 : GetValue(line[0]);
  if (length == TCode::kNone) throw InvalidDataException("Data contain illegal characters");
  if (length == 0) return false;
  const std::size_t end = output.size() + static_cast<std::size_t>(length);
  TBitCollector<6> bits;
  for (const char character : line.substr(1))
    if (const int value = GetValue(character); value != TCode::kNone) bits.Add(value, output);
  // Blanks at the end of a line get lost on the way.
  while (isWhole && isBlankZero_ && output.size() < end) bits.Add(0, output);
  output.resize(std::min(output.size(), end));
  return true;
}

std::size_t TVlCustomCoderUUE::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  const std::string_view text = AsText(input);
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t lineEnd = text.find('\n', start);
    if (lineEnd == std::string_view::npos && !isLast) return start;
    std::string_view line = text.substr(start, lineEnd - start);
    start = std::min(lineEnd, text.size() - 1) + 1;
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (std::exchange(isFirstLine_, false) && line.starts_with("begin ")) continue;
    if (!DecodeLine(line, lineEnd != std::string_view::npos, output)) {
      isLast = true;
      return start;
    }
  }
  return text.size();
}

}  // namespace vornask
