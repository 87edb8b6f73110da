// Messages of a server that have nothing to do with its version but their form.
#pragma once

#include "tls/handshake/HandshakeLayer.h"
#include "tls/handshake/SessionTickets.h"

namespace vornask {

// Under which conditions this server's tickets are good.
TTicketScope GetTicketScope(const THandshakeLayer& layer);

void SendCertificateRequest(THandshakeLayer& layer);
void SendNewSessionTicket(THandshakeLayer& layer);

}  // namespace vornask
