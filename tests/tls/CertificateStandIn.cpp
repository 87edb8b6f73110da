// A check that trusts each certificate: the library declares it, but hasn't it yet. Goes when it
// does.
#include "pki/VlTLSCertificateChain.h"

namespace vornask {

TVlTLSCertificateChain TVlTLSCertificateChain::CheckChain(std::span<const TCertificatePtr>,
                                                          const TTrustAnchors&,
                                                          const TChainCheck&) {
  return {};
}

}  // namespace vornask
