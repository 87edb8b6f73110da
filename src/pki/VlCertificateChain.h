// Judges a chain of certificates by itself: signatures, dates, what each may do, revocation.
#pragma once

#include <chrono>
#include <memory>
#include <span>
#include <string>

#include "foundation/Handler.h"
#include "pki/CertificateStatus.h"
#include "pki/VlCertificate.h"

namespace vornask {

class TVlCRL;
class TVlGeneralNames;

// Finds the revocation list of a distribution point; null when there is none. `update` asks for one
// that is newer than the last answer. `issuer` must have signed the list, else no cache keeps it;
// null at the end of a chain.
using TVlObtainCRLEvent = THandler<std::shared_ptr<const TVlCRL>(
    const TVlCertificate& certificate, const TVlCertificate* issuer,
    const TVlGeneralNames& distributionPoint, bool update)>;

struct TChainCheck {  // all that a check depends on, so that a test can fix it
  std::chrono::sys_seconds Now = {};
  std::string Purpose = {};          // 1.3.6.1.5.5.7.3.1 or .2; empty for any
  std::string HostName = {};         // empty on a server only
  TVlObtainCRLEvent ObtainCRL = {};  // empty: no revocation check
};

struct TVlCertificateChain {
  // One certificate against its issuer. Null for none: csUntrustedRoot then means that it didn't
  // sign itself.
  static TVlCertificateStatusSet VerifyCertificate(const TCertificatePtr& certificate,
                                                   const TCertificatePtr& issuer,
                                                   const TChainCheck& check);

  // The leaf first, each followed by its issuer. Whoever builds the chain says whether its end is
  // trusted. The host name isn't looked at, and revocation lists are asked for only when the chain
  // is proven.
  static TVlCertificateStatusSet VerifyChain(std::span<const TCertificatePtr> chain,
                                             bool anchorIsTrusted, const TChainCheck& check);
};

}  // namespace vornask
