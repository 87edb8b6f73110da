// Asks the revocation lists about the certificates of a chain.
#pragma once

#include <span>
#include <string>

#include "pki/VlCertificateChain.h"

namespace vornask {

// Each certificate but the last must be on no list of its distribution points. One valid list for
// all reasons is enough, and a certificate without such points passes. Nothing happens for a chain
// that `status` calls untrusted or forged: the addresses of the lists stand in the certificates,
// and nobody should make us ask a server of his choice.
//
// Answers which addresses had no list where one was needed, for people.
std::string CheckRevocation(std::span<const TCertificatePtr> chain, const TChainCheck& check,
                            TVlCertificateStatusSet& status);

}  // namespace vornask
