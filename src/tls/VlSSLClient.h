// A TLS client: connects to a server, through a proxy if need be, and speaks TLS from the moment
// that its owner wants it.
//
//   TVlSSLClient client;
//   client.SetTarget({.HostName = "example.com", .Port = 443});
//   client.AssignOptions(options);
//   client.OnDownload = DownloadFile;  // of the HTTP library; else no revocation lists are fetched
//   client.Connect();
//   client.SetIsSecure(true);
//   client.Write(...); client.ReadNoWait(...);
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "tls/SecureStream.h"

namespace vornask {

// How a server is judged and what is shown to it. Connections with equal ones are worth the same.
struct TVlSSLSecurityOptions {
  TVlSSLCipherSuites CipherSuites = DefaultCipherSuites(false);
  TVlSSLProtocols Protocols = {TVlSSLProtocol::spTls11, TVlSSLProtocol::spTls12};
  // Sent to the server and looked for in its certificate. When empty, nothing is sent, and the
  // certificate must be that of the host that we connect to. Without any name, nobody's
  // certificate will do.
  std::string ServerName;

  TVlStorage* Storage = nullptr;      // where certificates are looked up; outlives the client
  std::string ClientCertificateName;  // shown with its issuers; empty: whichever is accepted
  // The only authority that is trusted, a root or not. Nobody is while the storage has none of that
  // name.
  std::string CACertificateName;
  bool TrustStorageCertificates = false;  // beside the system's roots, where no authority is named

  bool TrustServerCertificate = false;  // whatever it is
  bool TrustSelfSignedCertificate = false;
  bool IgnoreServerCertificateConstraints = false;
  bool IgnoreServerCertificateInsecurity = false;
  bool IgnoreServerCertificateValidity = false;
  bool DisableCRLValidation = false;
  bool AllowLoadCRLByHttp = true;

  bool UseExtendedMasterSecret = true;
  bool UseSecureSessionResumption = false;  // below TLS 1.3, which always does it
  bool DisableInsertEmptyFragment = false;
  bool DisableCloseSocketOnShutdownAlert = false;

  bool operator==(const TVlSSLSecurityOptions&) const = default;
};

// Copies share their handlers, which may therefore run on several threads at once.
struct TVlSSLClientOptions : TVlSSLSecurityOptions {
  TTLSHelloExtensions HelloExtensions;  // beyond those that a handshake needs
  TVlRemoteCertificateValidationEvent OnServerCertificateValidation;
  TVlObtainCRLEvent OnObtainCRL;  // asked when no valid revocation list was found elsewhere

  // Whether all that counts can be compared, but for what is in the storage. Else a connection is
  // nobody else's.
  bool IsComparable() const {
    return HelloExtensions.GetCount() == 0 && !OnServerCertificateValidation && !OnObtainCRL;
  }
};

struct TVlSSLClientTarget {
  std::string HostName;
  int Port = 0;
  TIPVersion IPVersion = TIPVersion::ivIPv4;
  std::string BindAddress = {};  // the local one; empty for any
  TProxyOptions ProxyOptions = {};
  std::string UserAgent = {};  // for the proxy
  THttpOptions HttpOptions = {};
};

class TVlSSLClient final : public TSecureStream {
 public:
  TVlSSLClient();
  ~TVlSSLClient() override { End(); }

  void SetTarget(TVlSSLClientTarget target);               // seClientOpened while connected
  void AssignOptions(const TVlSSLClientOptions& options);  // seClientOpened while secure

  // Downloads revocation lists: DownloadFile of the HTTP library, which stands above this one. They
  // also come from the storage and from OnObtainCRL. Without any of the three, a revoked
  // certificate is accepted like any other. With a storage or OnObtainCRL alone, a server is
  // refused when its certificate names a list that they don't have.
  TDownload OnDownload;
  // What the transport of an enabled HTTP tunnel is made by.
  TVioFactory OnCreateTunnel;
  // Connect over what the caller has instead of the target.
  void InitSecureSocket(std::shared_ptr<TQXVio> vio);
  void InitSecureConnection(TDataEvents events);

  // The next handshake offers to go on with that session. It is made anew if the server declines or
  // its certificate has expired since, if the options judge servers in another way than they did
  // then, or if another certificate would be shown. OnServerCertificateValidation is asked as for a
  // new one, and must forgive the same.
  void SetSessionInfo(const TVlSSLSessionInfo& session);
  // seSourceConnectionNotSecure, seSourceSessionTicketAbsent
  void SetSessionFrom(const TVlSSLClient& other);

 private:
  std::shared_ptr<TCustomSecureConnection> MakeConnection() override;
  TVlSecurityOptions MakeSecurityOptions() override;
  std::optional<TCRLSources> GetCRLSources() const override;
  void ConnectOver(std::shared_ptr<TCustomSecureConnection> connection);
  void CheckCertificates() const;

  TVlSSLClientTarget target_;
  TVlSSLClientOptions options_;
  std::optional<TVlSSLSessionInfo> session_;
  std::shared_ptr<TCustomSecureConnection> given_;  // instead of one to the target
};

}  // namespace vornask
