/*
 * Writes and reads the modes of resumption and the pre-shared keys that a client offers or a
 * server picks. In a ClientHello the identities form one list and the binders a second one behind
 * it, paired by position alone; in other messages the body is just the index of the chosen
 * identity. GetBindersSize has to match the second list byte for byte.
 */
#include "tls/extensions/ResumptionExtensions.h"

namespace vornask {

void TTLSPskKeyExchangeModesExtension::WriteBody(TByteWriter& writer, TExtensionPlace) const {
  writer.WriteVector(1, [&] {
    // The order is fixed here, whatever the set was filled with first: both modes give 02 00 01.
    for (const auto mode :
         {TVlPskKeyExchangeMode::kemPskOnly, TVlPskKeyExchangeMode::kemPskWithECDHE}) {
      if (Modes.Contains(mode)) writer.Write(static_cast<std::uint8_t>(mode));
    }
  });
}

void TTLSPskKeyExchangeModesExtension::ReadBody(TByteReader& reader, TExtensionPlace) {
  Modes = {};
  TByteReader codes = ReadVector8(reader);
  while (!codes.AtEnd()) {
    const auto code = codes.Read<std::uint8_t>();
    // Higher codes have no value in the enum and are passed over.
    if (code <= static_cast<std::uint8_t>(TVlPskKeyExchangeMode::kemPskWithECDHE))
      Modes.Add(static_cast<TVlPskKeyExchangeMode>(code));
  }
}

std::size_t TTLSPreSharedKeyExtension::GetBindersSize() const {
  // Two bytes for the length of the list, then one length byte with each binder: two binders of 32
  // bytes give 2 + 33 + 33 = 68.
  std::size_t size = 2;
  for (const TIdentity& identity : Identities) size += 1 + identity.Binder.size();
  return size;
}

void TTLSPreSharedKeyExtension::WriteBody(TByteWriter& writer, TExtensionPlace place) const {
  if (place != TExtensionPlace::ClientHello) {
    writer.Write(SelectedIdentity);
    return;
  }
  writer.WriteVector(2, [&] {
    for (const TIdentity& identity : Identities) {
      writer.WriteVector(2, [&] { writer.WriteBytes(identity.Ticket); });
      writer.Write(identity.ObfuscatedAge);
    }
  });
  writer.WriteVector(2, [&] {
    for (const TIdentity& identity : Identities)
      writer.WriteVector(1, [&] { writer.WriteBytes(identity.Binder); });
  });
}

void TTLSPreSharedKeyExtension::ReadBody(TByteReader& reader, TExtensionPlace place) {
  if (place != TExtensionPlace::ClientHello) {
    SelectedIdentity = reader.Read<std::uint16_t>();
    return;
  }
  Identities.clear();
  TByteReader identities = ReadVector16(reader);
  while (!identities.AtEnd()) {
    TByteReader ticket = ReadVector16(identities);
    // The binder stays empty until the second list is read.
    Identities.push_back({ReadRest(ticket), identities.Read<std::uint32_t>(), {}});
  }
  TByteReader binders = ReadVector16(reader);
  for (TIdentity& identity : Identities) {
    TByteReader binder = ReadVector8(binders);
    identity.Binder = ReadRest(binder);
  }
  // RFC 8446, 4.2.11: as many binders as identities.
  if (!binders.AtEnd() || Identities.empty()) RaiseWrongExtensionData();
}

}  // namespace vornask
