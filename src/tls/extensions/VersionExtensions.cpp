/*
 * Translates between wire codes and protocol values through one table. A client's hello carries a
 * list behind a one-byte length, while any other place carries a single code that has to mean TLS
 * 1.3.
 */
#include "tls/extensions/VersionExtensions.h"

namespace vornask {
namespace {

constexpr struct {
  std::uint16_t Code;
  TVlSSLProtocol Protocol;
} kVersions[] = {
    {0x0304, TVlSSLProtocol::spTls13},
    {0x0303, TVlSSLProtocol::spTls12},
    {0x0302, TVlSSLProtocol::spTls11},
    {0x0301, TVlSSLProtocol::spTls1},
    {0x0300, TVlSSLProtocol::spSsl3},
};
constexpr std::uint16_t kTls13 = 0x0304;
constexpr std::uint16_t kTls13Draft28 = 0x7F1C;  // the last draft, the same but for its number

}  // namespace

void TTLSSupportedVersionsExtension::WriteBody(TByteWriter& writer, TExtensionPlace place) const {
  if (place != TExtensionPlace::ClientHello) {
    writer.Write(kTls13);
    return;
  }
  writer.WriteVector(1, [&] {
    // The table's order becomes the order on the wire, highest first: with TLS 1.3 and 1.2 in
    // Versions the body is 06, then 0x0304, 0x7F1C and 0x0303.
    for (const auto& version : kVersions) {
      if (!Versions.Contains(version.Protocol)) continue;
      writer.Write(version.Code);
      if (version.Code == kTls13) writer.Write(kTls13Draft28);
    }
  });
}

void TTLSSupportedVersionsExtension::ReadBody(TByteReader& reader, TExtensionPlace place) {
  Versions = {};
  if (place != TExtensionPlace::ClientHello) {
    const auto selected = reader.Read<std::uint16_t>();
    if (selected != kTls13 && selected != kTls13Draft28) RaiseWrongExtensionData();
    Versions.Add(TVlSSLProtocol::spTls13);
    return;
  }
  TByteReader versions = ReadVector8(reader);
  while (!versions.AtEnd()) {
    const auto code = versions.Read<std::uint16_t>();
    // A code without a row adds nothing and raises nothing, so a client may list versions unknown
    // here.
    for (const auto& version : kVersions) {
      if (version.Code == code) Versions.Add(version.Protocol);
    }
  }
}

}  // namespace vornask
