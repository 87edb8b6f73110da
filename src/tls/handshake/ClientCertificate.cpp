#include "tls/handshake/ClientCertificate.h"

namespace vornask {

void ChooseClientCertificate(THandshakeLayer& layer, const TCertificateRequest& request) {
  layer.OwnCertificates.clear();
  if (request.IsUsable && layer.Options.OnGetCertificateChain)
    layer.Options.OnGetCertificateChain(request.Authorities, layer.OwnCertificates);
}

}  // namespace vornask
