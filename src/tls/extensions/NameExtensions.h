// The host that a client wants to reach, and the protocols that it speaks there.
#pragma once

#include <string>
#include <vector>

#include "tls/extensions/HelloExtension.h"

namespace vornask {

class TTLSServerNameExtension
    : public TTLSExtensionOf<TTLSServerNameExtension, TTLSExtensionType::etServerName> {
 public:
  std::vector<std::string> ServerNames;

  // Servers refuse an empty name; a server's answer is empty.
  bool GetIsNeeded(TExtensionPlace place) const override {
    return place != TExtensionPlace::ClientHello || !ServerNames.empty();
  }
  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace place) override;
};

class TTLSApplicationLayerProtocolNegotiationExtension
    : public TTLSExtensionOf<TTLSApplicationLayerProtocolNegotiationExtension,
                             TTLSExtensionType::etApplicationLayerProtocolNegotiation> {
 public:
  std::vector<std::string> ProtocolNames;  // in a server's answer, the chosen one

  void WriteBody(TByteWriter& writer, TExtensionPlace place) const override;
  void ReadBody(TByteReader& reader, TExtensionPlace place) override;
};

}  // namespace vornask
