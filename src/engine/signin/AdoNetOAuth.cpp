#include "engine/signin/AdoNetOAuth.h"

#include <algorithm>
#include <array>
#include <utility>

#include "crypto/CipherFactory.h"
#include "crypto/Secret.h"
#include "engine/Messages.h"
#include "foundation/Base64.h"
#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "foundation/VlUtils.h"
#include "http/VlHttpParser.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

constexpr int kTokenRequestTimeout = 30;  // seconds

// What the user or the provider had against the sign-in.
std::string DescribeError(const TStrValueStringList& redirect, bool isSecure) {
  std::string error = redirect.GetValue("error");
  std::replace(error.begin(), error.end(), '_', ' ');
  const std::string description = redirect.GetValue("error_description");
  if (!description.empty()) error += "\r\n" + description;
  if (isSecure) return error;
  return std::string(adonetconsts::sAuthorizationError) + (description.empty() ? "\r\n" : "") +
         error;
}

// The texts in a JSON object; none when the provider sends something else.
TStrValueStringList ParseResponse(std::string_view text) {
  TStrValueStringList values;
  try {
    const TJSONValuePtr answer = DeserializeText(text);
    for (const auto& [name, value] : CheckedCast<TJSONObject>(*answer).GetPairs())
      if (value->GetTag() == TJSONTag::jtString) values.Add(name, value->AsString());
  } catch (const JSONException&) {
  }
  return values;
}

// Why the provider gives no token, as far as it says.
std::string GetRefusal(const TStrValueStringList& response) {
  std::string refusal = response.GetValue("error");
  const std::string description = response.GetValue("error_description");
  if (!refusal.empty() && !description.empty()) refusal += "\r\n";
  return refusal + description;
}

}  // namespace

TStrValueStringList ParseQuery(std::string_view query) {
  TStrValueStringList values;
  while (!query.empty()) {
    const std::string_view part = TakePart(query, '&');
    if (const std::size_t equals = part.find('='); equals != std::string_view::npos)
      values.Add(part.substr(0, equals), UrlDecode(part.substr(equals + 1)));
  }
  return values;
}

std::string MakeCodeVerifier() {
  std::array<std::uint8_t, 36> bytes;  // 48 characters
  TVlRandom::Random(bytes);
  return EncodeBase64Url(bytes);
}

std::string MakeCodeChallenge(std::string_view verifier) {
  return EncodeBase64Url(
      CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_256)->ComputeHash(AsBytes(verifier)));
}

TAdoNetOAuth::TAdoNetOAuth(TOAuthService service, std::string userAgent,
                           TSyncOAuthCallback syncOAuthCallback)
    : service_(std::move(service)),
      userAgent_(std::move(userAgent)),
      syncOAuthCallback_(std::move(syncOAuthCallback)) {}

TAdoNetOAuth::~TAdoNetOAuth() {
  cancellation_.Cancel();
  listener_.Terminate();
}

void TAdoNetOAuth::SignIn(std::string_view scope, const TVlWebProxy& proxy) {
  StartSignIn("http", scope, proxy);
}

void TAdoNetOAuth::SignInSecure(std::string_view scope, const TVlWebProxy& proxy) {
  StartSignIn("https", scope, proxy);
}

void TAdoNetOAuth::StartSignIn(std::string_view scheme, std::string_view scope,
                               const TVlWebProxy& proxy) {
  if (!listener_.GetActive() &&
      !listener_.StartListener(service_.HomeUrl, service_.Ports,
                               [this](std::string_view query) { HandleRedirect(query); }))
    throw Exception(adonetconsts::sNoFreePort);
  std::unique_lock guard(lock_);
  if (!attempt_)
    attempt_ = {.State = MakeCodeVerifier(),
                .CodeVerifier = MakeCodeVerifier(),
                .RedirectUri = Format("%s://localhost:%d", scheme, listener_.GetPort()),
                .Proxy = proxy};
  const TAttempt attempt = *attempt_;
  guard.unlock();
  browser_.emplace(
      service_.AuthorizeUrl + "?response_type=code&scope=" + PercentEncode(scope) +
      "&redirect_uri=" + PercentEncode(attempt.RedirectUri) +
      "&prompt=consent&client_id=" + PercentEncode(service_.ClientId) + "&state=" + attempt.State +
      "&code_challenge=" + MakeCodeChallenge(attempt.CodeVerifier) + "&code_challenge_method=S256");
}

void TAdoNetOAuth::CheckBrowser() try {
  if (browser_) browser_->Check();
} catch (const Exception&) {
  browser_.reset();
  const std::lock_guard guard(lock_);
  if (std::exchange(attempt_, std::nullopt)) throw;
}

// Nothing unless it waits for this very answer, and only once.
std::optional<TAdoNetOAuth::TAttempt> TAdoNetOAuth::TakeAttempt(std::string_view state) {
  const std::lock_guard guard(lock_);
  if (!attempt_ || !EqualSecrets(AsBytes(state), AsBytes(attempt_->State))) return std::nullopt;
  return std::exchange(attempt_, std::nullopt);
}

void TAdoNetOAuth::HandleRedirect(std::string_view query) {
  const TStrValueStringList redirect = ParseQuery(query);
  // Anybody can send a request here; only the provider and the browser know the state.
  const std::optional<TAttempt> attempt = TakeAttempt(redirect.GetValue("state"));
  if (!attempt) return;

  if (!redirect.GetValue("error").empty())
    return ReportFailure(DescribeError(redirect, attempt->RedirectUri.starts_with("https:")));
  TAdoNetOAuthResult result;
  try {
    result.RefreshToken = ExchangeCode(*attempt, redirect.GetValue("code"));
  } catch (const std::exception& error) {
    result.ErrorText = error.what();
  }
  syncOAuthCallback_(std::move(result));
}

std::string TAdoNetOAuth::ExchangeCode(const TAttempt& attempt, const std::string& code) {
  if (code.empty()) throw Exception(adonetconsts::sMalformedResponse);
  TStrValueStringList form;
  form.Add("grant_type", "authorization_code");
  form.Add("client_id", service_.ClientId);
  form.Add("client_secret", service_.ClientSecret);
  form.Add("redirect_uri", attempt.RedirectUri);
  form.Add("code", code);
  form.Add("code_verifier", attempt.CodeVerifier);

  const TStrValueStringList response = PostForm(form, attempt.Proxy);
  if (!response.GetValue("error").empty())
    throw Exception(std::string(adonetconsts::sAuthorizationError) + GetRefusal(response));
  std::string token = response.GetValue("refresh_token");
  if (token.empty()) throw Exception(adonetconsts::sMalformedResponse);
  return token;
}

TStrValueStringList TAdoNetOAuth::PostForm(const TStrValueStringList& form,
                                           const TVlWebProxy& proxy) {
  TVlHttpWebRequest request(service_.TokenUrl);
  request.Method = TVlRequestMethod::rmPOST;
  request.ContentType = "application/x-www-form-urlencoded;charset=utf-8";
  request.UserAgent = userAgent_;
  request.Proxy = proxy;
  request.IPVersion = TIPVersion::ivIPBoth;
  request.KeepAlive = false;
  request.ReadWriteTimeout = kTokenRequestTimeout;
  request.MaximumAutomaticRedirections = 0;  // the code and the secret are for this address only
  request.WriteUrlEncodedData(form);
  request.ContentLength = static_cast<std::int64_t>(request.GetBodyBytes().size());
  try {
    return ParseResponse(request.GetResponse(&cancellation_)->ReadAsString());
  } catch (const HttpException& error) {
    const std::string refusal = GetRefusal(ParseResponse(error.ServerMessage));
    if (refusal.empty()) throw;
    throw Exception(std::string(error.what()) + "\r\n" + refusal);
  }
}

}  // namespace vornask
