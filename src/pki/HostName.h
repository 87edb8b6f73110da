// Whether a certificate is that of a server, by the name or address under which it is reached.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "pki/VlCertificate.h"

namespace vornask {

// Of an address as text, its 4 or 16 bytes; none for the name of a host.
TBytes ParseAddress(const std::string& hostName);

// A "*" in the certificate's name stands for one whole label, the left-most, and only with two or
// more behind it.
bool MatchHostName(std::string_view hostName, std::string_view certificateName);

// An address must be in the certificate as such. The common name counts where there are no
// alternative names for hosts.
bool IsForHost(const TVlCertificate& certificate, std::string_view hostName);

}  // namespace vornask
