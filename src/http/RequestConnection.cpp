#include "http/RequestConnection.h"

#include "foundation/Text.h"
#include "http/DigestAuthorization.h"
#include "http/Redirect.h"
#include "http/VlConnectionPool.h"

namespace vornask {
namespace {

// Addresses are connected to without the brackets that set them off from the port.
std::string GetHostName(const TVlUrl& url) {
  return url.Host.starts_with('[') && url.Host.ends_with(']')
             ? url.Host.substr(1, url.Host.size() - 2)
             : url.Host;
}

TProxyOptions GetProxyOptions(const TVlWebProxy& proxy) {
  if (proxy.Address.empty()) return {};
  return {.Hostname = proxy.Address,
          .Port = proxy.Port,
          .Username = proxy.Credentials.UserName,
          .Password = proxy.Credentials.Password,
          .SocksVersion = proxy.SocksVersion,
          .SkipConnect = true};
}

// The connection may be in use when the storage of its request has changed or gone. False if an
// item can't be read, so that nobody can tell what the storage stands for.
bool CopyStorage(TVlSecureConnectionParameters& parameters) {
  TVlStorage* const storage = std::exchange(parameters.SSLOptions.Storage, nullptr);
  if (storage) parameters.Storage = storage->GetReadOnlyCopy();
  return !storage || parameters.Storage;
}

// Null when the proxy asks for a proof, which is there then.
std::unique_ptr<TVlSecureConnection> OpenTunnel(const TVlHttpWebRequest& request,
                                                std::unique_ptr<TVlSecureConnection> connection,
                                                const TVlUrl& url, std::string& proof) {
  connection->Write(AsBytes(WriteRequestHead(request, url, THeadReader::TunnelProxy, proof)));
  TVlHttpWebResponse answer(std::move(connection), TVlRequestMethod::rmCONNECT);
  if (AnswerProxy(request, answer, url, THeadReader::TunnelProxy, proof)) {
    answer.Abort();
    return nullptr;
  }
  // Whatever else a proxy says, it isn't the server who says it.
  if (answer.StatusCode < 200 || answer.StatusCode >= 300) {
    const HttpException error = answer.MakeError();
    answer.Abort();  // it must not come back to the pool as if it led to the server
    throw error;
  }
  return answer.TakeConnection();
}

}  // namespace

bool AnswerProxy(const TVlHttpWebRequest& request, const TVlHttpWebResponse& refusal,
                 const TVlUrl& url, THeadReader reader, std::string& proof) {
  if (!proof.empty() ||
      refusal.GetStatusCode() != TVlHttpStatusCode::scProxyAuthenticationRequired ||
      !request.Proxy.IsHttp() || request.Proxy.Credentials.UserName.empty())
    return false;
  const auto method =
      reader == THeadReader::TunnelProxy ? TVlRequestMethod::rmCONNECT : request.Method;
  proof = BuildDigestAuthorization(TVlHttpParser::GetList(refusal.Headers, "Proxy-Authenticate"),
                                   request.Proxy.Credentials, method,
                                   GetRequestTarget(url, method, reader))
              .value_or("");
  return !proof.empty();
}

std::unique_ptr<TVlSecureConnection> ConnectForRequest(TVlHttpWebRequest& request,
                                                       const TVlUrl& url,
                                                       TVlCancellationToken* token,
                                                       std::string proxyProof) {
  const bool isSecure = IsSecureScheme(url.Scheme);
  TVlSSLClientOptions& tls = request.SSLOptions;
  tls.ServerName = LowerAscii(GetHostName(url));
  const bool isPlainWebSocket = SameTextAscii(url.Scheme, "ws:");
  // Through a proxy, "ws" has a tunnel and "http" has none: neither may get the other's connection.
  const bool isPooled = !request.ConnectionGroupName.empty() && request.KeepAlive &&
                        !isPlainWebSocket && (!isSecure || tls.IsComparable());
  TVlSecureConnectionParameters parameters;
  parameters.HostName = tls.ServerName;
  parameters.Port = GetPortNumber(url);
  // An address says itself which one it is.
  parameters.IPVersion = url.Host.starts_with('[') ? TIPVersion::ivIPBoth : request.IPVersion;
  parameters.Secure = isSecure;
  if (isSecure) parameters.SSLOptions = tls;
  parameters.Proxy = GetProxyOptions(request.Proxy);
  // A tunnel belongs to whoever signed in to the proxy for it, be it by a header.
  if (request.Proxy.IsHttp())
    parameters.ProxyAuthorization = request.Headers.GetValue("Proxy-Authorization");
  parameters.ConnectionGroupName = request.ConnectionGroupName;

  const TDeadline wait =
      TDeadline::Earlier(request.Deadline, TDeadline::AfterSeconds(request.ReadWriteTimeout));
  auto connection =
      isPooled && CopyStorage(parameters)
          ? TVlConnectionPoolManager::Instance().GetConnection(parameters, wait, token)
          : std::make_unique<TVlSecureConnection>(parameters);
  const auto setLimits = [&] {
    connection->SetToken(token);
    connection->SetTimeout(request.ReadWriteTimeout);
    connection->SetDeadline(request.Deadline);
  };
  setLimits();
  if (connection->IsReused()) return connection;
  connection->Open(wait);
  if (request.Proxy.IsHttp() && (isSecure || isPlainWebSocket)) {
    connection = OpenTunnel(request, std::move(connection), url, proxyProof);
    if (!connection) return ConnectForRequest(request, url, token, proxyProof);
    setLimits();
  }
  return connection;
}

void SecureForRequest(const TVlHttpWebRequest& request, const TVlUrl& url,
                      TVlSecureConnection& connection) {
  if (IsSecureScheme(url.Scheme) && !connection.IsReused())
    connection.StartTls(request.SSLOptions, request.GetSSLSessionInfo(),
                        GetProxyOptions(request.Proxy));
}

}  // namespace vornask
