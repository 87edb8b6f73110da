// The way from a request to its server: a pool, proxies, TLS.
#pragma once

#include <memory>

#include "http/RequestHead.h"
#include "http/VlHttpParser.h"

namespace vornask {

// As far as the server. The token ends what it does, from here on. The proof is for a proxy that
// has asked for it.
std::unique_ptr<TVlSecureConnection> ConnectForRequest(TVlHttpWebRequest& request,
                                                       const TVlUrl& url,
                                                       TVlCancellationToken* token,
                                                       std::string proxyProof = {});

// Ready for the head of the request: with TLS, if the URL asks for it.
void SecureForRequest(const TVlHttpWebRequest& request, const TVlUrl& url,
                      TVlSecureConnection& connection);

// Whether that answer is a proxy's Digest challenge and there was no proof yet. Now there is.
bool AnswerProxy(const TVlHttpWebRequest& request, const TVlHttpWebResponse& refusal,
                 const TVlUrl& url, THeadReader reader, std::string& proof);

}  // namespace vornask
