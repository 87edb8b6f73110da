// An issuer may be allowed to name only some hosts, addresses, mailboxes and directory entries (RFC
// 5280, 4.2.1.10).
#pragma once

#include <string_view>

#include "pki/VlCertificate.h"

namespace vornask {

constexpr std::string_view kNameConstraintsOid = "2.5.29.30";

// Whether the constraints of a certificate above, if it has any, permit all names of one below. A
// leaf's common name counts as a host where it is compared with one. Of other kinds of names,
// constraints refuse every one.
bool PermitsNames(const TVlCertificate& issuer, const TVlCertificate& certificate, bool isLeaf);

}  // namespace vornask
