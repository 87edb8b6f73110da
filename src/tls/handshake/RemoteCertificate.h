// Judges the certificate that a peer shows.
#pragma once

#include <span>

#include "foundation/Bytes.h"
#include "pki/VlCertificate.h"
#include "tls/handshake/SecurityOptions.h"

namespace vornask {

// `chain` is in DER, the leaf first; a server's list may be empty. Answers what the owner of the
// session was asked about: the leaf alone where nobody wants a check, and nothing when he forgives
// a client that shows none. Any other fault ends in its alert.
TVlTLSCertificateChain AcceptRemoteCertificate(std::span<const TByteView> chain,
                                               const TVlSecurityOptions& options,
                                               TVlSSLProtocol protocol);

// Whether nothing that another session saw of a server has expired since, and the owner, who is
// asked, forgives what it found. When the server then declines that session, the handler answers
// for him once: he may have to ask people.
bool AskOwnerAgain(const TVlTLSCertificateChain& known, TVlSecurityOptions& options);

}  // namespace vornask
