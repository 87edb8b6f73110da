// The way from a request to its server: a pool, proxies, TLS.
#pragma once

#include <memory>

#include "http/RequestHead.h"
#include "http/VlHttpParser.h"

namespace vornask {

// Ready for the head of the request. The token ends what it does, from here on.
std::unique_ptr<TVlSecureConnection> ConnectForRequest(TVlHttpWebRequest& request,
                                                       const TVlUrl& url,
                                                       TVlCancellationToken* token,
                                                       bool mayRepeat = true);

// Whether that answer is a proxy's Digest challenge. Then the request has the proof from now on.
bool AnswerProxy(TVlHttpWebRequest& request, const TVlHttpWebResponse& refusal, const TVlUrl& url,
                 THeadReader reader);

}  // namespace vornask
