// Sends the body of a request, as one piece of known length or in chunks.
#pragma once

#include "http/VlHttpWebRequest.h"

namespace vornask {

void SendRequestBody(TVlHttpWebRequest& request, TVlSecureConnection& connection);

}  // namespace vornask
