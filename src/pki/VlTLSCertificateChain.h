// Builds the chain of a TLS peer, out of what it sent and what is trusted, and judges it.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "pki/VlCertificateChain.h"

namespace vornask {

class TVlStorage;
struct TTrustAnchors {  // beside the system's root store
  TCertificatePtr CACertificate;
  TVlStorage* TrustedStorage = nullptr;
  bool TrustSelfSignedCertificate = false;  // a lone one will do; the host name still counts
};
struct TVlTLSCertificateChain {
  TVlCertificateStatusSet
      Status;  // empty: nothing is wrong. The caller drops what its options ignore
  std::vector<TCertificatePtr> Chain;
  static TVlTLSCertificateChain CheckChain(std::span<const TCertificatePtr> received,
                                           const TTrustAnchors& trust, const TChainCheck& check);
};
// The owner of a connection has the last word: what it takes out of `errors` is forgiven.
using TVlRemoteCertificateValidationEvent =
    std::function<void(const TCertificatePtr& certificate, std::span<const TCertificatePtr> chain,
                       TVlCertificateStatusSet& errors)>;

}  // namespace vornask
