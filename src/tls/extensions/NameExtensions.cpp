/*
 * Writes and reads lists of names, each with its length in front: hosts with a type byte and a
 * length of two bytes, protocols with a length of one byte. Reading replaces the names held
 * before, and an empty body leaves none.
 */
#include "tls/extensions/NameExtensions.h"

namespace vornask {
namespace {

constexpr std::uint8_t kHostName = 0;

std::string ReadText(TByteReader& reader) {
  const TBytes bytes = ReadRest(reader);
  return {bytes.begin(), bytes.end()};
}

}  // namespace

void TTLSServerNameExtension::WriteBody(TByteWriter& writer, TExtensionPlace place) const {
  if (place != TExtensionPlace::ClientHello) return;
  // One name of 11 bytes makes a list of 1 + 2 + 11 = 14 bytes and a body of 16.
  writer.WriteVector(2, [&] {
    for (const std::string& name : ServerNames) {
      writer.Write(kHostName);
      writer.WriteVector(2, [&] { writer.WriteBytes(AsBytes(name)); });
    }
  });
}

void TTLSServerNameExtension::ReadBody(TByteReader& reader, TExtensionPlace) {
  ServerNames.clear();
  if (reader.AtEnd()) return;
  TByteReader names = ReadVector16(reader);
  while (!names.AtEnd()) {
    // A name of another type ends the reading with an alert; it isn't passed over.
    if (names.Read<std::uint8_t>() != kHostName) RaiseWrongExtensionData();
    TByteReader name = ReadVector16(names);
    ServerNames.push_back(ReadText(name));
  }
}

void TTLSApplicationLayerProtocolNegotiationExtension::WriteBody(TByteWriter& writer,
                                                                 TExtensionPlace) const {
  // For h2 alone the body is 00 03 02 68 32.
  writer.WriteVector(2, [&] {
    for (const std::string& name : ProtocolNames)
      writer.WriteVector(1, [&] { writer.WriteBytes(AsBytes(name)); });
  });
}

void TTLSApplicationLayerProtocolNegotiationExtension::ReadBody(TByteReader& reader,
                                                                TExtensionPlace) {
  ProtocolNames.clear();
  if (reader.AtEnd()) return;
  TByteReader names = ReadVector16(reader);
  while (!names.AtEnd()) {
    TByteReader name = ReadVector8(names);
    ProtocolNames.push_back(ReadText(name));
  }
}

}  // namespace vornask
