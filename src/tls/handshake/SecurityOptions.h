// All that a TLS session is told before it starts. Who opens the session fills it in; the session
// keeps a copy, in which certificates and storages are shared. So are the handlers, since copies
// are one handler: where sessions have the same options, each may run on several threads at once.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/Handler.h"
#include "pki/VlTLSCertificateChain.h"
#include "tls/extensions/TLSHelloExtensions.h"
#include "tls/handshake/TicketKeys.h"
#include "tls/types/CipherSuites.h"
#include "tls/types/NamedGroups.h"
#include "tls/types/SSLSessionInfo.h"

namespace vornask {

// Adds the certificate to show, the leaf first, to an empty list. `authorities` holds the names in
// DER of those that the peer accepts; empty for any.
using TVlGetCertificateChainEvent =
    THandler<void(std::span<const TByteView> authorities, std::vector<TCertificatePtr>& chain)>;

struct TVlSecurityOptions {
  std::vector<TVlSSLCipherAlgorithm> CipherSuites;  // the preferred one first
  TVlSSLProtocols Protocols;
  bool IsServer = false;
  // The groups that may be used. It is a set: the order of a client's hello is ClientOffer's.
  TVlKExNamedGroupTypes SupportedKExNamedGroups = DefaultKExNamedGroups();
  int DHPrivateKeyLength = 1024;  // bits that a server's prime must have at least
  TVlExtendedMasterSecretMode ExtendedMasterSecretMode = TVlExtendedMasterSecretMode::emsmAllow;
  int RecordSizeLimit = 0;  // announced to the peer; 0 for none
  // No empty record before the data of each Write with a CBC suite up to TLS 1.0.
  bool DisableInsertEmptyFragment = false;

  // The peer's certificate
  std::string HostName;  // that it must carry; a server names none
  TTrustAnchors Trust;
  TVlObtainCRLEvent OnObtainCRL;  // empty: revocation isn't checked
  bool IgnoreRemoteCertificateConstraints = false;
  bool IgnoreRemoteCertificateInsecurity = false;
  bool IgnoreRemoteCertificateValidity = false;
  bool TrustRemoteCertificate = false;              // whatever it is
  THandler<bool()> OnRemoteCertificateCheckNeeded;  // empty: yes
  TVlRemoteCertificateValidationEvent OnRemoteCertificateValidation;

  // Our own
  TVlGetCertificateChainEvent OnGetCertificateChain;

  // What the hellos ask and answer beyond the needs of the handshake. The session's copy shows what
  // was sent and received, and is complete after the handshake.
  TTLSHelloExtensions ClientHelloExtensions;
  TTLSHelloExtensions ServerHelloExtensions;  // with those of EncryptedExtensions

  // A client's wishes
  std::optional<TVlSSLSessionInfo> SessionInfo;  // to resume

  // A server's
  bool AsyncStartTLS = false;
  bool ClientInitiatedRenegotiationIsAllowed = false;
  bool IsClientCertificateRequired = false;
  std::vector<TBytes> CANames;  // names in DER that a client's certificate may come from
  std::chrono::seconds NewSessionTicketLifetime{600};
  int NewSessionTicketDistributedCount = 0;  // tickets after a handshake; below TLS 1.3 one will do
  // Reads what the client sent and may add to the answers. False refuses the client.
  THandler<bool(const TTLSHelloExtensions& received, TTLSHelloExtensions& answers)>
      AfterClientHello;
  // Tickets of the owner's own making; what is empty is done by the library.
  THandler<void(const TVlSSLSessionInfo& session, TVlNewSessionTicket& ticket)>
      OnCreateNewSessionTicket;
  THandler<std::optional<TVlSSLSessionInfo>(TByteView ticket)> OnDecodeTicket;
  THandler<TTicketKey()> OnGetTicketNameAndPassword;
  THandler<std::optional<TTicketKey>(TByteView ticketName)> OnGetPasswordByTicketName;

  // The transport
  bool DisableCloseSocketOnShutdownAlert = false;

  static constexpr TVlKExNamedGroupTypes DefaultKExNamedGroups() {
    using enum TVlKExNamedGroupType;
    return {kex_x25519,    kex_secp256r1, kex_secp256k1, kex_secp384r1,
            kex_secp521r1, kex_sect283r1, kex_sect283k1, kex_sect409r1,
            kex_sect409k1, kex_sect571r1, kex_sect571k1, kex_ffDHE2048,
            kex_ffDHE3072, kex_ffDHE4096, kex_ffDHE6144, kex_ffDHE8192};
  }
};

// Under which conditions these options accept a client's server. If there is a session to resume,
// its server asks for a certificate as it did then.
TVlSessionTrust GetSessionTrust(const TVlSecurityOptions& options);

}  // namespace vornask
