/*
 * Condenses the options that decide about a server into plain values: the host name, a hash of the
 * trusted certificates, a bit for each switch and the client's own certificate.
 */
#include "tls/handshake/SecurityOptions.h"

#include "crypto/CipherFactory.h"
#include "pki/VlStorage.h"

namespace vornask {
namespace {

// Of the certificates themselves: another storage may lie where the last one was.
TBytes HashTrusted(const TTrustAnchors& trust) {
  const auto& named = trust.CACertificate;
  // A CACertificate that is set wins over the storage, even when it holds null. Then, as without a
  // storage, there is nothing to hash.
  if (named ? !*named : !trust.TrustedStorage) return {};
  const auto hash = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_256);
  if (named) return hash->ComputeHash((*named)->GetRawData());
  const auto& certificates = trust.TrustedStorage->GetCertificates();
  for (const std::string& name : certificates.GetNames()) {
    try {
      hash->TransformBlock(certificates.ItemByName(name)->GetRawData());
    } catch (const Exception&) {  // what can't be read isn't trusted either
    }
  }
  return hash->TransformFinalBlock({});
}

}  // namespace

TVlSessionTrust GetSessionTrust(const TVlSecurityOptions& options) {
  TVlSessionTrust trust;
  trust.HostName = options.HostName;
  trust.TrustedCertificates = HashTrusted(options.Trust);
  // Each turn shifts one bit in, so the first of the nine ends as bit 8 and the last as bit 0; a
  // new order would change what the bits mean. Handlers count only as set or not.
  for (const bool isSet :
       {options.IgnoreRemoteCertificateConstraints, options.IgnoreRemoteCertificateInsecurity,
        options.IgnoreRemoteCertificateValidity, options.TrustRemoteCertificate,
        options.Trust.TrustSelfSignedCertificate, options.Trust.CACertificate.has_value(),
        static_cast<bool>(options.OnObtainCRL),
        static_cast<bool>(options.OnRemoteCertificateCheckNeeded),
        static_cast<bool>(options.OnRemoteCertificateValidation)})
    trust.Switches = static_cast<std::uint16_t>(trust.Switches << 1 | isSet);
  // Without a session the list stays empty, which tells the handler that any authority will do.
  if (options.SessionInfo) trust.Authorities = options.SessionInfo->Trust.Authorities;
  std::vector<TCertificatePtr> chain;
  if (options.OnGetCertificateChain)
    options.OnGetCertificateChain(
        std::vector<TByteView>(trust.Authorities.begin(), trust.Authorities.end()), chain);
  trust.SetOwnCertificate(chain);
  return trust;
}

}  // namespace vornask
