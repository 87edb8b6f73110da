// What a server chooses from a ClientHello. The client's order counts wherever both ends have
// several things in common.
#pragma once

#include <optional>
#include <span>

#include "pubkey/VlKey.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/handshake/HelloMessages.h"
#include "tls/handshake/SecurityOptions.h"

namespace vornask {

// `options.ClientHelloExtensions` are those of the hello.

// The highest common version; protocol_version when there is none.
TVlSSLProtocol SelectProtocol(const TClientHello& hello, const TVlSecurityOptions& options);

// Whether the client offers the suite and the options allow it, in that version.
bool IsSuiteUsable(TVlSSLCipherAlgorithm suite, const TClientHello& hello,
                   const TVlSecurityOptions& options, TVlSSLProtocol protocol);
// A suite that the server's key can serve; handshake_failure when there is none.
TVlSSLCipherAlgorithm SelectCipherSuite(const TClientHello& hello,
                                        const TVlSecurityOptions& options, TVlSSLProtocol protocol,
                                        const TVlKey& key);

// The group of an exchange below TLS 1.3; nothing for suites without one, or without a common one.
std::optional<TVlKExNamedGroupType> SelectGroup(const TCipherSuiteParams& suite,
                                                const TVlSecurityOptions& options);

// In TLS 1.3: the client's share in a common group. Without a value, the client is to send one for
// that group first.
TTLSKeyShareExtension::TEntry SelectKeyShare(const TVlSecurityOptions& options);

}  // namespace vornask
