// Tickets by which a server resumes sessions without keeping anything itself: the session, sealed
// under a key that all servers of the process share and that changes once a day.
//
// The owner of a server may take any step over, by the events of its options.
#pragma once

#include <chrono>
#include <optional>

#include "foundation/Bytes.h"
#include "tls/handshake/HandshakeProtocolService.h"
#include "tls/handshake/SecurityOptions.h"

namespace vornask {

// Issues a ticket for the session, with its own nonce. A resumed session shows no certificate
// again, so it is good only for servers with the same one, in DER. The client's doesn't fit into
// it.
TVlNewSessionTicket CreateNewSessionTicket(TVlSSLSessionInfo& session, TByteView serverCertificate,
                                           const TVlSecurityOptions& options,
                                           std::chrono::sys_seconds now);

// The session of a ticket; nothing when it isn't good any more or never was.
std::optional<TVlSSLSessionInfo> DecodeTicket(TByteView ticket, TByteView serverCertificate,
                                              const TVlSecurityOptions& options,
                                              std::chrono::sys_seconds now);

}  // namespace vornask
