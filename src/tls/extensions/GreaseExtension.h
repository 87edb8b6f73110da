// Values without a meaning, which keep servers from refusing what they don't know (RFC 8701).
#pragma once

#include "tls/extensions/HelloExtension.h"

namespace vornask {

// 0x0A0A, 0x1A1A to 0xFAFA, for extensions, groups and key shares.
std::uint16_t RandomGreaseCode();
constexpr bool IsGreaseCode(std::uint16_t code) {
  return (code & 0x0F0F) == 0x0A0A && code >> 8 == (code & 0xFF);
}

class TTLSGreaseExtension
    : public TTLSExtensionOf<TTLSGreaseExtension, TTLSExtensionType::etGrease> {
 public:
  std::uint16_t Code = RandomGreaseCode();

  std::uint16_t GetExtensionCode() const override { return Code; }
  void WriteBody(TByteWriter&, TExtensionPlace) const override {}
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    if (ReadRest(reader).size() > 1) RaiseWrongExtensionData();
  }
};

class TTLSUnknownExtension
    : public TTLSExtensionOf<TTLSUnknownExtension, TTLSExtensionType::etUnknown> {
 public:
  std::uint16_t Code = 0xFFFF;
  TBytes Data;

  std::uint16_t GetExtensionCode() const override { return Code; }
  void WriteBody(TByteWriter& writer, TExtensionPlace) const override { writer.WriteBytes(Data); }
  void ReadBody(TByteReader& reader, TExtensionPlace) override { Data = ReadRest(reader); }
};

}  // namespace vornask
