#include "engine/signin/DynamicsOAuth.h"

#include "engine/DynamicsConsts.h"
#include "engine/Messages.h"
#include "foundation/Text.h"

namespace vornask {

TOAuthService DynamicsOAuthService() {
  const std::string provider = "https://login.microsoftonline.com/common/oauth2/v2.0/";
  return {.AuthorizeUrl = provider + "authorize",
          .TokenUrl = provider + "token",
          .ClientId = std::string(SignInApplication.ClientId),
          .ClientSecret = std::string(SignInApplication.ClientSecret),
          .HomeUrl = "https://dynamics.microsoft.com/",
          .Ports = {56150, 57448, 59317, 61466, 62204}};
}

void TDynamicsOAuth::StartSignIn(std::string_view server, const TVlWebProxy& proxy) {
  server = Trim(server);
  if (server.empty()) return ReportFailure(std::string(adonetconsts::sServerNotSpecified));
  SignIn("offline_access " + NormalizeServerUrl(server) + "/user_impersonation", proxy);
}

std::string NormalizeServerUrl(std::string_view server) {
  std::string url(server);
  if (url.find("//") == std::string::npos) url.insert(0, "https://");
  return url.substr(0, url.find('/', url.find("//") + 2));
}

}  // namespace vornask
