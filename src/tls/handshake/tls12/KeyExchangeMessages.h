// ServerKeyExchange and ClientKeyExchange, by which both ends agree on a premaster secret below
// TLS 1.3.
#pragma once

#include <memory>

#include "foundation/Bytes.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/types/CipherSuites.h"
#include "tls/types/HandshakeMessage.h"

namespace vornask {

// What a server sends for the suites DHE, ECDHE and those without a certificate.
struct TServerKeyExchange {
  std::unique_ptr<TKeyAgreement> Agreement;  // our half, in the server's group
  TByteView ServerValue;                     // refers to the message
  TByteView Parameters;                      // what the signature behind them covers

  // Refuses primes of less than `minPrimeBits` bits, and curves that weren't offered.
  static TServerKeyExchange Read(TByteReader& reader, const TCipherSuiteParams& suite,
                                 const TTLSSupportedGroupsExtension* offered, int minPrimeBits);
};

// The server's group and public value, which it signs.
void WriteServerKeyExchange(TByteWriter& writer, TVlKExNamedGroupType group,
                            const TKeyAgreement& agreement);

// Writes our public value and answers the premaster secret.
TSecretBytes WriteClientKeyExchange(TByteWriter& writer, const TCipherSuiteParams& suite,
                                    const TKeyAgreement& agreement, TByteView serverValue);
// Reads the client's and answers the same.
TSecretBytes ReadClientKeyExchange(TByteReader& reader, const TCipherSuiteParams& suite,
                                   const TKeyAgreement& agreement);

}  // namespace vornask
