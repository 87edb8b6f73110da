// The sign-in to Dynamics 365.
#pragma once

#include "engine/signin/AdoNetOAuth.h"

namespace vornask {

// The identity provider of all Dynamics 365 organisations.
TOAuthService DynamicsOAuthService();

class TDynamicsOAuth final : public TAdoNetOAuth {
 public:
  TDynamicsOAuth(std::string userAgent, TSyncOAuthCallback syncOAuthCallback,
                 TOAuthService service = DynamicsOAuthService())
      : TAdoNetOAuth(std::move(service), std::move(userAgent), std::move(syncOAuthCallback)) {}

  // As SignIn does, for an organisation's server; that none is given is told to the callback.
  void StartSignIn(std::string_view server, const TVlWebProxy& proxy);
};

// The address without its path, with https:// when it has no scheme.
std::string NormalizeServerUrl(std::string_view server);

}  // namespace vornask
