// Extensions whose presence is all that they say, or all that we ask of them.
#pragma once

#include "tls/extensions/HelloExtension.h"

namespace vornask {

template <class Derived, TTLSExtensionType Type>
class TTLSEmptyExtension : public TTLSExtensionOf<Derived, Type> {
 public:
  void WriteBody(TByteWriter&, TExtensionPlace) const override {}
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    if (!reader.AtEnd()) RaiseWrongExtensionData();
  }
};

class TTLSExtendedMasterSecretExtension
    : public TTLSEmptyExtension<TTLSExtendedMasterSecretExtension,
                                TTLSExtensionType::etExtendedMasterSecret> {};

class TTLSPostHandshakeAuthExtension
    : public TTLSEmptyExtension<TTLSPostHandshakeAuthExtension,
                                TTLSExtensionType::etPostHandshakeAuth> {};

// Asked for; what comes back is passed over.
template <class Derived, TTLSExtensionType Type>
class TTLSIgnoredExtension : public TTLSExtensionOf<Derived, Type> {
 public:
  void WriteBody(TByteWriter&, TExtensionPlace) const override {}
  void ReadBody(TByteReader& reader, TExtensionPlace) override { ReadRest(reader); }
};

class TTLSSignedCertificateTimestampExtension
    : public TTLSIgnoredExtension<TTLSSignedCertificateTimestampExtension,
                                  TTLSExtensionType::etSignedCertificateTimestamp> {};

class TTLSChannelIdExtension
    : public TTLSIgnoredExtension<TTLSChannelIdExtension, TTLSExtensionType::etTLSChannelId> {};

// The server's answer is empty below TLS 1.3, and stands in the Certificate message since.
class TTLSCertificateStatusRequestExtension
    : public TTLSIgnoredExtension<TTLSCertificateStatusRequestExtension,
                                  TTLSExtensionType::etCertificateStatusRequest> {
 public:
  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override {
    if (place != TExtensionPlace::ClientHello) return;
    writer.Write<std::uint8_t>(1);   // ocsp
    writer.Write<std::uint32_t>(0);  // no responders, no extensions
  }
  void ReadBody(TByteReader& reader, TExtensionPlace place) override {
    if (place == TExtensionPlace::ClientHello) reader.ReadBytes(5);
    ReadRest(reader);
  }
};

}  // namespace vornask
