#include "tls/VlSSLClient.h"

#include <arpa/inet.h>

#include <algorithm>
#include <utility>

#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "pki/VlStorage.h"
#include "tls/extensions/NameExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"

namespace vornask {
namespace {

using enum TVlErrorCode;

// RFC 6066, 3: only names are sent.
bool IsAddress(const std::string& host) {
  in6_addr address;
  return ::inet_pton(AF_INET, host.c_str(), &address) == 1 ||
         ::inet_pton(AF_INET6, host.c_str(), &address) == 1;
}

bool HasPrivateKey(const TCertificatePtr& certificate) {
  return certificate && certificate->GetKey().GetIsPrivate();
}

// With its key; null for none of that name.
TCertificatePtr FindOwnCertificate(TVlStorage& storage, const std::string& name) {
  TCertificatePtr certificate = storage.GetCertificates().FindItem(name);
  return certificate ? storage.WithStoredKey(std::move(certificate)) : nullptr;
}

using TChain = std::vector<TCertificatePtr>;

// With its issuers, as far as they are there: the server may know only the root, which needs no
// showing.
TChain GetChain(TCertificatePtr certificate, TVlStorage& storage) {
  constexpr std::size_t kMaxLength = 10;
  TChain chain;
  while (certificate && chain.size() < kMaxLength) {
    const TVlCertificate& last = *chain.emplace_back(std::move(certificate));
    for (const TCertificatePtr& issuer : storage.FindCertificatesBySubject(last.GetIssuerName()))
      if (!issuer->GetIsSelfSigned() && last.VerifySignedBy(*issuer)) certificate = issuer;
  }
  return chain;
}

// The first certificate that leads to the first of the authorities that has any.
TChain FindChainOf(std::span<const TByteView> authorities, TVlStorage& storage) {
  if (authorities.empty()) return {};
  std::vector<TChain> chains;
  for (const std::string& name : storage.GetCertificates().GetNames()) {
    try {
      const TCertificatePtr certificate = FindOwnCertificate(storage, name);
      if (HasPrivateKey(certificate)) chains.push_back(GetChain(certificate, storage));
    } catch (const Exception&) {  // a file that can't be read isn't the one
    }
  }
  for (const TByteView authority : authorities) {
    TVlDistinguishedName issuer;
    if (!issuer.Decode(authority)) continue;
    for (const TChain& chain : chains)
      if (std::ranges::count(chain, issuer, &TVlCertificate::GetIssuerName) != 0) return chain;
  }
  return {};
}

TVlGetCertificateChainEvent MakeCertificateChoice(TVlStorage& storage, const std::string& name) {
  return [&storage, name](std::span<const TByteView> authorities,
                          std::vector<TCertificatePtr>& chain) {
    if (name.empty()) {
      chain = FindChainOf(authorities, storage);
      return;
    }
    const TCertificatePtr certificate = FindOwnCertificate(storage, name);
    if (HasPrivateKey(certificate)) chain = GetChain(certificate, storage);
  };
}

}  // namespace

TVlSSLClient::TVlSSLClient() : TSecureStream(30, seClientOpened, seClientClosed) {}

void TVlSSLClient::SetTarget(TVlSSLClientTarget target) {
  CheckInactive();
  target.HostName = std::string(Trim(target.HostName));
  target.BindAddress = std::string(Trim(target.BindAddress));
  target_ = std::move(target);
}

void TVlSSLClient::AssignOptions(const TVlSSLClientOptions& options) {
  CheckNotSecure();
  options_ = options;
}

void TVlSSLClient::InitSecureSocket(std::shared_ptr<TQXVio> vio) {
  ConnectOver(std::make_shared<TSecureSocket>(std::move(vio)));
}

void TVlSSLClient::InitSecureConnection(TDataEvents events) {
  ConnectOver(std::make_shared<TSecureConnection>(std::move(events)));
}

void TVlSSLClient::ConnectOver(std::shared_ptr<TCustomSecureConnection> connection) {
  CheckInactive();
  given_ = std::move(connection);
  Connect();
}

std::shared_ptr<TCustomSecureConnection> TVlSSLClient::MakeConnection() {
  CheckCertificates();
  if (given_) return std::exchange(given_, nullptr);
  if (target_.HostName.empty()) throw EVlError(seWrongHostname);
  if (target_.Port <= 0 || target_.Port > 0xFFFF) throw EVlError(seWrongPort);
  if (target_.HttpOptions.Enabled) {
    if (!OnCreateTunnel) throw NotSupportedException("HTTP tunnels are not supported");
    return std::make_shared<TSecureSocket>(std::shared_ptr<TQXVio>(
        OnCreateTunnel(target_.HttpOptions, target_.HostName, target_.Port)));
  }
  auto vio = std::make_shared<TQXVioTcp>(target_.ProxyOptions, target_.UserAgent, target_.HostName,
                                         target_.Port, target_.IPVersion);
  vio->SetBindAddress(target_.BindAddress);
  return std::make_shared<TSecureSocket>(std::move(vio));
}

void TVlSSLClient::CheckCertificates() const {
  const std::string& name = options_.ClientCertificateName;
  if (name.empty() && options_.CACertificateName.empty()) return;
  if (!options_.Storage) throw EVlError(seStorageNoSet);
  const TCertificatePtr certificate =
      name.empty() ? nullptr : FindOwnCertificate(*options_.Storage, name);
  if (certificate && !HasPrivateKey(certificate)) throw EVlError(seCertificateMustBePrivate);
}

TVlSecurityOptions TVlSSLClient::MakeSecurityOptions() {
  CheckCertificates();
  TVlSecurityOptions security;
  security.CipherSuites = GetCipherAlgorithms(options_.CipherSuites);
  security.Protocols = options_.Protocols;
  security.ExtendedMasterSecretMode = options_.UseExtendedMasterSecret
                                          ? TVlExtendedMasterSecretMode::emsmAllow
                                          : TVlExtendedMasterSecretMode::emsmDisable;
  security.DisableInsertEmptyFragment = options_.DisableInsertEmptyFragment;
  security.DisableCloseSocketOnShutdownAlert = options_.DisableCloseSocketOnShutdownAlert;

  security.HostName = options_.ServerName.empty() ? target_.HostName : options_.ServerName;
  security.IgnoreRemoteCertificateConstraints = options_.IgnoreServerCertificateConstraints;
  security.IgnoreRemoteCertificateInsecurity = options_.IgnoreServerCertificateInsecurity;
  security.IgnoreRemoteCertificateValidity = options_.IgnoreServerCertificateValidity;
  security.TrustRemoteCertificate = options_.TrustServerCertificate;
  security.Trust.TrustSelfSignedCertificate = options_.TrustSelfSignedCertificate;
  security.OnRemoteCertificateValidation = options_.OnServerCertificateValidation;
  if (TVlStorage* const storage = options_.Storage) {
    if (!options_.CACertificateName.empty())
      security.Trust.CACertificate =
          storage->GetCertificates().FindItem(options_.CACertificateName);
    if (options_.TrustStorageCertificates) security.Trust.TrustedStorage = storage;
    security.OnGetCertificateChain =
        MakeCertificateChoice(*storage, options_.ClientCertificateName);
  }

  security.ClientHelloExtensions = options_.HelloExtensions;
  if (!options_.ServerName.empty() && !IsAddress(options_.ServerName))
    security.ClientHelloExtensions.FindOrAdd<TTLSServerNameExtension>().ServerNames = {
        options_.ServerName};
  if (options_.UseSecureSessionResumption)
    security.ClientHelloExtensions.FindOrAdd<TTLSSessionTicketExtension>();
  if (options_.UseSecureSessionResumption ||
      (session_ && session_->Protocol == TVlSSLProtocol::spTls13))
    security.SessionInfo = session_;
  return security;
}

std::optional<TCRLSources> TVlSSLClient::GetCRLSources() const {
  const bool hasAny = OnDownload || options_.Storage || options_.OnObtainCRL;
  if (options_.DisableCRLValidation || !hasAny) return {};
  return TCRLSources{.Download = options_.AllowLoadCRLByHttp ? OnDownload : nullptr,
                     .Proxy = target_.ProxyOptions,
                     .Storage = options_.Storage,
                     .OnObtainCRL = options_.OnObtainCRL};
}

void TVlSSLClient::SetSessionInfo(const TVlSSLSessionInfo& session) {
  session_ = session;
  session_->Resumable = true;
  if (session.Protocol != TVlSSLProtocol::spTls13) options_.UseSecureSessionResumption = true;
}

void TVlSSLClient::SetSessionFrom(const TVlSSLClient& other) {
  const auto session = other.GetSessionInfo();
  if (!session) throw EVlError(seSourceConnectionNotSecure);
  const bool needsTicket =
      session->Protocol == TVlSSLProtocol::spTls13 || session->SessionId.empty();
  if (needsTicket && session->Tickets.empty()) throw EVlError(seSourceSessionTicketAbsent);
  SetSessionInfo(*session);
}

}  // namespace vornask
