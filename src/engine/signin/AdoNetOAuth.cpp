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

// name=value&name=value
TStrValueStringList ParseQuery(std::string_view query) {
  TStrValueStringList values;
  while (!query.empty()) {
    const std::string_view part = TakePart(query, '&');
    if (const std::size_t equals = part.find('='); equals != std::string_view::npos)
      values.Add(part.substr(0, equals), UrlDecode(part.substr(equals + 1)));
  }
  return values;
}

// What the user or the provider had against the sign-in.
std::string DescribeError(const TStrValueStringList& redirect) {
  std::string error = redirect.GetValue("error");
  std::replace(error.begin(), error.end(), '_', ' ');
  const std::string description = redirect.GetValue("error_description");
  return std::string(adonetconsts::sAuthorizationError) +
         (description.empty() ? "\r\n" + error : error + "\r\n" + description);
}

// Empty when there is no such text.
std::string GetMember(const TJSONValue& answer, std::string_view name) {
  const TJSONPair* pair = CheckedCast<TJSONObject>(answer).FindPair(name);
  return pair && pair->Value->GetTag() == TJSONTag::jtString ? pair->Value->AsString()
                                                             : std::string();
}

}  // namespace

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
      syncOAuthCallback_(std::move(syncOAuthCallback)),
      state_(MakeCodeVerifier()),
      codeVerifier_(MakeCodeVerifier()) {}

TAdoNetOAuth::~TAdoNetOAuth() {
  cancellation_.Cancel();
  listener_.Terminate();
}

void TAdoNetOAuth::SignIn(std::string_view scope, const TVlWebProxy& proxy) {
  proxy_ = proxy;
  if (!listener_.StartListener(service_.HomeUrl, service_.Ports,
                               [this](std::string_view query) { HandleRedirect(query); }))
    throw Exception(adonetconsts::sNoFreePort);
  browser_.emplace(service_.AuthorizeUrl + "?response_type=code&scope=" + PercentEncode(scope) +
                   "&redirect_uri=" + PercentEncode(GetRedirectUri()) +
                   "&prompt=consent&client_id=" + PercentEncode(service_.ClientId) +
                   "&state=" + state_ + "&code_challenge=" + MakeCodeChallenge(codeVerifier_) +
                   "&code_challenge_method=S256");
}

void TAdoNetOAuth::CheckBrowser() try {
  if (browser_) browser_->Check();
} catch (const Exception&) {
  browser_.reset();
  if (!isAnswered_.exchange(true)) throw;
}

std::string TAdoNetOAuth::GetRedirectUri() const {
  return Format("http://localhost:%d", listener_.GetPort());
}

void TAdoNetOAuth::HandleRedirect(std::string_view query) {
  const TStrValueStringList redirect = ParseQuery(query);
  // Anybody can send a request here; only the provider and the browser know the state.
  if (!EqualSecrets(AsBytes(redirect.GetValue("state")), AsBytes(state_))) return;
  if (isAnswered_.exchange(true)) return;

  if (!redirect.GetValue("error").empty()) return ReportFailure(DescribeError(redirect));
  TAdoNetOAuthResult result;
  try {
    result.RefreshToken = ExchangeCode(redirect.GetValue("code"));
  } catch (const std::exception& error) {
    result.ErrorText = error.what();
  }
  syncOAuthCallback_(std::move(result));
}

std::string TAdoNetOAuth::ExchangeCode(const std::string& code) {
  if (code.empty()) throw Exception(adonetconsts::sMalformedResponse);
  TStrValueStringList form;
  form.Add("grant_type", "authorization_code");
  form.Add("client_id", service_.ClientId);
  form.Add("client_secret", service_.ClientSecret);
  form.Add("redirect_uri", GetRedirectUri());
  form.Add("code", code);
  form.Add("code_verifier", codeVerifier_);
  const std::string text = PostForm(form);

  std::string token;
  try {
    const TJSONValuePtr answer = DeserializeText(text);
    if (const std::string error = GetMember(*answer, "error"); !error.empty())
      throw Exception(std::string(adonetconsts::sAuthorizationError) + error);
    token = GetMember(*answer, "refresh_token");
  } catch (const JSONException&) {  // reported like an answer without a token
  }
  if (token.empty()) throw Exception(adonetconsts::sMalformedResponse);
  return token;
}

std::string TAdoNetOAuth::PostForm(const TStrValueStringList& form) {
  TVlHttpWebRequest request(service_.TokenUrl);
  request.Method = TVlRequestMethod::rmPOST;
  request.ContentType = "application/x-www-form-urlencoded;charset=utf-8";
  request.UserAgent = userAgent_;
  request.Proxy = proxy_;
  request.KeepAlive = false;
  request.ReadWriteTimeout = kTokenRequestTimeout;
  request.MaximumAutomaticRedirections = 0;  // the code and the secret are for this address only
  request.WriteUrlEncodedData(form);
  request.ContentLength = static_cast<std::int64_t>(request.GetBodyBytes().size());
  return request.GetResponse(&cancellation_)->ReadAsString();
}

}  // namespace vornask
