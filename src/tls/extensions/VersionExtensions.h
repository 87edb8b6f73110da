// Which versions the ends speak, and whether a new handshake belongs to the one before it.
#pragma once

#include "tls/extensions/HelloExtension.h"

namespace vornask {

class TTLSSupportedVersionsExtension
    : public TTLSExtensionOf<TTLSSupportedVersionsExtension,
                             TTLSExtensionType::etSupportedVersions> {
 public:
  // A client's from TLS 1.0 on, for servers look at no other list; a server's answer can only be
  // TLS 1.3.
  TVlSSLProtocols Versions;

  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace place) override;
};

// RFC 5746. Empty in a first handshake; in a renegotiation the verify data of the last Finished
// messages, the client's first, in the server's answer followed by its own.
class TTLSRenegotiationIndicationExtension
    : public TTLSExtensionOf<TTLSRenegotiationIndicationExtension,
                             TTLSExtensionType::etRenegotiationIndication> {
 public:
  TBytes RenegotiatedConnection;

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override {
    writer.WriteVector(1, [&] { writer.WriteBytes(RenegotiatedConnection); });
  }
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    TByteReader data = ReadVector8(reader);
    RenegotiatedConnection = ReadRest(data);
  }
};

}  // namespace vornask
