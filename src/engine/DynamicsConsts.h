// What the Dynamics 365 provider and its sign-in agree on.
#pragma once

#include <cstdint>
#include <string_view>

namespace vornask {

enum class TAuthenticationType : std::uint8_t { atLogin, atOAuth };

// The application as which the module introduces itself to the identity provider, unless a
// connection string names another. Both values are settings of the build; a refresh token is only
// good together with the application that it was issued to.
struct TSignInApplication {
  std::string_view ClientId;
  std::string_view ClientSecret;
};
extern const TSignInApplication SignInApplication;

}  // namespace vornask
