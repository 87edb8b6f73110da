// What a client shows to go on with an earlier session, or with a hello that a server sent back.
#pragma once

#include <vector>

#include "crypto/Algorithms.h"
#include "tls/extensions/HelloExtension.h"

namespace vornask {

// Below TLS 1.3 (RFC 5077). Empty to ask for a ticket, and in a server's answer.
class TTLSSessionTicketExtension
    : public TTLSExtensionOf<TTLSSessionTicketExtension, TTLSExtensionType::etSessionTicket> {
 public:
  TBytes Ticket;

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override { writer.WriteBytes(Ticket); }
  void ReadBody(TByteReader& reader, TExtensionPlace) override { Ticket = ReadRest(reader); }
};

class TTLSCookieExtension
    : public TTLSExtensionOf<TTLSCookieExtension, TTLSExtensionType::etCookie> {
 public:
  TBytes Cookie;

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override {
    writer.WriteVector(2, [&] { writer.WriteBytes(Cookie); });
  }
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    TByteReader cookie = ReadVector16(reader);
    Cookie = ReadRest(cookie);
  }
};

enum class TVlPskKeyExchangeMode : std::uint8_t { kemPskOnly, kemPskWithECDHE };

class TTLSPskKeyExchangeModesExtension
    : public TTLSExtensionOf<TTLSPskKeyExchangeModesExtension,
                             TTLSExtensionType::etPskKeyExchangeModes> {
 public:
  // Without a key exchange of its own, a resumed session falls with the key of its ticket.
  TEnumSet<TVlPskKeyExchangeMode> Modes = {TVlPskKeyExchangeMode::kemPskWithECDHE};

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace) override;
};

class TTLSPreSharedKeyExtension
    : public TTLSExtensionOf<TTLSPreSharedKeyExtension, TTLSExtensionType::etPreSharedKey> {
 public:
  struct TIdentity {
    TBytes Ticket;
    std::uint32_t ObfuscatedAge;
    TBytes Binder;  // a client writes zeros of the right length first, and the binder over them
  };
  std::vector<TIdentity> Identities;
  std::uint16_t SelectedIdentity = 0;  // a server's answer

  // Of the binders with their lengths, which stand at the very end of a ClientHello and aren't
  // covered by themselves.
  std::size_t GetBindersSize() const;

  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace place) override;
};

class TTLSEarlyDataExtension
    : public TTLSExtensionOf<TTLSEarlyDataExtension, TTLSExtensionType::etEarlyData> {
 public:
  std::uint32_t MaxEarlyDataSize = 0;  // stands with a ticket only

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override {
    if (MaxEarlyDataSize != 0) writer.Write(MaxEarlyDataSize);
  }
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    const std::size_t size = reader.Rest().size();
    if (size != 0 && size != sizeof(MaxEarlyDataSize)) RaiseWrongExtensionData();
    MaxEarlyDataSize = size == 0 ? 0 : reader.Read<std::uint32_t>();
  }
};

}  // namespace vornask
