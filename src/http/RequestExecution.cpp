#include "http/RequestExecution.h"

#include <algorithm>
#include <thread>

#include "foundation/Text.h"
#include "http/DigestAuthorization.h"
#include "http/Download.h"
#include "http/Redirect.h"
#include "http/RequestBody.h"
#include "http/RequestHead.h"
#include "http/VlConnectionPool.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxErrorText = 1 << 20;

// What the server says about a failure. The failure counts, even if its text can't be read.
std::string ReadErrorText(TVlHttpWebResponse& response) {
  std::string text;
  if (response.ContentLength < 0) return text;
  std::vector<std::uint8_t> block(8192);
  try {
    while (text.size() < kMaxErrorText) {
      const std::size_t count = response.Read(block);
      if (count == 0) break;
      text.append(block.begin(), block.begin() + static_cast<std::ptrdiff_t>(count));
    }
  } catch (const HttpException&) {
  } catch (const SocketException&) {
  } catch (const EVlError&) {
  }
  return text;
}

HttpException MakeStatusError(TVlHttpWebResponse& response) {
  const std::string reason = response.StatusDescription.empty()
                                 ? std::to_string(response.StatusCode)
                                 : response.StatusDescription;
  return {response.StatusCode, reason, ReadErrorText(response)};
}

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

bool IsConnectionLoss(const Exception& error) {
  const auto* const tlsError = dynamic_cast<const EVlError*>(&error);
  return dynamic_cast<const SocketException*>(&error) ||
         (tlsError && tlsError->ErrorCode == TVlErrorCode::seConnectionClosed);
}

}  // namespace

TRequestExecution::TRequestExecution(const TVlHttpWebRequest& request, TVlCancellationToken* token)
    : request_(request), token_(token), address_(Trim(request.RequestUri)) {
  if (!request_.RequestStream) return;
  try {
    streamStart_ = request_.RequestStream->GetPosition();
  } catch (const Exception&) {  // it can only be sent once
  }
}

void TRequestExecution::Notify(const TVlHttpWebRequest::TEvent& event, TVlHttpWebRequest& request) {
  if (event) event(request);
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::Run() {
  try {
    auto response = RunAttempts();
    Notify(request_.OnConnected, request_);
    response->ResponseUri = address_;
    return response;
  } catch (...) {
    Notify(request_.OnConnected, request_);
    throw;
  }
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::RunAttempts() {
  for (;;) {
    TResponsePtr response;
    try {
      response = Attempt();
    } catch (const Exception& error) {
      // The server may have closed it at the very moment. There is nothing to wait for.
      if (!isReused_ || !IsConnectionLoss(error) || !MayRetry()) throw;
      continue;
    }
    if (PrepareNext(*response)) continue;
    const int status = response->StatusCode;
    if (status < 300 || (status > 308 && status < 400) || IsAllowed(*response)) return response;
    throw MakeStatusError(*response);
  }
}

bool TRequestExecution::IsAllowed(const TVlHttpWebResponse& response) const {
  const auto& allowed = request_.AllowedStatusCodes;
  return std::find(allowed.begin(), allowed.end(), response.GetStatusCode()) != allowed.end();
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::Attempt() {
  isReused_ = false;
  Notify(request_.BeforeSendRequest, request_);
  TVlUrl url = TVlHttpParser::ParseURL(address_);
  if (url.Scheme.empty()) url.Scheme = "http:";
  if (!url.User.empty() || !url.Password.empty()) {
    request_.Credentials.UserName = url.User;
    request_.Credentials.Password = url.Password;
  }
  return Exchange(Connect(url), url);
}

std::unique_ptr<TVlSecureConnection> TRequestExecution::Connect(const TVlUrl& url) {
  const bool isSecure = IsSecureScheme(url.Scheme);
  TVlSSLClientOptions& tls = request_.SSLOptions;
  tls.ServerName = LowerAscii(GetHostName(url));
  const bool isPooled = !request_.ConnectionGroupName.empty() && request_.KeepAlive &&
                        (!isSecure || tls.IsComparable());
  TVlSecureConnectionParameters parameters;
  parameters.HostName = tls.ServerName;
  parameters.Port = GetPortNumber(url);
  parameters.IPVersion = request_.IPVersion;
  parameters.Secure = isSecure;
  if (isSecure) parameters.SSLOptions = tls;
  parameters.Proxy = GetProxyOptions(request_.Proxy);
  parameters.ConnectionGroupName = request_.ConnectionGroupName;

  const TDeadline wait =
      std::min(TDeadline::AfterSeconds(request_.ReadWriteTimeout), request_.Deadline,
               [](auto& a, auto& b) { return a.GetEnd() < b.GetEnd(); });
  auto connection =
      isPooled ? TVlConnectionPoolManager::Instance().GetConnection(parameters, wait, token_)
               : std::make_unique<TVlSecureConnection>(parameters);
  connection->SetToken(token_);
  connection->SetTimeout(request_.ReadWriteTimeout);
  connection->SetDeadline(request_.Deadline);
  isReused_ = connection->GetConnected();
  if (isReused_) return connection;
  connection->Open(wait);
  const bool needsTunnel = isSecure || SameTextAscii(url.Scheme, "ws:");
  if (request_.Proxy.IsHttp() && needsTunnel) connection = OpenTunnel(std::move(connection), url);
  if (isSecure) connection->StartTls(WithRevocationLists(tls), request_.session_);
  return connection;
}

TVlSSLClientOptions TRequestExecution::WithRevocationLists(TVlSSLClientOptions options) const {
  if (options.DisableCRLValidation) return options;
  TCRLSources sources;
  if (options.AllowLoadCRLByHttp) sources.Download = DownloadFile;
  sources.Proxy = GetProxyOptions(request_.Proxy);
  sources.Storage = options.Storage;
  sources.OnObtainCRL = std::move(options.OnObtainCRL);
  sources.Token = token_;
  options.OnObtainCRL = MakeCRLProvider(std::move(sources));
  return options;
}

std::unique_ptr<TVlSecureConnection> TRequestExecution::OpenTunnel(
    std::unique_ptr<TVlSecureConnection> connection, const TVlUrl& url) {
  connection->Write(AsBytes(WriteRequestHead(request_, url, THeadReader::TunnelProxy)));
  TVlHttpWebResponse answer(std::move(connection), TVlRequestMethod::rmCONNECT);
  // Whatever else a proxy says, it isn't the server who says it.
  if (answer.StatusCode < 200 || answer.StatusCode >= 300) {
    const HttpException error = MakeStatusError(answer);
    answer.Abort();  // it must not come back to the pool as if it led to the server
    throw error;
  }
  return answer.TakeConnection();
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::Exchange(
    std::unique_ptr<TVlSecureConnection> connection, const TVlUrl& url) {
  const bool isForProxy = request_.Proxy.IsHttp() && SameTextAscii(url.Scheme, "http:");
  connection->Write(AsBytes(
      WriteRequestHead(request_, url, isForProxy ? THeadReader::Proxy : THeadReader::Server)));
  SendRequestBody(request_, *connection);
  Notify(request_.AfterSendRequest, request_);
  Notify(request_.OnConnected, request_);
  auto response = std::make_unique<TVlHttpWebResponse>(std::move(connection), request_.Method);
  Notify(request_.AfterRetrieveHeaders, request_);
  return response;
}

bool TRequestExecution::PrepareNext(const TVlHttpWebResponse& response) {
  const int status = response.StatusCode;
  if (status < 300) return false;
  if (status <= 308) return FollowRedirect(response);
  if (status == 401) return SignIn(response);
  if (status >= 502 && status <= 504) return WaitForGateway(status, response.RetryAfter);
  return false;
}

bool TRequestExecution::CountRetry() {
  return ++retries_ <= request_.MaximumAutomaticReconnections && RewindBody();
}

// After a failure that leaves open whether the request has arrived.
bool TRequestExecution::MayRetry() {
  const bool actsTwice =
      request_.Method == TVlRequestMethod::rmPOST || request_.Method == TVlRequestMethod::rmPATCH;
  return !actsTwice && CountRetry();
}

bool TRequestExecution::WaitForGateway(int status, int retryAfter) {
  const bool isBusy = status == 503;
  if (isBusy && (retryAfter == 0 || retryAfter > request_.ReadWriteTimeout)) return false;
  if (isBusy ? !CountRetry() : !MayRetry()) return false;
  const std::chrono::seconds pause(isBusy ? retryAfter : retries_);
  if (!request_.Deadline.IsNever() &&
      TDeadline::TClock::now() + pause >= request_.Deadline.GetEnd())
    return false;
  if (token_)
    token_->Wait(pause);
  else
    std::this_thread::sleep_for(pause);
  return true;
}

bool TRequestExecution::FollowRedirect(const TVlHttpWebResponse& response) {
  using enum TVlHttpStatusCode;
  const auto status = response.GetStatusCode();
  // No server chooses our proxy.
  if (response.Location.empty() || status == scUseProxy || status == scNotModified) return false;
  const std::string target = ResolveUrl(address_, response.Location);
  const TVlUrl from = TVlHttpParser::ParseURL(address_), to = TVlHttpParser::ParseURL(target);
  const bool losesTls = IsSecureScheme(from.Scheme) && !IsSecureScheme(to.Scheme);
  if (target == address_ || losesTls || ++redirects_ > request_.MaximumAutomaticRedirections)
    return false;

  if (status == scSeeOther)
    MakeBodiless();
  else if (!RewindBody())
    return false;
  if (request_.Method == TVlRequestMethod::rmCONNECT) request_.Method = TVlRequestMethod::rmGET;
  for (const std::string& cookie : response.Cookies) SetCookie(cookie);
  if (!MayShareSecrets(from, to)) ForgetSecrets();
  ForgetDigest();  // it was made for the old address
  address_ = target;
  return true;
}

void TRequestExecution::SetCookie(const std::string& cookie) {
  const std::string_view name = std::string_view(cookie).substr(0, cookie.find('='));
  const auto isSame = [&](const std::string& other) {
    return std::string_view(other).substr(0, other.find('=')) == name;
  };
  std::erase_if(request_.Cookies, isSame);
  request_.Cookies.push_back(cookie);
}

void TRequestExecution::MakeBodiless() {
  if (request_.Method != TVlRequestMethod::rmHEAD) request_.Method = TVlRequestMethod::rmGET;
  request_.ContentLength = -1;
  request_.SendChunked = false;
  request_.TransferEncoding.clear();
}

void TRequestExecution::ForgetSecrets() {
  request_.Credentials = {};
  request_.Cookies.clear();
  request_.Host.clear();
  while (request_.Headers.IndexOf("Authorization") >= 0) request_.Headers.Remove("Authorization");
}

bool TRequestExecution::SignIn(const TVlHttpWebResponse& response) {
  if (!triedDigest_ && !request_.Credentials.UserName.empty()) {
    const auto digest =
        BuildDigestAuthorization(response.WWWAuthenticate, request_.Credentials, request_.Method,
                                 GetRequestTarget(TVlHttpParser::ParseURL(address_)));
    if (digest && RewindBody()) {
      triedDigest_ = true;
      request_.Headers.SetValue("Authorization", *digest);
      request_.Credentials.AuthenticationType = TVlWebAuthenticationType::watDigest;
      return true;
    }
  }
  if (!request_.OnAuthenticationNeeded || ++signIns_ > request_.MaximumAutomaticReconnections ||
      !RewindBody())
    return false;
  ForgetDigest();
  request_.OnAuthenticationNeeded(request_);
  return true;
}

void TRequestExecution::ForgetDigest() {
  if (triedDigest_) request_.Headers.Remove("Authorization");
  triedDigest_ = false;
}

// Whether the body can be sent once more.
bool TRequestExecution::RewindBody() {
  if (!request_.SendChunked) return true;
  if (streamStart_ < 0) return false;
  request_.RequestStream->Seek(streamStart_, TSeekOrigin::soBeginning);
  return true;
}

}  // namespace vornask
