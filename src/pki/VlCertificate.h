// Certificates: immutable once read, shared by all threads.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "foundation/Bytes.h"
#include "foundation/CancellationToken.h"
#include "foundation/Deadline.h"
#include "foundation/TransportOptions.h"
#include "pki/CertificateStatus.h"
#include "pubkey/VlKey.h"

namespace vornask {

class TVlDistinguishedName;  // values: ==, GetText, GetAttributeByOid, Encode, Parse
class TVlGeneralNames;
class TVlExtensions;  // Find<TVlCertKeyUsageExtension>() answers a pointer or null; exactly that
                      // class, no subclass
class TVlCRL;
class TVlCertificate;
using TCertificatePtr = std::shared_ptr<const TVlCertificate>;
// `issuer` must have signed the list, else no cache keeps it; null at the end of a chain.
using TVlObtainCRLEvent = std::function<std::shared_ptr<const TVlCRL>(
    const TVlCertificate& certificate, const TVlCertificate* issuer,
    const TVlGeneralNames& distributionPoint, bool update)>;
struct TDownloadRequest {  // at most 64 MB and 15 s, and the connect's token ends it too
  std::string Url;
  TProxyOptions Proxy;
  std::size_t SizeLimit;
  TDeadline Deadline;  // one for all lists of a handshake
  TVlCancellationToken* Token;
};
using TDownload = std::function<TBytes(const TDownloadRequest& request)>;
class TVlCertificate {
 public:
  // PEM wherever it stands in the text, or DER. `used` says where the next one may begin.
  static TCertificatePtr Import(TByteView text, std::size_t* used = nullptr);
  TCertificatePtr WithPrivateKey(
      const TVlKey& key) const;  // seCertKeyCannotBeChanged unless it is its own
  TByteView GetRawData() const;
  const TVlDistinguishedName& GetSubjectName() const;
  const TVlDistinguishedName& GetIssuerName() const;
  const TVlExtensions& GetExtensions() const;
  const TVlKey& GetKey() const;
  bool GetIsSelfSigned() const;
  bool VerifySignedBy(const TVlCertificate& issuer) const;
};
struct TChainCheck {  // all that a check depends on, so that a test can fix it
  std::chrono::sys_seconds Now;
  std::string Purpose;          // 1.3.6.1.5.5.7.3.1 or .2; empty for any
  std::string HostName;         // empty on a server only
  TVlObtainCRLEvent ObtainCRL;  // empty: no revocation check
};
struct TVlCertificateChain {  // leaf first; whoever builds the chain says whether its end is
                              // trusted
  static TVlCertificateStatusSet VerifyChain(std::span<const TCertificatePtr> chain,
                                             bool anchorIsTrusted, const TChainCheck& check);
};

}  // namespace vornask
