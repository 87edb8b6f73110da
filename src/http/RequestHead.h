// What a request says before its body.
#pragma once

#include <string>

#include "http/VlHttpParser.h"
#include "http/VlHttpWebRequest.h"

namespace vornask {

// Whom the head is for. An HTTP proxy gets ordinary requests with the whole URL, and one for a
// tunnel through which others go as if it weren't there.
enum class THeadReader : std::uint8_t { Server, Proxy, TunnelProxy };

int GetPortNumber(const TVlUrl& url);  // HttpException when it is none

// What the request line asks for: path and query, the whole URL or, for a tunnel, host and port.
std::string GetRequestTarget(const TVlUrl& url, TVlRequestMethod method, THeadReader reader);

// With the empty line at its end. The proof is the answer to a proxy's challenge, in place of the
// request's own sign-in. HttpException for a line break within a line.
std::string WriteRequestHead(const TVlHttpWebRequest& request, const TVlUrl& url,
                             THeadReader reader, const std::string& proxyProof = {});

}  // namespace vornask
