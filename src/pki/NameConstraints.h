// An issuer may be allowed to name only some hosts, addresses, mailboxes and directory entries (RFC
// 5280, 4.2.1.10).
#pragma once

#include <cstdint>
#include <string_view>

#include "pki/VlCertificate.h"

namespace vornask {

constexpr std::string_view kNameConstraintsOid = "2.5.29.30";

// What a common name is, in a certificate that names no hosts elsewhere.
enum class TCommonName : std::uint8_t {
  cnText,         // an issuer's
  cnPerhapsHost,  // a person's, unless it looks like a host
  cnHost,         // a server's: it is compared with the host that is asked for
};

// Whether the constraints of a certificate above, if it has any, permit all names of one below. Of
// kinds of names that aren't known here, constraints refuse every one.
bool PermitsNames(const TVlCertificate& issuer, const TVlCertificate& certificate,
                  TCommonName commonName);

}  // namespace vornask
