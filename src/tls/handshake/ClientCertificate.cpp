/*
 * Notes in the session that a certificate was asked for, lets the owner's callback fill the chain,
 * and records authorities and chain in the session's trust.
 */
#include "tls/handshake/ClientCertificate.h"

#include <algorithm>

namespace vornask {

void ChooseClientCertificate(THandshakeLayer& layer, const TCertificateRequest& request) {
  layer.SessionInfo.IsCertificateRequested = true;
  // Cleared before any return, so a chain from an earlier handshake can't answer this request.
  layer.OwnCertificates.clear();
  if (!request.IsUsable) return;
  if (layer.Options.OnGetCertificateChain)
    layer.Options.OnGetCertificateChain(request.Authorities, layer.OwnCertificates);
  TVlSessionTrust& trust = layer.SessionInfo.Trust;
  trust.Authorities.assign(request.Authorities.size(), {});
  std::ranges::transform(request.Authorities, trust.Authorities.begin(),
                         [](TByteView name) { return TBytes(name.begin(), name.end()); });
  trust.SetOwnCertificate(layer.OwnCertificates);
}

}  // namespace vornask
