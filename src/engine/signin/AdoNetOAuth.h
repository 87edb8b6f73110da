// OAuth 2.0 sign-in through the user's browser: the authorization-code flow with PKCE.
//
// Construct, SignIn, wait for the callback, destroy. Another call while it waits only opens the
// browser once more; after that it begins anew. Destroying it ends whatever still runs, the token
// request included, and waits for all threads.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/signin/AdoNetWebAuthorization.h"
#include "foundation/CancellationToken.h"
#include "http/VlHttp.h"

namespace vornask {

// One of both texts is empty.
struct TAdoNetOAuthResult {
  std::string RefreshToken = {};
  std::string ErrorText = {};
};

// An identity provider and what it knows about this application.
struct TOAuthService {
  std::string AuthorizeUrl;
  std::string TokenUrl;
  std::string ClientId;
  std::string ClientSecret;
  std::string HomeUrl;  // where the browser ends up
  // On which the provider lets the browser come back to localhost; none: any
  std::vector<int> Ports;
};

class TAdoNetOAuth {
 public:
  // Called once for each sign-in, by SignIn itself or by a thread of the listener.
  using TSyncOAuthCallback = std::function<void(TAdoNetOAuthResult)>;

  TAdoNetOAuth(TOAuthService service, std::string userAgent, TSyncOAuthCallback syncOAuthCallback);
  ~TAdoNetOAuth();

  // Opens the browser. Exception when that fails or no port is free; the callback isn't called
  // then. The proxy is for the token request.
  void SignIn(std::string_view scope, const TVlWebProxy& proxy);
  // For providers that let the browser come back to https://localhost only.
  void SignInSecure(std::string_view scope, const TVlWebProxy& proxy);
  // For whoever waits for the callback, now and then: Exception when it turns out that the browser
  // could not be opened. The callback isn't called then.
  void CheckBrowser();

 protected:
  void ReportFailure(std::string text) const { syncOAuthCallback_({.ErrorText = std::move(text)}); }

 private:
  // A sign-in that waits for the browser.
  struct TAttempt {
    std::string State, CodeVerifier;
    std::string RedirectUri;
    TVlWebProxy Proxy;
  };

  void StartSignIn(std::string_view scheme, std::string_view scope, const TVlWebProxy& proxy);
  std::optional<TAttempt> TakeAttempt(std::string_view state);
  void HandleRedirect(std::string_view query);
  std::string ExchangeCode(const TAttempt& attempt, const std::string& code);
  TStrValueStringList PostForm(const TStrValueStringList& form, const TVlWebProxy& proxy);

  const TOAuthService service_;
  const std::string userAgent_;
  const TSyncOAuthCallback syncOAuthCallback_;
  std::mutex lock_;
  std::optional<TAttempt> attempt_;  // guarded by it
  std::optional<TBrowser> browser_;
  TVlCancellationToken cancellation_;
  TOAuthThread listener_;
};

// The decoded values of name=value&name=value
TStrValueStringList ParseQuery(std::string_view query);

// The proof that whoever exchanges a code is who asked for it (RFC 7636).
std::string MakeCodeVerifier();
std::string MakeCodeChallenge(std::string_view verifier);  // by the method S256

}  // namespace vornask
