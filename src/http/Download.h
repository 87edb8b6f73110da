// Fetches files for libraries that stand below this one.
#pragma once

#include "pki/ObtainCRL.h"

namespace vornask {

// Whatever goes wrong, or takes more room than the request allows, is an exception.
TBytes DownloadFile(const TDownloadRequest& request);

}  // namespace vornask
