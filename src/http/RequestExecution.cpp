#include "http/RequestExecution.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "foundation/Text.h"
#include "http/DigestAuthorization.h"
#include "http/Redirect.h"
#include "http/RequestBody.h"
#include "http/RequestConnection.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxCookies = 300;  // browsers keep fewer of a server

bool WasAskedForCertificate(const TVlSecureConnection& connection) {
  const auto session = connection.GetSessionInfo();
  return session && session->IsCertificateRequested;
}

}  // namespace

TRequestExecution::TRequestExecution(const TVlHttpWebRequest& request, TVlCancellationToken* token)
    : request_(request), token_(token) {
  SetAddress(Trim(request.RequestUri));
  request_.OnGetNextChunkData = request.OnGetNextChunkData.Clone();  // each body is a whole one
  if (!request_.RequestStream) return;
  try {
    streamStart_ = request_.RequestStream->GetPosition();
  } catch (const Exception&) {  // it can only be sent once
  }
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::Run() {
  TResponsePtr response;
  try {
    response = RunAttempts();
  } catch (...) {
    request_.OnConnected(request_);
    throw;
  }
  request_.OnConnected(request_);
  response->ResponseUri = request_.RequestUri;
  return response;
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::RunAttempts() {
  for (;;) {
    TResponsePtr response;
    try {
      response = Attempt();
    } catch (const Exception& error) {
      // The server may have closed a kept one at the very moment. There is nothing to wait for.
      const bool triesAgain = isReplaceable_ && IsClosing(error) && MayRetry() &&
                              (isReused_ || Pause(std::chrono::seconds(retries_)));
      if (!triesAgain) throw;
      continue;
    }
    if (PrepareNext(*response)) continue;
    const int status = response->StatusCode;
    if (status < 300 || (status > 308 && status < 400) || IsAllowed(*response)) return response;
    throw response->MakeError();
  }
}

bool TRequestExecution::IsAllowed(const TVlHttpWebResponse& response) const {
  const auto& allowed = request_.AllowedStatusCodes;
  return std::find(allowed.begin(), allowed.end(), response.GetStatusCode()) != allowed.end();
}

void TRequestExecution::SetAddress(std::string_view address) {
  request_.RequestUri = std::string(address);
  const TVlUrl url = TVlHttpParser::ParseURL(request_.RequestUri);
  if (url.User.empty() && url.Password.empty()) return;
  request_.Credentials.UserName = url.User;
  request_.Credentials.Password = url.Password;
}

TVlUrl TRequestExecution::GetUrl() const {
  TVlUrl url = TVlHttpParser::ParseURL(request_.RequestUri);
  if (url.Scheme.empty()) url.Scheme = "http:";
  return url;
}

THeadReader TRequestExecution::GetReader(const TVlUrl& url) const {
  return request_.Proxy.IsHttp() && SameTextAscii(url.Scheme, "http:") ? THeadReader::Proxy
                                                                       : THeadReader::Server;
}

std::unique_ptr<TVlHttpWebResponse> TRequestExecution::Attempt() {
  isReplaceable_ = isReused_ = false;
  request_.BeforeSendRequest(request_);
  const TVlUrl url = GetUrl();
  auto connection = ConnectForRequest(request_, url, token_);
  SecureForRequest(request_, url, *connection);
  isReused_ = connection->IsReused();
  // Not before: who won't speak TLS now won't in a minute. Nor will he like our certificate then,
  // or the lack of one, which some refuse only after the handshake and without a word.
  isReplaceable_ = connection->IsPooled() && (isReused_ || !WasAskedForCertificate(*connection));
  std::exception_ptr failure;
  bool mayBeAnswered = !isReused_;  // a kept one may have been told that it was idle for too long
  try {
    connection->Write(AsBytes(WriteRequestHead(request_, url, GetReader(url), proxyProof_)));
    mayBeAnswered = true;
    SendRequestBody(request_, *connection);
  } catch (const Exception& error) {
    // Who won't have a request, or all of its body, may say so and close.
    if (!mayBeAnswered || !IsConnectionLoss(error) ||
        !connection->WaitForData(TDeadline::After({})))
      throw;
    failure = std::current_exception();
  }
  request_.AfterSendRequest(request_);
  request_.OnConnected(request_);
  auto response = std::make_unique<TVlHttpWebResponse>(std::move(connection), request_.Method);
  if (failure && response->StatusCode < 300) std::rethrow_exception(failure);
  request_.AfterRetrieveHeaders(request_);
  return response;
}

bool TRequestExecution::PrepareNext(const TVlHttpWebResponse& response) {
  const int status = response.StatusCode;
  if (status < 300) return false;
  if (status != 407) proxyProof_.clear();  // it is good for one request
  if (status <= 308) return FollowRedirect(response);
  if (status == 401) return SignIn(response);
  if (status == 407) return SignInToProxy(response);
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
  return Pause(std::chrono::seconds(isBusy ? retryAfter : retries_));
}

// False if that is longer than the request may take.
bool TRequestExecution::Pause(std::chrono::seconds pause) {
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
  const std::string& address = request_.RequestUri;
  const std::string target = ResolveUrl(address, response.Location);
  const TVlUrl from = TVlHttpParser::ParseURL(address), to = TVlHttpParser::ParseURL(target);
  const bool losesTls = IsSecureScheme(from.Scheme) && !IsSecureScheme(to.Scheme);
  if (target == address || !IsHttpScheme(to.Scheme) || losesTls ||
      ++redirects_ > request_.MaximumAutomaticRedirections)
    return false;

  if (status == scSeeOther)
    MakeBodiless();
  else if (!RewindBody())
    return false;
  if (request_.Method == TVlRequestMethod::rmCONNECT) request_.Method = TVlRequestMethod::rmGET;
  for (const std::string& cookie : response.Cookies) SetCookie(cookie);
  if (!MayShareSecrets(from, to)) ForgetSecrets();
  ForgetDigest();  // it was made for the old address
  SetAddress(target);
  return true;
}

void TRequestExecution::SetCookie(const std::string& cookie) {
  const std::string_view name = std::string_view(cookie).substr(0, cookie.find('='));
  const auto isSame = [&](const std::string& other) {
    return std::string_view(other).substr(0, other.find('=')) == name;
  };
  if (std::erase_if(request_.Cookies, isSame) > 0 || request_.Cookies.size() < kMaxCookies)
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
  const auto forget = [this](std::string_view name) {
    while (request_.Headers.IndexOf(name) >= 0) request_.Headers.Remove(name);
  };
  forget("Authorization");
  forget("Cookie");
  if (!request_.Proxy.IsHttp()) forget("Proxy-Authorization");  // else it goes nowhere else
}

bool TRequestExecution::SignIn(const TVlHttpWebResponse& response) {
  if (!triedDigest_ && !request_.Credentials.UserName.empty()) {
    const auto digest =
        BuildDigestAuthorization(response.WWWAuthenticate, request_.Credentials, request_.Method,
                                 GetRequestTarget(GetUrl(), request_.Method, THeadReader::Server));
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

bool TRequestExecution::SignInToProxy(const TVlHttpWebResponse& response) {
  const TVlUrl url = GetUrl();
  return GetReader(url) == THeadReader::Proxy &&
         AnswerProxy(request_, response, url, THeadReader::Proxy, proxyProof_) && RewindBody();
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
