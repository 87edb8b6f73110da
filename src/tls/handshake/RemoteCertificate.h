// Judges the certificate that a peer shows.
#pragma once

#include <span>

#include "foundation/Bytes.h"
#include "pki/VlCertificate.h"
#include "tls/handshake/SecurityOptions.h"

namespace vornask {

// `chain` is in DER, the leaf first; a server's list may be empty. Answers the leaf, or null when
// the owner of the session forgives a client that shows none. Any other fault ends in its alert.
TCertificatePtr AcceptRemoteCertificate(std::span<const TByteView> chain,
                                        const TVlSecurityOptions& options, TVlSSLProtocol protocol);

}  // namespace vornask
