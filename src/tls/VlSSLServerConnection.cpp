/*
 * Turns the server's options into what a TLS session needs: a certificate chain with a private
 * key, trust anchors, revocation sources and the handlers. AssignOptions stores a copy while the
 * stream isn't secure, and MakeSecurityOptions translates that copy when a session is set up. The
 * options can also check their own chain with the same revocation sources, apart from any
 * connection. Each constructor ends in a factory, from which MakeConnection gets the connection
 * below the stream.
 */
#include "tls/VlSSLServerConnection.h"

#include <chrono>
#include <utility>

#include "foundation/VlUtils.h"
#include "pki/VlStorage.h"

namespace vornask {
namespace {

using enum TVlErrorCode;

constexpr int kMaxTicketLifetime = 604800;  // RFC 8446, 4.6.1

// With CACertName set, Storage is used without a null check. MakeSecurityOptions meets this by
// calling GetCertificateChain first, which throws when Storage is null.
TTrustAnchors GetTrustAnchors(const TVlSSLServerOptions& options) {
  TTrustAnchors trust;
  if (!options.CACertName.empty())
    trust.CACertificate = options.Storage->GetCertificates().FindItem(options.CACertName);
  if (options.TrustStorageCertificates) trust.TrustedStorage = options.Storage;
  trust.TrustSelfSignedCertificate = options.TrustSelfSignedCertificate;
  return trust;
}

// An empty result means that revocation isn't checked at all. AllowLoadCRLByHttp = false takes
// away the download alone: the storage and OnObtainCRL are still passed on.
std::optional<TCRLSources> FindCRLSources(const TVlSSLServerOptions& options) {
  if (options.DisableCRLValidation) return {};
  return TCRLSources{.Download = options.AllowLoadCRLByHttp ? options.OnDownload : nullptr,
                     .Proxy = options.ProxyOptions,
                     .Storage = options.Storage,
                     .OnObtainCRL = options.OnObtainCRL};
}

}  // namespace

std::vector<TCertificatePtr> TVlSSLServerOptions::GetCertificateChain() const {
  if (!Storage) throw EVlError(seStorageNoSet);
  std::vector<TCertificatePtr> chain;
  // Order matters, as the first name becomes the server's own certificate. Empty names are
  // skipped, so "leaf;;issuer" gives two entries, with leaf at the front.
  for (const std::string& part : SplitString(CertNameChain, ';', true)) {
    if (const std::string name = UnquoteString(part); !name.empty())
      chain.push_back(Storage->GetCertificates().ItemByName(name));
  }
  if (chain.empty()) throw EVlError(seServerCertificateNotSpecified);
  // Only the front needs a private key, because the server signs with that one; the issuers are
  // merely sent along. The entry is replaced by what WithStoredKey returns, so the check below
  // sees the stored key.
  chain.front() = Storage->WithStoredKey(chain.front());
  if (!chain.front()->GetKey().GetIsPrivate()) throw EVlError(seCertificateMustBePrivate);
  return chain;
}

// Problems of a chain that was found come back as a status, but a chain that can't be assembled
// still throws, from GetCertificateChain.
TVlCertificateStatusSet TVlSSLServerOptions::GetCertificateChainStatus() const {
  // CACertName is for the certificates of clients.
  const TTrustAnchors trust = {.TrustedStorage = Storage,
                               .TrustSelfSignedCertificate = TrustSelfSignedCertificate};
  const auto sources = FindCRLSources(*this);
  const TChainCheck check = {
      .Now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()),
      .ObtainCRL = sources ? MakeCRLProvider(*sources) : nullptr};
  return TVlTLSCertificateChain::CheckChain(GetCertificateChain(), trust, check).Status;
}

// An empty set is a pass; otherwise the whole set is reduced to one error code.
void TVlSSLServerOptions::CheckCertificateChain() const {
  const TVlCertificateStatusSet status = GetCertificateChainStatus();
  if (!status.IsEmpty()) throw EVlError(GetStatusErrorCode(status));
}

void TVlSSLServerOptions::CheckTicketLifetime() const {
  // Both ends are allowed: 0 and 604800 (7 * 24 * 3600) pass, while -1 and 604801 throw.
  if (NewSessionTicketLifetime < 0 || NewSessionTicketLifetime > kMaxTicketLifetime)
    throw Exception("NewSessionTicketLifetime can not be more than 604800 seconds {7 days}");
}

TVlSSLServerConnection::TVlSSLServerConnection(
    std::function<std::shared_ptr<TCustomSecureConnection>()> makeConnection)
    : TSecureStream(120, seServerOpened, seServerClosed),
      makeConnection_(std::move(makeConnection)) {}

// The lambda holds its own shared_ptr, so the transport lives as long as the factory does, even
// before a connection is made.
TVlSSLServerConnection::TVlSSLServerConnection(std::shared_ptr<TQXVio> vio)
    : TVlSSLServerConnection([vio] { return std::make_shared<TSecureSocket>(vio); }) {}

TVlSSLServerConnection::TVlSSLServerConnection(TDataEvents events)
    : TVlSSLServerConnection([events] { return std::make_shared<TSecureConnection>(events); }) {}

void TVlSSLServerConnection::AssignOptions(const TVlSSLServerOptions& options) {
  // Both checks come before the assignment, so a refused call leaves the earlier options in place.
  CheckNotSecure();
  options.CheckTicketLifetime();
  options_ = options;
}

TVlSecurityOptions TVlSSLServerConnection::MakeSecurityOptions() {
  TVlSecurityOptions security;
  security.IsServer = true;
  security.CipherSuites = GetCipherAlgorithms(options_.CipherSuites);
  security.Protocols = options_.Protocols;
  security.SupportedKExNamedGroups = options_.SupportedKExNamedGroups;
  security.ExtendedMasterSecretMode = options_.ExtendedMasterSecretMode;
  security.RecordSizeLimit = options_.RecordSizeLimit;
  security.AsyncStartTLS = options_.AsyncStartTLS;
  security.ClientInitiatedRenegotiationIsAllowed = options_.ClientInitiatedRenegotiationIsAllowed;
  security.DisableCloseSocketOnShutdownAlert = options_.DisableCloseSocketOnShutdownAlert;
  // The chain is looked up here, once, and captured by value. A missing certificate therefore
  // throws before the handshake, and the handler gives the same chain whatever names it is passed.
  security.OnGetCertificateChain = [chain = options_.GetCertificateChain()](
                                       std::span<const TByteView>,
                                       std::vector<TCertificatePtr>& own) { own = chain; };

  security.IsClientCertificateRequired = options_.IsClientCertificateRequired;
  security.CANames = options_.CANames;
  security.Trust = GetTrustAnchors(options_);
  security.IgnoreRemoteCertificateConstraints = options_.IgnoreClientCertificateConstraints;
  security.IgnoreRemoteCertificateInsecurity = options_.IgnoreClientCertificateInsecurity;
  security.IgnoreRemoteCertificateValidity = options_.IgnoreClientCertificateValidity;
  security.OnRemoteCertificateValidation = options_.OnClientCertificateValidation;

  security.ServerHelloExtensions = options_.ServerHelloExtensions;
  security.AfterClientHello = options_.AfterClientHello;
  security.NewSessionTicketLifetime = std::chrono::seconds(options_.NewSessionTicketLifetime);
  security.NewSessionTicketDistributedCount = options_.NewSessionTicketDistributedCount;
  security.OnCreateNewSessionTicket = options_.OnCreateNewSessionTicket;
  security.OnDecodeTicket = options_.OnDecodeTicket;
  security.OnGetTicketNameAndPassword = options_.OnGetTicketNameAndPassword;
  security.OnGetPasswordByTicketName = options_.OnGetPasswordByTicketName;
  return security;
}

std::optional<TCRLSources> TVlSSLServerConnection::GetCRLSources() const {
  return FindCRLSources(options_);
}

}  // namespace vornask
