// What is kept of a session: what its owner may ask, and what a later connection resumes with.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pki/VlTLSCertificateChain.h"
#include "tls/types/CipherSuites.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

struct TVlNewSessionTicket {
  std::chrono::sys_seconds CreationTime;  // when it was received or issued
  std::chrono::seconds Lifetime{0};
  std::uint32_t AgeAdd = 0;
  TBytes Nonce;
  TBytes Ticket;
};

// Under which conditions the peer's certificate was accepted. A session is resumed without showing
// a certificate again, so it is offered only where these are the same.
struct TVlSessionTrust {
  std::string HostName;
  std::uint16_t Switches = 0;  // the options that say how it was judged, a bit for each
  TBytes TrustedCertificates;  // a digest of them all, but for the system's roots
  // The names with which the server asked for a certificate, and the one that it was shown, or
  // would have been if it had asked. All in DER; empty without any.
  std::vector<TBytes> Authorities;
  TBytes OwnCertificate;

  void SetOwnCertificate(std::span<const TCertificatePtr> chain) {
    const TByteView shown = chain.empty() ? TByteView() : chain.front()->GetRawData();
    OwnCertificate.assign(shown.begin(), shown.end());
  }
  bool operator==(const TVlSessionTrust&) const = default;
};

struct TVlSSLSessionInfo {  // a value; copies share the certificate
  bool Resumable = false;   // the owner wants it resumed
  TVlSSLCipherAlgorithm CipherAlgorithm = TVlSSLCipherAlgorithm::caNone;
  TVlSSLProtocol Protocol = TVlSSLProtocol::spSsl3;
  TCertificatePtr RemoteCertificate;
  TVlTLSCertificateChain RemoteChain;  // as the owner of the session was asked about it
  TVlSessionTrust Trust;
  bool IsCertificateRequested = false;  // for a client: the server asked in this handshake
  TBytes SessionId;
  TSecretBytes MasterSecret;  // in TLS 1.3 the one for resumption
  bool ExtendedMasterSecret = false;
  TBytes TicketNonce;  // of the ticket that a server accepted
  std::vector<TVlNewSessionTicket> Tickets;
  std::uint32_t TicketCounter = 0;  // its low byte makes the nonce of the next ticket

  void SetResumable(bool value) {  // false forgets the secrets
    Resumable = value;
    if (!value) Clear();
  }
  void Clear() {
    MasterSecret = {};
    ExtendedMasterSecret = false;
    Tickets.clear();
  }
};

}  // namespace vornask
