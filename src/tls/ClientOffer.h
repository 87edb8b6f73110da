// What a client offers in its hello, as far as its options leave it open.
#pragma once

#include <cstdint>
#include <vector>

#include "tls/handshake/SecurityOptions.h"

namespace vornask {

// The codes of the suites that one of the enabled versions has. seInvalidCipherAlgorithm without
// any.
std::vector<std::uint16_t> GetOfferedCipherSuites(const TVlSecurityOptions& options);

// Adds to the hello the extensions that the enabled versions need. Those that the owner has put
// there keep what they say.
void CompleteClientHelloExtensions(TVlSecurityOptions& options);

// The newest ticket that is still valid; null without any.
const TVlNewSessionTicket* FindTicket(const TVlSSLSessionInfo& session);

// Whether the session that the options hold may be resumed: it must be whole, and its server must
// have been judged as these options would do it.
bool CanResumeSession(const TVlSecurityOptions& options, const TVlSessionTrust& trust);

}  // namespace vornask
