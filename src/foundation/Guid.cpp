#include "foundation/Guid.h"

#include <algorithm>

#include "foundation/Hex.h"

namespace vornask {
namespace {

constexpr std::string_view kForm = "{XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX}";

bool IsHexDigit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f');
}

}  // namespace

bool TryStrToGUID(std::string_view text, TGUID& guid) {
  if (text.size() != kForm.size()) return false;
  std::string digits;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (kForm[i] == 'X' ? !IsHexDigit(text[i]) : text[i] != kForm[i]) return false;
    if (kForm[i] == 'X') digits += text[i];
  }
  guid = BytesToGUID(std::span<const std::uint8_t, 16>(HexToBytes(digits)));
  return true;
}

TGUID BytesToGUID(std::span<const std::uint8_t, 16> bytes) {
  TGUID guid;
  guid.D1 = static_cast<std::uint32_t>(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
  guid.D2 = static_cast<std::uint16_t>(bytes[4] << 8 | bytes[5]);
  guid.D3 = static_cast<std::uint16_t>(bytes[6] << 8 | bytes[7]);
  std::copy(bytes.begin() + 8, bytes.end(), guid.D4.begin());
  return guid;
}

TBytes GUIDToBytes(const TGUID& guid) {
  TBytes bytes;
  for (const int shift : {24, 16, 8, 0})
    bytes.push_back(static_cast<std::uint8_t>(guid.D1 >> shift));
  for (const std::uint16_t field : {guid.D2, guid.D3})
    for (const int shift : {8, 0}) bytes.push_back(static_cast<std::uint8_t>(field >> shift));
  bytes.insert(bytes.end(), guid.D4.begin(), guid.D4.end());
  return bytes;
}

std::string GuidToStr(const TGUID& guid, bool withBraces) {
  std::string text = BinToHex(GUIDToBytes(guid));
  for (const std::size_t dash : {8, 13, 18, 23}) text.insert(dash, 1, '-');
  return withBraces ? '{' + text + '}' : text;
}

}  // namespace vornask
