// The HTTP client: requests and their responses.
#pragma once

#include "http/VlHttpWebRequest.h"
#include "http/VlHttpWebResponse.h"
