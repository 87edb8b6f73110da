// Where a redirect leads, and what may go there.
#pragma once

#include <string>
#include <string_view>

#include "http/VlHttpParser.h"

namespace vornask {

// A URL as a page at `base` means it: RFC 3986, section 5.2.
std::string ResolveUrl(std::string_view base, std::string_view reference);

bool IsSecureScheme(std::string_view scheme);  // "https:", "wss:"
bool IsHttpScheme(std::string_view scheme);    // these and "http:", "ws:"
// Whether what was meant for one may be sent to the other: the same scheme, host and port, or the
// way from http to https on one host's usual ports.
bool MayShareSecrets(const TVlUrl& from, const TVlUrl& to);

}  // namespace vornask
