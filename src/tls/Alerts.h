// The alert that tells the peer of an error.
#pragma once

#include <exception>

#include "tls/types/VlSSLTypes.h"

namespace vornask {

TVlAlertLevel GetAlertLevel(TVlAlertDescription alert);
TVlAlertDescription GetAlertFor(const std::exception& error);

}  // namespace vornask
