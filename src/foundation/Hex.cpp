#include "foundation/Hex.h"

#include <algorithm>

namespace vornask {
namespace {

std::string Encode(std::span<const std::uint8_t> bytes, std::string_view digits) {
  std::string text(bytes.size() * 2, '\0');
  char* out = text.data();
  for (const std::uint8_t byte : bytes) {
    *out++ = digits[byte >> 4];
    *out++ = digits[byte & 0x0F];
  }
  return text;
}

bool InDigitRange(char c) { return c >= '0' && c <= 'f'; }

int DigitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return 0;
}

}  // namespace

std::string BytesToHex(std::span<const std::uint8_t> bytes) {
  return Encode(bytes, "0123456789abcdef");
}

std::string BinToHex(std::span<const std::uint8_t> bytes) {
  return Encode(bytes, "0123456789ABCDEF");
}

std::string BytesToHexWithSeparator(std::span<const std::uint8_t> bytes,
                                    std::string_view separator) {
  if (separator.empty()) throw Exception("Invalid input arguments");
  const std::string digits = BytesToHex(bytes);
  std::string text;
  for (std::size_t i = 0; i < digits.size(); i += 2) {
    if (i > 0) text += separator.front();
    text.append(digits, i, 2);
  }
  return text;
}

std::size_t HexToBin(std::string_view text, std::span<std::uint8_t> target) {
  const std::size_t count = std::min(text.size() / 2, target.size());
  for (std::size_t i = 0; i < count; ++i) {
    const char high = text[2 * i], low = text[2 * i + 1];
    if (!InDigitRange(high) || !InDigitRange(low)) return i;
    target[i] = static_cast<std::uint8_t>(DigitValue(high) << 4 | DigitValue(low));
  }
  return count;
}

TBytes HexToBytes(std::string_view text) {
  const std::size_t odd = text.size() % 2;
  TBytes bytes(text.size() / 2 + odd);
  if (odd != 0) bytes[0] = static_cast<std::uint8_t>(DigitValue(text[0]));
  HexToBin(text.substr(odd), std::span(bytes).subspan(odd));
  return bytes;
}

}  // namespace vornask
