// Whether a certificate is that of a server, by the name or address under which it is reached.
#pragma once

#include <string_view>

#include "pki/VlCertificate.h"

namespace vornask {

// A "*" in the certificate's name stands for one whole label, the left-most, and only with two or
// more behind it.
bool MatchHostName(std::string_view hostName, std::string_view certificateName);

// An address must be in the certificate as such. The common name counts where there are no
// alternative names for hosts.
bool IsForHost(const TVlCertificate& certificate, std::string_view hostName);

}  // namespace vornask
