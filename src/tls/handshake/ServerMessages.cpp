/*
 * Builds a server's certificate request and session tickets through the service of the layer's
 * protocol, and tells how many tickets are worth sending.
 */
#include "tls/handshake/ServerMessages.h"

namespace vornask {

int CountNewSessionTickets(const TVlSecurityOptions& options) {
  // The state in our own ticket has no field for a client's certificate; a handler may keep one in
  // its own way.
  const bool isOfUse = !options.IsClientCertificateRequired || options.OnCreateNewSessionTicket;
  return isOfUse ? options.NewSessionTicketDistributedCount : 0;
}

void SendCertificateRequest(THandshakeLayer& layer) {
  THandshakeMessage message(TVlHandshakeType::htCertificateRequest);
  layer.GetService().WriteCertificateRequest(message, layer.Options.CANames);
  layer.SendMessage(message);
}

void SendNewSessionTicket(THandshakeLayer& layer) {
  const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  THandshakeMessage message(TVlHandshakeType::htNewSessionTicket);
  // Binds the ticket to our leaf and counts up the session's TicketCounter, so that tickets sent
  // one after the other differ in their nonce.
  layer.GetService().WriteNewSessionTicket(
      message, CreateNewSessionTicket(layer.SessionInfo, layer.OwnCertificates.at(0)->GetRawData(),
                                      layer.Options, now));
  // RFC 8446, 4.6.1: a later message there, a part of the handshake before (RFC 5077, 3.3).
  if (layer.GetProtocol() == TVlSSLProtocol::spTls13)
    layer.SendMessageOutsideTranscript(message);
  else
    layer.SendMessage(message);
}

}  // namespace vornask
