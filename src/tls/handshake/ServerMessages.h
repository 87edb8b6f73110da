// Messages of a server that have nothing to do with its version but their form.
#pragma once

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/SessionTickets.h"

namespace vornask {

// How many a client gets. Our own don't resume the session of one who must show a certificate.
int CountNewSessionTickets(const TVlSecurityOptions& options);

void SendCertificateRequest(THandshakeLayer& layer);
void SendNewSessionTicket(THandshakeLayer& layer);

}  // namespace vornask
