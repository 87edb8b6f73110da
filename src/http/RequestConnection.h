// The way from a request to its server: a pool, proxies, TLS.
#pragma once

#include <memory>

#include "http/VlHttpParser.h"
#include "http/VlHttpWebRequest.h"

namespace vornask {

// Ready for the head of the request. The token ends what it does, from here on.
std::unique_ptr<TVlSecureConnection> ConnectForRequest(TVlHttpWebRequest& request,
                                                       const TVlUrl& url,
                                                       TVlCancellationToken* token);

}  // namespace vornask
