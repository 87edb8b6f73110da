// The server's end of a TLS connection, over an accepted socket or whatever carries the bytes.
//
// Construct, AssignOptions, Connect, SetIsSecure(true); then it is a stream.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "tls/SecureStream.h"

namespace vornask {

class TVlStorage;

// Copies share their handlers, which may therefore run on several threads at once.
struct TVlSSLServerOptions {
  TVlSSLCipherSuites CipherSuites = DefaultCipherSuites(true);
  TVlSSLProtocols Protocols = {TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13};
  TVlKExNamedGroupTypes SupportedKExNamedGroups = TVlSecurityOptions::DefaultKExNamedGroups();

  TVlStorage* Storage = nullptr;  // where certificates are looked up; outlives the connection
  std::string CertNameChain;      // the server's own first, then its issuers: "leaf; issuer"
  // For clients' certificates, the only authority that is trusted, a root or not. Nobody is while
  // the storage has none of that name.
  std::string CACertName;
  bool TrustStorageCertificates = false;  // beside the system's roots, where no authority is named

  // OnClientCertificateValidation may let a client without one in.
  bool IsClientCertificateRequired = false;
  std::vector<TBytes> CANames;  // names in DER that a client's certificate may come from
  bool TrustSelfSignedCertificate = false;
  bool IgnoreClientCertificateConstraints = false;
  bool IgnoreClientCertificateInsecurity = false;
  bool IgnoreClientCertificateValidity = false;
  bool DisableCRLValidation = false;
  bool AllowLoadCRLByHttp = true;
  // DownloadFile of the HTTP library, as for a client. Without it, a client whose certificate names
  // a revocation list that is held nowhere here is refused.
  TDownload OnDownload = {};
  TProxyOptions ProxyOptions = {};  // for downloads

  bool AsyncStartTLS = false;  // the handshake runs when somebody reads or writes
  bool ClientInitiatedRenegotiationIsAllowed = false;
  TVlExtendedMasterSecretMode ExtendedMasterSecretMode = TVlExtendedMasterSecretMode::emsmAllow;
  int RecordSizeLimit = 0;             // announced to the client; 0 for none
  int NewSessionTicketLifetime = 600;  // seconds, up to a week
  int NewSessionTicketDistributedCount = 2;
  bool DisableCloseSocketOnShutdownAlert = false;

  TTLSHelloExtensions ServerHelloExtensions;  // beyond those that a handshake needs
  TVlRemoteCertificateValidationEvent OnClientCertificateValidation;
  TVlObtainCRLEvent OnObtainCRL;  // asked when no valid revocation list was found elsewhere
  // As the security options of a session describe them.
  decltype(TVlSecurityOptions::AfterClientHello) AfterClientHello;
  decltype(TVlSecurityOptions::OnCreateNewSessionTicket) OnCreateNewSessionTicket;
  decltype(TVlSecurityOptions::OnDecodeTicket) OnDecodeTicket;
  decltype(TVlSecurityOptions::OnGetTicketNameAndPassword) OnGetTicketNameAndPassword;
  decltype(TVlSecurityOptions::OnGetPasswordByTicketName) OnGetPasswordByTicketName;

  // The certificates of CertNameChain. seStorageNoSet, seObjectNotFound,
  // seServerCertificateNotSpecified, or seCertificateMustBePrivate for the server's own.
  std::vector<TCertificatePtr> GetCertificateChain() const;
  // What clients may find wrong with them, but for the host name.
  TVlCertificateStatusSet GetCertificateChainStatus() const;
  void CheckCertificateChain() const;  // throws it
  void CheckTicketLifetime() const;    // Exception
};

class TVlSSLServerConnection final : public TSecureStream {
 public:
  explicit TVlSSLServerConnection(std::shared_ptr<TQXVio> vio);  // connected already
  explicit TVlSSLServerConnection(TDataEvents events);
  ~TVlSSLServerConnection() override { End(); }

  void AssignOptions(const TVlSSLServerOptions& options);  // seServerOpened while secure

 private:
  explicit TVlSSLServerConnection(
      std::function<std::shared_ptr<TCustomSecureConnection>()> makeConnection);
  std::shared_ptr<TCustomSecureConnection> MakeConnection() override { return makeConnection_(); }
  TVlSecurityOptions MakeSecurityOptions() override;
  std::optional<TCRLSources> GetCRLSources() const override;

  const std::function<std::shared_ptr<TCustomSecureConnection>()> makeConnection_;
  TVlSSLServerOptions options_;
};

}  // namespace vornask
