#include "tls/handshake/SecurityOptions.h"

namespace vornask {

TVlSessionTrust GetSessionTrust(const TVlSecurityOptions& options) {
  TVlSessionTrust trust;
  trust.HostName = options.HostName;
  trust.CACertificate = options.Trust.CACertificate;
  trust.TrustedStorage = options.Trust.TrustedStorage;
  for (const bool isSet :
       {options.IgnoreRemoteCertificateConstraints, options.IgnoreRemoteCertificateInsecurity,
        options.IgnoreRemoteCertificateValidity, options.TrustRemoteCertificate,
        options.Trust.TrustSelfSignedCertificate, static_cast<bool>(options.OnObtainCRL),
        static_cast<bool>(options.OnRemoteCertificateCheckNeeded),
        static_cast<bool>(options.OnRemoteCertificateValidation)})
    trust.Switches = static_cast<std::uint8_t>(trust.Switches << 1 | isSet);
  if (options.OnGetCertificateChain) {
    std::vector<TCertificatePtr> chain;
    options.OnGetCertificateChain({}, chain);
    if (!chain.empty()) {
      const TByteView certificate = chain.front()->GetRawData();
      trust.OwnCertificate.assign(certificate.begin(), certificate.end());
    }
  }
  return trust;
}

}  // namespace vornask
